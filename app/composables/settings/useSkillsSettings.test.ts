// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { useSkillsSettings } from '~/composables/settings/useSkillsSettings'
import { mountComposable } from '~~/tests/nuxt/mount'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt, shownToasts } from '~~/tests/nuxt/state'

test('a chosen file opens in the editor, and one that is no skill by its size doesn’t', async () => {
  resetNuxt({ apiUrl: 'https://api.example' })
  answerRequests({ 'GET /skills': { data: [] } })
  const { importFile, editorOpen, editorDraft } = mountComposable(useSkillsSettings)
  // `importFile` reads only `target.files` and clears `target.value`, so this hand-built event is
  // enough.
  const choose = (bytes: number) => importFile({ target: { files: [new File(['x'.repeat(bytes)], 'Отчёт.md')], value: 'Отчёт.md' } } as unknown as Event)

  // Each "x" is one byte, so 70,001 is the first refused size and 70,000 the last accepted one.
  // The refusal shows one toast and leaves the editor closed.
  await choose(70_001)
  expect([editorOpen.value, shownToasts().length]).toEqual([false, 1])
  await choose(70_000)
  expect([editorOpen.value, editorDraft.value?.name]).toEqual([true, 'Отчёт'])
})
