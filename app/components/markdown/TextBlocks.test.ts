// @vitest-environment happy-dom
import { createApp, h, nextTick, ref } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import TextBlocks from './TextBlocks.vue'
import { useStreamedMarkdown } from '~/composables/markdown/useStreamedMarkdown'
import { GrowingMarkdown } from '~/utils/markdown/growing'

beforeEach(() => { vi.useFakeTimers() })
afterEach(() => { vi.useRealTimers(); vi.restoreAllMocks() })

test('text that grows is read twice in 100 ms at most, and only its last block is drawn again', async () => {
  // The spy sits on the prototype, so it counts the reads of whichever instance the composable
  // makes, and the real method still runs.
  const reads = vi.spyOn(GrowingMarkdown.prototype, 'read')
  const drawn: string[] = []
  const source = ref('# Title\n\nFirst paragraph.\n\nSecond')
  const streaming = ref(true)
  const page = document.createElement('div')
  const app = createApp({
    setup() {
      const groups = useStreamedMarkdown(() => source.value, () => streaming.value)
      return () => groups.value.map((blocks, key) => h(TextBlocks, { blocks, key }))
    },
  })
  // `updated` runs for a repeated drawing, not for the first, so blocks that are merely added
  // don't get into the list.
  app.mixin({ updated() { if (this.$options.name === 'AstRender') drawn.push(this.$el.textContent) } })
  app.mount(page)

  // Ten changes, 10 ms apart, fill the 100 ms.
  for (let word = 1; word <= 10; word++) {
    source.value += ` ${word}`
    await nextTick()
    vi.advanceTimersByTime(10)
  }
  await nextTick()
  expect(reads).toHaveBeenCalledTimes(2)
  expect(page.textContent).toBe('TitleFirst paragraph.Second 1 2 3 4 5 6 7 8 9 10')
  // One entry with all ten words: they were drawn in one go, and the title and first paragraph not
  // at all.
  expect(drawn).toEqual(['Second 1 2 3 4 5 6 7 8 9 10'])

  source.value += '\n\nThe **end'
  streaming.value = false
  // No timer is moved on here: the end of the stream has to show the rest without waiting.
  await nextTick()
  expect(page.innerHTML).toContain('<p>The **end</p>')
  expect(drawn.filter((text) => text.startsWith('First'))).toEqual([])
  app.unmount()
})
