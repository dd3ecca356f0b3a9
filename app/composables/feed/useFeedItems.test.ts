// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive, watchEffect } from 'vue'
import { useFeedItems } from '~/composables/feed/useFeedItems'
import type { ChatMessage, TextPart } from '~/utils/chat/records'
import { newQuestion, newReply } from '~/utils/chat/reply'
import { mountComposable } from '~~/tests/nuxt/mount'

beforeEach(() => { vi.useFakeTimers() })
afterEach(() => { vi.useRealTimers() })

/**
 * Takes two consecutive ids, so exchange(1) and exchange(3) give rows 1 to 4.
 */
const exchange = (id: number): ChatMessage[] => [
  { ...newQuestion([{ type: 'text', text: '?' }], ''), id },
  newReply({ id: id + 1, streaming: false, content: [{ type: 'text', text: 'a' }] }),
]

/** A screen that draws each row by itself, and tells what it drew since it was last asked. */
function openFeed(messages: ChatMessage[]) {
  const drawn: string[] = []
  const { rows, items } = mountComposable(() => {
    const feed = useFeedItems(() => messages, { keyOf: ({ id }) => id, cloud: false })
    // The outer effect reads only the list of rows, the inner ones one item each, so the log tells
    // a redrawn list from a redrawn row. Without the cleanup, a new run would leave the old row
    // effects logging as well.
    watchEffect((onCleanup) => {
      drawn.push('list')
      const stops = feed.rows.value.map((row) => watchEffect(() => { if (row.item) drawn.push(row.id) }))
      onCleanup(() => stops.forEach((stop) => stop()))
    })
    return feed
  })
  return { rows, items, drawn: () => drawn.splice(0).join(' ') }
}

test('a piece changes its own row alone, and the last word shows at once', async () => {
  const messages = reactive([...exchange(1), ...exchange(3)])
  const reply = messages.at(-1)!
  reply.streaming = true
  const { rows, items, drawn } = openFeed(messages)
  const grow = async () => {
    (reply.content[0] as TextPart).text += 'b'
    await nextTick()
  }
  expect(drawn()).toBe('list 1 2 3 4')
  // No glimpse has been taken yet, so the row still reads the reply itself.
  await grow()
  expect(drawn()).toBe('4')

  // The first tick takes a glimpse; from here the row ignores pieces until the next tick, so five
  // of them draw nothing.
  vi.advanceTimersByTime(100)
  await nextTick()
  drawn()
  for (let piece = 0; piece < 5; piece++) await grow()
  expect(drawn()).toBe('')
  vi.advanceTimersByTime(100)
  await nextTick()
  expect(drawn()).toBe('4')
  await grow()
  reply.streaming = false
  await nextTick()
  // One piece, then five, then one more make seven letters; the last came after the latest tick
  // and shows because the reply no longer streams.
  expect(items.value.at(-1)).toMatchObject({ status: 'done', blocks: [{ text: `a${'b'.repeat(7)}` }] })

  const before = rows.value
  messages.push(...exchange(5))
  expect(rows.value.slice(0, 4)).toEqual(before)
})

test('a finished message that changes shows it', async () => {
  const messages = reactive(exchange(1))
  const { drawn } = openFeed(messages)
  drawn()
  messages[1]!.continuable = true
  await nextTick()
  expect(drawn()).toBe('2')
})
