/*
 * Passes balances that the service announces on to the chats store, for guests too; subscribing
 * again first ends the subscription before.
 */
import { listenAsUser } from '~/composables/service/listenAsUser'
import { type BalanceRecord, useChatsStore } from '~/stores/chats'

/** Lets every shown balance follow the spending at once. */
export function useBalanceChannel() {
  const chats = useChatsStore()
  let leave = () => {}

  function subscribe() {
    leave()
    leave = listenAsUser({ '.balance.updated': (balance: BalanceRecord) => chats.pushBalance(balance) }, { withGuests: true })
  }

  // Wrapped, because `subscribe` replaces `leave`.
  return { subscribe, leave: () => leave() }
}
