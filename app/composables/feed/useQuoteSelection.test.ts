// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { useQuoteSelection } from '~/composables/feed/useQuoteSelection'
import { mountComposable } from '~~/tests/nuxt/mount'

let quote: ReturnType<typeof useQuoteSelection>

beforeEach(() => {
  vi.useFakeTimers()
  // The first answer has spaces to trim, the second is 8 times 400 letters long, 3200 in all, and
  // the last source lies outside main, the container being followed.
  document.body.innerHTML = `<main>
    <p id="question">Вопрос</p>
    <div data-quote-source><p id="first"> Первый ответ </p><p id="second">${'длинный '.repeat(400)}</p></div>
  </main><div data-quote-source><p id="elsewhere">Чужой</p></div>`
  quote = mountComposable(() => useQuoteSelection(ref(document.querySelector('main'))))
})
afterEach(() => { vi.useRealTimers() })

function select(from: string, to = from) {
  const text = (id: string) => document.getElementById(id)!.firstChild!
  const range = document.createRange()
  range.setStart(text(from), 0)
  range.setEnd(text(to), text(to).textContent!.length)
  getSelection()!.removeAllRanges()
  getSelection()!.addRange(range)
  document.dispatchEvent(new Event('selectionchange'))
}

test('only text within one answer of the chat can be quoted, and no more than 2000 letters', () => {
  const offered = (from: string, to?: string) => {
    select(from, to)
    // Exactly the time a selection needs to settle.
    vi.advanceTimersByTime(200)
    return quote.selection.value?.text
  }
  expect(offered('first')).toBe('Первый ответ')
  // Both paragraphs share one source, so selecting across them is allowed and only the length is
  // cut.
  expect(offered('first', 'second')).toHaveLength(2000)
  // The nearest ancestor of both ends is main, which has no source around it.
  expect(offered('question', 'first')).toBeUndefined()
  expect(offered('elsewhere')).toBeUndefined()
})

test('nothing is offered while the mouse still selects; what is taken is no longer selected', () => {
  const pointer = (type: string) => document.dispatchEvent(Object.assign(new Event(type), { pointerType: 'mouse' }))
  pointer('pointerdown')
  select('first')
  // Five times the settling time, yet no timer was started while the button was down.
  vi.advanceTimersByTime(1000)
  expect(quote.selection.value).toBeNull()
  pointer('pointerup')
  // Release skips the settling time and waits for one animation frame, which 50 ms covers.
  vi.advanceTimersByTime(50)
  expect(quote.take()).toBe('Первый ответ')
  expect([quote.selection.value, getSelection()!.rangeCount]).toEqual([null, 0])
})
