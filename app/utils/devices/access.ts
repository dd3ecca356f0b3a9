/** What an assistant may do in a connected folder. */
export type FolderPolicy = 'read' | 'edit' | 'full' | 'auto' | 'bypass'

/** What an assistant may do in a linked browser. */
export type BrowserPolicy = 'read' | 'act'

export interface FolderAccessMode { value: FolderPolicy; label: string; description: string; icon: string }

export const DEFAULT_FOLDER_POLICY: FolderPolicy = 'auto'

/** Stands under every list of connected folders. */
export const CODE_BRIDGE_STORAGE_NOTICE = 'В истории диалога сохраняются файлы и фрагменты, к которым обращался ассистент. Секреты (`.env`, ключи, учётные данные) не покидают вашу машину'

const MODES: Record<FolderPolicy, FolderAccessMode> = {
  read: { value: 'read', label: 'Только чтение', description: 'Видит файлы, ничего не меняет.', icon: 'i-lucide-eye' },
  edit: { value: 'edit', label: 'Чтение и правки', description: 'Плюс создаёт и правит файлы.', icon: 'i-lucide-file-pen-line' },
  full: { value: 'full', label: 'Полный доступ', description: 'Плюс запускает команды в папке.', icon: 'i-lucide-terminal' },
  auto: { value: 'auto', label: 'Авто', description: 'Сам запускает команды, системные — по вашей просьбе, необратимое спросит.', icon: 'i-lucide-sparkles' },
  bypass: { value: 'bypass', label: 'Без проверок', description: 'Запускает любые команды сразу, без проверки и вопросов, включая системные и необратимые.', icon: 'i-lucide-zap' },
}

/** The mode of a stored policy; one that this version doesn't know may only read. */
export function folderAccessMode(value: unknown): FolderAccessMode {
  return isFolderPolicy(value) ? MODES[value] : MODES.read
}

const RANKS: Record<FolderPolicy, number> = { read: 0, edit: 1, full: 2, auto: 2, bypass: 2 }

/** How strong a policy is; nothing for an unknown one. */
export function folderPolicyRank(value: unknown): number | undefined {
  return isFolderPolicy(value) ? RANKS[value] : undefined
}

/** The modes that an assistant offers, by its folder mode and the strongest access it may get. */
export function folderAccessModes(folderMode?: string | null, accessMax?: string | null): FolderAccessMode[] {
  const offered: FolderPolicy[] = folderMode === 'code' ? ['read', 'edit', 'auto', 'bypass'] : ['read', 'edit', 'full', 'bypass']
  const cap = accessMax === 'read' ? 0 : accessMax === 'edit' ? 1 : Infinity
  return offered.filter((policy) => RANKS[policy] <= cap).map((policy) => MODES[policy])
}

function isFolderPolicy(value: unknown): value is FolderPolicy {
  return typeof value === 'string' && Object.hasOwn(MODES, value)
}
