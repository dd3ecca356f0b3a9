import type { Translate } from '~/utils/kit/translate'

/** What stands beside this computer's status light. */
export function deviceStatusLabel(snapshot: { status: string; statusText: string } | null, translate: Translate): string {
  if (!snapshot) return ''
  return snapshot.status === 'error' ? snapshot.statusText : translate(`desktop.computer.status.${snapshot.status}`)
}

const NAMED_ACTIONS = new Set(['open', 'click', 'type', 'press', 'scroll', 'snapshot', 'screenshot', 'eval'])

/** The text of what the assistant does on its page, by the name of the browser tool. */
export function browserActionKey(tool?: string | null): string {
  const action = tool?.startsWith('browser_') ? tool.slice('browser_'.length) : ''
  return `desktop.browser.actions.${NAMED_ACTIONS.has(action) ? action : 'other'}`
}
