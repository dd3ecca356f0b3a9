// @vitest-environment happy-dom
import { createApp, h, nextTick } from 'vue'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { resetNuxt } from '~~/tests/nuxt/state'
import { useDroppedFiles, useDropReceivers } from '~/composables/composer/handedOver'
import DragZone from './DragZone.vue'

/**
 * One file object serves every FILE item, so a drop of two items hands over the same file twice,
 * and both count.
 */
const file = new File([''], 'план.txt')
const FILE = { kind: 'file', getAsFile: () => file }
/**
 * A dragged link or text: an item that isn't a file and yields null when asked for one.
 */
const LINK = { kind: 'string', getAsFile: () => null }

beforeEach(() => resetNuxt())

/** Plays events on the two pieces of the zone's content and tells what was shown after each. */
async function drag(steps: string, items: object[] = [FILE], types = ['Files']): Promise<string> {
  // The zone has to stand in the document and be mounted before the pause below, or its listeners
  // would count as added after the events.
  const page = document.body.appendChild(document.createElement('div'))
  const app = createApp({ render: () => h(DragZone, () => [h('p', { id: 'a' }), h('p', { id: 'b' })]) })
  app.mount(page)
  onTestFinished(() => { app.unmount(); page.remove() })
  // Vue passes over events of the moment in which a listener was added.
  await new Promise((resolve) => { setTimeout(resolve, 5) })
  const shown: string[] = []
  for (const step of steps.split(' ')) {
    const [event, place = 'a'] = step.split(':')
    const dataTransfer = { items, types, dropEffect: 'copy' }
    // A plain Event carries no `dataTransfer`, so it is attached by hand. Bubbling brings the
    // event from the piece up to the zone around it.
    page.querySelector(`#${place}`)!.dispatchEvent(Object.assign(new Event(event!, { bubbles: true, cancelable: true }), { dataTransfer }))
    await nextTick()
    // Ten letters tell the two covers apart, "Прикрепить" from "Поддержива"; "-" means no cover.
    shown.push(page.querySelector('.drag-zone-cover')?.textContent.slice(0, 10) ?? '-')
  }
  return shown.join(', ')
}

// A row holds its name, the receivers, the events as `event:piece` (piece `a` if left out), the
// items, the types, what shows after each event, and the number of files handed over.
test.each<[string, number, string, object[], string[], string, number]>([
  ['from one piece to the next it stays open', 1, 'dragenter:a dragenter:b dragleave:a dragleave:b', [FILE], ['Files'], 'Прикрепить, Прикрепить, Прикрепить, -', 0],
  ['what is dropped is handed over', 1, 'dragenter dragover drop', [FILE, FILE], ['Files'], 'Прикрепить, Прикрепить, -', 2],
  ['a link beside a picture is refused', 1, 'dragenter dragover drop', [FILE, LINK], ['Files'], 'Поддержива, Поддержива, -', 0],
  ['nobody takes files', 0, 'dragenter dragover drop', [FILE], ['Files'], '-, -, -', 0],
  ['a text is no file', 1, 'dragenter dragover drop', [LINK], ['text/plain'], '-, -, -', 0],
  ['a picture of the page itself', 1, 'dragstart dragenter dragover drop dragend dragenter', [FILE], ['Files'], '-, -, -, -, -, Прикрепить', 0],
])('%s', async (_, receivers, steps, items, types, shown, dropped) => {
  // Set before the zone is mounted, so it starts out with this number of receivers.
  useDropReceivers().value = receivers
  expect(await drag(steps, items, types)).toBe(shown)
  expect(useDroppedFiles().value).toHaveLength(dropped)
})
