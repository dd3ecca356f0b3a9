import { z } from 'zod'

// Fields that several records share.

export const count = z.int().min(0)
export const amount = z.int().positive()
export const sha256 = z.string().regex(/^[0-9a-f]{64}$/)

export const folderId = z.string().min(1)
/** The service numbers its chats, turns and users, or names them. */
export const serviceId = z.union([z.string(), z.number()])

export const pageUrl = z.string().min(1).max(4096)
export const pageSelector = z.string().min(1).max(1000)
/** A coordinate in a page's window, in CSS pixels. */
export const coordinate = count.max(10_000)
