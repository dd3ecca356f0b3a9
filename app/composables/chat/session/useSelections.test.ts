// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import type { SessionScene } from '~/composables/chat/session/scene'
import { useSelections } from '~/composables/chat/session/useSelections'
import { defaultComposerInput } from '~/utils/composer/input'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt, shownToasts, useNuxtApp, useToast } from '~~/tests/nuxt/state'

beforeEach(() => {
  // The refused save logs its failure, which would otherwise clutter the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // With the code bridge off, savingChanges returns before it saves, and no request would be
  // counted.
  resetNuxt({ codeBridgeEnabled: true })
})

test('a folder is saved once before the message goes, and again after the service refused it', async () => {
  let isRefused = true
  const asked = answerRequests({ 'PATCH /chats/c/device': () => { if (isRefused) throw new Error('offline') } })
  const sessionState = reactive({ input: defaultComposerInput(null) })
  const scene = { chat: { id: 'c', assistant: null }, chats: { applyDeviceSelection() {} }, sessionState, toast: useToast(), t: useNuxtApp().$i18n.t } as unknown as SessionScene
  const { persistSelections } = useSelections(scene)
  // A copy: the watchers on the session's own options stay quiet, and only persistSelections
  // causes requests.
  const options = { ...sessionState.input.options, device_id: 'd', workspace_id: 'w' }

  await Promise.all([persistSelections(options), persistSelections(options)])
  // Both calls share one save, hence one request and one toast. The refused choice never reaches
  // the chat record.
  expect([asked.length, shownToasts().length, scene.chat.device_id]).toEqual([1, 1, undefined])
  isRefused = false
  await persistSelections(options)
  await persistSelections(options)
  // The failure cleared the remembered key, so the third call asks again; the fourth finds its key
  // saved and adds nothing.
  expect([asked.length, shownToasts().length, scene.chat.device_id]).toEqual([2, 1, 'd'])
})
