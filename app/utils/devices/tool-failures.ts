// How the text of a failed call begins tells what kept it from running.

/** The folder's access doesn't allow it, or the user has yet to allow it. */
export function isPolicyBlocked(text: string | null | undefined): boolean {
  return /^\[(?:policy_denied|approval_required)\]/.test(text ?? '')
}

export function isUserRefusal(text: string | null | undefined): boolean {
  return (text ?? '').startsWith('Пользователь отказал')
}

/** The call waited for the user in vain. */
export function isUnanswered(text: string | null | undefined): boolean {
  return (text ?? '').startsWith('Пользователь не ответил')
}

export function isDeviceOfflineError(text: string | null | undefined): boolean {
  return /device_offline|(?<!\p{L})устройств\p{L}* (?:пользователя )?(?:отключ|недоступ)/iu.test(text ?? '')
}
