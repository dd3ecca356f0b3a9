import { useLocalDevice } from '~/composables/devices/useLocalDevice'
import { useUserState } from '~/composables/service/useUserState'
import { useChatsStore } from '~/stores/chats'

/** What the signed-in user needs from the first moment: at the start, and again after a pause. */
export function startForUser(): void {
  const chats = useChatsStore()
  if (useRouter().currentRoute.value.path !== '/paywall-preview') void (chats.initialized ? chats.refresh() : chats.refreshInitial())

  // Once: a computer that its user has disconnected stays so.
  const hasLinked = useState('hasLinkedAtStart', () => false)
  if (hasLinked.value || useUserState().value.view_mode) return
  hasLinked.value = true
  useLocalDevice().autoLink().catch((failure) => console.error('[device] link:', failure))
}
