import { useIntervalFn } from '@vueuse/core'
import { streamingReply } from '~/utils/chat/chat-buffer'
import type { ChatMessage } from '~/utils/chat/records'
import { buildFeedItem, feedPlaces, type FeedPlace } from '~/utils/feed/build-feed-items'
import type { FeedContext, FeedMessage } from '~/utils/feed/records'
import { isSame } from '~/utils/feed/unless-same'

/** A message on the screen. Whoever reads its `item` hears of changes in this message alone. */
export interface FeedRow { readonly id: string; readonly origin: ChatMessage; readonly item: FeedMessage }

/** As often as texts are read while they grow. */
const LOOK_INTERVAL = 100

/**
 * What a chat shows, worked out anew only where something has changed. Draw `rows`, each in a component of its own: they
 * change when messages come and go, so that a streamed piece costs the same in a chat of any length. `items` is for
 * whoever needs the whole list. What getters of the context read counts as well.
 */
export function useFeedItems(messages: () => ChatMessage[], context: FeedContext) {
  const known = new WeakMap<ChatMessage, Pick<FeedPlace, 'stack'> & { row: FeedRow }>()
  const rows = computed(() => feedPlaces(messages()).map(rowOf))
  const items = computed(() => rows.value.map(({ item }) => item))

  function rowOf(place: FeedPlace): FeedRow {
    const { message } = place
    const before = known.get(message)
    if (before && isSame(before.stack, place.stack)) return before.row
    const item = computed(() => message.streaming && glimpse.value?.origin === message ? glimpse.value : buildFeedItem(place, context))
    const row: FeedRow = { id: String(context.keyOf(message)), origin: message, get item() { return item.value } }
    known.set(message, { stack: place.stack, row })
    return row
  }

  // Pieces of a reply come faster than anybody reads, and each would cost as much as the reply is long.
  const glimpse = shallowRef<FeedMessage>()
  const streamed = computed(() => streamingReply(messages()))
  const looking = useIntervalFn(look, LOOK_INTERVAL, { immediate: false })
  watch(streamed, (reply) => {
    glimpse.value = undefined
    if (reply) looking.resume()
    else looking.pause()
  }, { immediate: true })

  function look() {
    glimpse.value = streamed.value && buildFeedItem({ message: streamed.value }, context)
  }

  return { rows, items }
}
