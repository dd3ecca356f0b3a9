// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { popupPlacement } from '~/composables/kit/popupPlacement'
import { openQuestions, useConfirm } from '~/composables/kit/useConfirm'
import { useDismissOnOutside } from '~/composables/kit/useDismissOnOutside'
import { mountComposable, unmount } from '~~/tests/nuxt/mount'

afterEach(() => { vi.unstubAllGlobals() })

// Room above is `top - 16`, beneath it `windowHeight - bottom - 16`, and the gap takes 12 more.
// First case: 484 above is enough for the wanted 420, so 472. Second: 184 above against 548
// beneath, so below with 536. Third: 44 against 34 stays above, and 32 is raised to 160.
test.each([
  ['above when there is room', 500, 536, 800, { below: false, sheet: false, height: '472px' }],
  ['below when it is short above', 200, 236, 800, { below: true, sheet: false, height: '536px' }],
  ['never lower than it can be used', 60, 100, 150, { below: false, sheet: false, height: '160px' }],
  ['at the bottom of a narrow window', 500, 536, 800, { below: false, sheet: true, height: '82dvh' }],
])('a popup opens %s', async (_case, top, bottom, windowHeight, expected) => {
  // The two sides of the limit: 639 is narrow, 640 no longer is.
  vi.stubGlobal('innerWidth', expected.sheet ? 639 : 640)
  vi.stubGlobal('innerHeight', windowHeight)
  const anchor = document.createElement('button')
  // Only `top` and `bottom` are measured, so the rest of the box can be left out.
  anchor.getBoundingClientRect = () => ({ top, bottom }) as DOMRect
  const open = ref(false)
  const { below, place } = popupPlacement(open, ref(anchor))
  open.value = true
  // The popup is measured by a watcher on `open`, which runs with the next flush and not at the
  // assignment.
  await nextTick()
  expect({ below: below.value, sheet: place.value.sheet, height: place.value.style.maxHeight }).toEqual(expected)
})

test('a press outside or an unclaimed Escape closes, and only while open', async () => {
  document.body.innerHTML = '<div id="in"><b></b></div><p></p>'
  // The tick lets the watcher take the listeners away after a close; without it a second press
  // would close again.
  const press = async (selector: string) => {
    document.querySelector(selector)!.dispatchEvent(new Event('pointerdown', { bubbles: true }))
    await nextTick()
  }
  // A claimed Escape has had its default prevented before it is sent. The result tells whether
  // somebody claimed it, which the composable does when it closes.
  const escape = async (claimed = false) => {
    const event = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true })
    if (claimed) event.preventDefault()
    document.body.dispatchEvent(event)
    await nextTick()
    return event.defaultPrevented
  }
  const open = ref(true)
  const onClose = vi.fn()
  // Owns the watcher and the cleanup, so that stopping it stands for a component that goes away.
  const scope = effectScope()
  scope.run(() => useDismissOnOutside(open, ref(document.querySelector('#in')), onClose))

  await press('b')
  await escape(true)
  expect(open.value).toBe(true)
  await press('p')
  await press('p')
  expect([open.value, onClose.mock.calls.length]).toEqual([false, 1])
  expect(await escape()).toBe(false)

  open.value = true
  await nextTick()
  expect(await escape()).toBe(true)
  expect(open.value).toBe(false)

  open.value = true
  await nextTick()
  scope.stop()
  await press('p')
  expect(open.value).toBe(true)
})

test('a double click asks once, and who goes away has not confirmed', async () => {
  const confirm = mountComposable(useConfirm)
  const question = { title: 'Удалить?', confirm: 'Удалить' }
  // The second call finds a question still open and gets false at once, without joining the queue.
  const answers = [confirm(question), confirm(question)]
  expect(openQuestions.value).toHaveLength(1)
  openQuestions.value[0]!.answer(true)
  expect(await Promise.all(answers)).toEqual([true, false])

  // The answer above cleared the way for a new question. Unmounting answers this one with false
  // and takes it off the list, so the await can't hang.
  const last = confirm(question)
  unmount()
  expect([await last, openQuestions.value]).toEqual([false, []])
})
