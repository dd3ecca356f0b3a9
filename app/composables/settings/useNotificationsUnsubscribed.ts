/** Whether the link that opened the notifications' settings has just unsubscribed the user. */
export function useNotificationsUnsubscribed() {
  return useState('notifications-unsubscribed', () => false)
}
