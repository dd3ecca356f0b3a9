/** Screens of the next shell itself. */
export const SHELL_ROUTES = ['index', 'chat', 'assistant-slug', 'chat-uuid', 'group-uuid']

/** Pages hosted inside the next shell. */
export const HOSTED_ROUTES = [
  'assistants', 'characters', 'characters-slug', 'gallery', 'templates-slug', 'tasks', 'tasks-id', 'works', 'works-id',
  'apps-s-token', 'my-assistants-id', 'how', 'how-slug',
]

/** Pages without a frame around them. */
export const STANDALONE_ROUTES = ['pricing', 'download', 'privacy-chrome-extension', 'login', 'qr', 'paywall-preview']

/** Always in the next shell. */
export const PORTAL_ROUTES = ['personas', 'personas-id', 'personas-new', 'personas-id-edit']

export const EXTERNAL_ROUTES = ['assistant-external-external', 'assistant-external-external-chat-uuid']

const LANDING_PAGES = ['/', '/assistants', '/characters', '/gallery', '/how', '/download', '/pricing', '/chat']
const LANDING_FOLDERS = ['/assistant/', '/characters/', '/templates/', '/how/', '/privacy/']

/** Public pages that a visitor may come to from a search engine. */
export function isLandingPath(path: string): boolean {
  const trimmed = path.replace(/(?<=.)\/+$/, '')
  if (trimmed.startsWith('/assistant/external/')) return false
  return LANDING_PAGES.includes(trimmed) || LANDING_FOLDERS.some((folder) => trimmed.startsWith(folder) && trimmed.length > folder.length)
}
