import { z } from 'zod'

/** A path inside a connected folder, relative to its root. The device checks links and secret files itself. */
export const WorkspacePath = z.string().min(1).max(4096)
  .refine((path) => !/^(\/|[a-z]:[\\/])/i.test(path), 'Путь должен быть относительным')
  .refine((path) => !path.split('/').includes('..'), 'Путь не должен содержать ".."')
  .refine((path) => !path.includes('\0'), 'Недопустимый символ в пути')
export type WorkspacePath = z.infer<typeof WorkspacePath>
