const KEY = 'chunk-error-reloaded-at'
const INTERVAL = 30_000

/** Loads the updated interface, at most once in 30 seconds: a broken update must not reload for ever. */
export function reloadAfterUpdate(path = location.href): boolean {
  try {
    if (Date.now() - Number(sessionStorage.getItem(KEY)) < INTERVAL) return false
    sessionStorage.setItem(KEY, String(Date.now()))
  } catch {
    return false
  }
  if (new URL(path, location.href).href === location.href) location.reload()
  else location.assign(path)
  return true
}
