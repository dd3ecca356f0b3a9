/*
 * Routes the events of the user's channel to the stores and dialogs that hold the lists. The
 * caller has to call subscribe to start and leave to stop; until then nothing is heard. Missed
 * events are made up for by a resync, which runs after the channel has been subscribed again or
 * the page was hidden long enough.
 */
import { refreshPinnedWork } from '~/composables/apps/pinnedWork'
import { acceptRemoteAppearance } from '~/composables/look/appearanceSync'
import { usePersonaDialogs } from '~/composables/personas/usePersonaDialogs'
import { leaveRevokedSession } from '~/composables/settings/revokedSessions'
import { listenAsUser } from '~/composables/service/listenAsUser'
import { useChatGroupsStore } from '~/stores/chatGroups'
import { useChatsStore } from '~/stores/chats'
import type { ChatActivity } from '~/utils/chat/constants'

/** A page that was hidden for so long may have missed events. */
const USER_CHANNEL_RESYNC_MS = 30_000

interface Activity { chat: string; activity?: ChatActivity | null; name?: string | null; persona?: string | number | null }

/** Keeps the lists of this window in step with the user's other windows and devices. */
export function useUserChannel() {
  const chats = useChatsStore()
  const groups = useChatGroupsStore()
  const dialogs = usePersonaDialogs()
  const router = useRouter()
  // Does nothing until subscribe replaces it, so leave may be called without a subscription.
  let leaveChannel = () => {}
  let hiddenAt: number | undefined

  function takeActivity({ chat: id, activity = null, name, persona }: Activity) {
    // Activity with a persona belongs to the persona dialogs and never reaches the chat list. It
    // counts as open only when that persona's page is the current route and the window is visible;
    // ids are compared as text, since they may be numbers.
    if (persona) {
      const { name: route, params } = router.currentRoute.value
      const isOpen = route === 'personas-id' && String(params.id) === String(persona) && document.visibilityState === 'visible'
      return dialogs.onActivity(id, activity, isOpen)
    }
    // Read before setActivity overwrites it: only the step into running touches the chat. A
    // repeated running, or one after offline, leaves it alone.
    const before = chats.chats.find((chat) => chat.id === id)?.activity
    chats.setActivity(id, activity)
    if (activity === 'running' && before !== 'running' && before !== 'offline') chats.touchChat(id)
    if (name) chats.renameChat(id, name)
  }

  function takeDeletion({ chat }: { chat?: string } = {}) {
    // An event without a chat means that all are gone. The ids are copied first, because the loop
    // removes from the same list.
    const removed = chat ? [chat] : chats.chats.map(({ id }) => id)
    for (const id of removed) {
      chats.removeChat(id)
      dialogs.drop(id)
    }
    if (!chat) void chats.refresh()
    const { name, params } = router.currentRoute.value
    // Leaves the chat screen only if its own chat was deleted, or all of them were.
    if (name === 'chat-uuid' && (!chat || params.uuid === chat)) void router.push('/')
  }

  function resync() {
    void chats.refreshAfterTurn()
    void dialogs.resync()
    void refreshPinnedWork()
  }

  function noteVisibility() {
    const isHidden = document.visibilityState === 'hidden'
    // Hidden for exactly 30 seconds is enough to resync; 29 are not. A page that was never hidden
    // has no time to compare.
    if (!isHidden && hiddenAt !== undefined && Date.now() - hiddenAt >= USER_CHANNEL_RESYNC_MS) resync()
    hiddenAt = isHidden ? Date.now() : undefined
  }

  function subscribe() {
    document.addEventListener('visibilitychange', noteVisibility)
    leaveChannel = listenAsUser({
      '.chat.activity': takeActivity,
      '.chat.deleted': takeDeletion,
      '.appearance.updated': ({ appearance, source }: { appearance: Record<string, unknown> | null; source: string }) => acceptRemoteAppearance(appearance, source),
      '.sessions.revoked': ({ sessions }: { sessions: number[] }) => leaveRevokedSession(sessions),
      '.chat-groups.updated': () => void groups.load(),
      '.pinned-work.updated': () => void refreshPinnedWork(),
    }, { withGuests: true, resubscribed: resync })
  }

  function leave() {
    document.removeEventListener('visibilitychange', noteVisibility)
    leaveChannel()
  }

  return { subscribe, leave }
}
