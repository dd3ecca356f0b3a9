// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { inject, nextTick, type Ref, shallowRef } from 'vue'
import { type AppState, CHAT_APP_STATE_KEY, CHAT_APPS_KEY, CHAT_FILES_KEY, useChatFileVersions } from '~/composables/panel/useChatFileVersions'
import { panelState } from '~/composables/panel/panelState'
import { openDocView, resetPanel } from '~/composables/panel/panelViews'
import { fileBlockDocument, type FileVersion, type FileVersions } from '~/utils/panel/file-versions'
import type { FeedFileBlock, FeedMessage } from '~/utils/feed/records'
import { mountComposable } from '~~/tests/nuxt/mount'
import { answerRequests } from '~~/tests/nuxt/requests'
import { openRoute, resetNuxt } from '~~/tests/nuxt/state'

/**
 * The id comes from the path alone, so versions of one file share it, while the url tells them
 * apart. A title sets app_title, which makes the file count as an app.
 */
const file = (path: string, version: number, title?: string): FeedFileBlock => ({
  kind: 'file', id: `d:${path}`, name: path, doc: 'md', size: 1, status: 'ready', content: '', mime: 'text/markdown',
  url: `/${path}/${version}`, artifact: { path, version, ...(title && { app_title: title }) },
})
const answer = (...blocks: FeedFileBlock[]) => ({ id: String(blocks.length), role: 'assistant', blocks }) as FeedMessage

/**
 * Shallow, so tests must assign a new array; pushing into the old one would trigger nothing.
 */
const messages = shallowRef<FeedMessage[]>([])
let files: Readonly<Ref<FileVersions>>
let apps: Readonly<Ref<Map<string, FileVersion>>>
let stateOf: (path?: string) => AppState

function openChat(...shown: FeedMessage[]) {
  // The composable returns nothing and hands its results on through provide, so the second
  // callback injects them as a component below the screen would.
  messages.value = shown
  // An answer on the screen reads what the screen provides.
  mountComposable(() => useChatFileVersions(() => messages.value), () => {
    files = inject(CHAT_FILES_KEY)!
    apps = inject(CHAT_APPS_KEY)!
    stateOf = inject(CHAT_APP_STATE_KEY)!
  })
}

beforeEach(() => {
  resetNuxt({ apiUrl: 'https://api.example' })
  // The app check takes the chat's id from the route; with an empty one it would send no request.
  openRoute({ params: { uuid: 'a' } })
  resetPanel()
})

test('a file has one list of versions, wherever in the chat they were written', () => {
  // Version 2 comes first and appears twice, yet the list is ordered and holds it once. The file
  // without a url has nothing to open and gets no entry.
  openChat(answer(file('plan.md', 2)), answer(file('plan.md', 1), file('plan.md', 2), { ...file('lost.md', 1), url: undefined }))
  expect([...files.value].map(([id, versions]) => [id, versions.map(({ artifact }) => artifact.version)])).toEqual([['d:plan.md', [1, 2]]])
})

test('apps that the service no longer lists are gone; only a new version asks again', async () => {
  // The reply is held back until the test releases it, so that the 'checking' state can be seen.
  let answerApps: (value: unknown) => void = () => {}
  const asked = answerRequests({ 'GET /chats/a/apps': () => new Promise((resolve) => { answerApps = resolve }) })
  openChat(answer(file('game', 1, 'Игра'), file('clock', 1, 'Часы')))
  // Without a path there is no app to check, which counts as live.
  expect([stateOf('game'), stateOf()]).toEqual(['checking', 'live'])
  answerApps({ paths: ['clock'] })
  await vi.waitFor(() => expect([stateOf('game'), stateOf('clock')]).toEqual(['gone', 'live']))

  // A new array with the same versions gives the same watched text, so no request follows. Version
  // 2 of the game changes that text and asks once more.
  messages.value = [...messages.value]
  await nextTick()
  expect(asked).toHaveLength(1)
  messages.value = [...messages.value, answer(file('game', 2, 'Игра'))]
  await nextTick()
  expect(asked).toHaveLength(2)
  expect(apps.value.get('d:game')!.artifact.version).toBe(2)
})

test('an open document follows its newest version, unless the user chose an older one', async () => {
  // `from` is the version that was on show before the newer one took its place.
  const shown = () => panelState.view?.kind === 'doc' && [panelState.view.doc.remote?.url, panelState.view.from]
  const [first, second, third] = [1, 2, 3].map((version) => file('plan.md', version)) as [FeedFileBlock, FeedFileBlock, FeedFileBlock]
  openChat(answer(first))
  openDocView(fileBlockDocument(first)!)
  // The open document is at version 1 and not pinned, so version 2 replaces it and leaves 1 in
  // `from`.
  messages.value = [answer(first, second)]
  await nextTick()
  expect(shown()).toEqual(['/plan.md/2', 1])

  // Pinned to version 1, the view stays there when version 3 arrives, and `from` remains unset.
  openDocView(fileBlockDocument(first)!, { pinned: true })
  messages.value = [answer(first, second, third)]
  await nextTick()
  expect(shown()).toEqual(['/plan.md/1', undefined])
})
