const TOKENS: Record<string, string> = {
  'canvas': '--canvas', 'bg': '--ui-bg', 'bg-muted': '--ui-bg-muted', 'bg-elevated': '--ui-bg-elevated', 'bg-accented': '--ui-bg-accented',
  'text': '--ui-text', 'text-muted': '--ui-text-muted', 'text-inverted': '--ui-text-inverted', 'border': '--ui-border',
  'primary': '--ui-primary', 'success': '--ui-success', 'warning': '--ui-warning', 'error': '--ui-error', 'radius': '--ui-radius',
  'glow-a': '--glow-a', 'glow-b': '--glow-b', 'glow-c': '--glow-c', 'glow-d': '--glow-d',
}

/** The look of the page, as an app that runs inside it should have it. */
export interface AppTheme { mode: 'light' | 'dark'; font: string; tokens: Record<string, string>; look_id?: string }

export function hostThemeSnapshot(): AppTheme {
  const root = document.documentElement
  const style = getComputedStyle(root)
  const values = Object.entries(TOKENS).map(([token, variable]) => [token, style.getPropertyValue(variable).trim()])
  const mode = root.dataset.theme ?? (root.classList.contains('dark') ? 'dark' : 'light')
  return {
    mode: mode === 'dark' ? 'dark' : 'light',
    font: getComputedStyle(document.body).fontFamily,
    tokens: Object.fromEntries(values.filter(([, value]) => value)),
    ...(root.dataset.look && { look_id: root.dataset.look }),
  }
}

/** Tells the service the user's look, so that the apps which the assistant writes match it. */
export function appThemeHeader(): Record<string, string> {
  try {
    return { 'X-Vesk-Theme': encodeURIComponent(JSON.stringify(hostThemeSnapshot())) }
  } catch {
    return {}
  }
}
