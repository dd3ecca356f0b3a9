import { type ChannelListener, listenPrivately } from '~/composables/service/realtime'
import { useUserState } from '~/composables/service/useUserState'

/** Listens to what the service tells the signed-in user; visitors hear nothing. Gives the function that ends it. */
export function listenAsUser(events: ChannelListener['events'], { withGuests = false, resubscribed }: { withGuests?: boolean; resubscribed?: () => void } = {}): () => void {
  const { id, view_mode: isVisitor, is_guest: isGuest } = useUserState().value
  if (!id || isVisitor || (isGuest && !withGuests)) return () => {}
  return listenPrivately(`user.${id}`, { events, resubscribed })
}

/** One kind of news for as long as the caller lives. */
export function useUserEvent<T>(event: string) {
  const ends: (() => void)[] = []
  const listen = (handler: (news: T) => void) => { ends.push(listenAsUser({ [event]: handler })) }
  const leave = () => { for (const end of ends.splice(0)) end() }
  onScopeDispose(leave)
  return { listen, leave }
}
