// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { useDeviceListActions } from '~/composables/devices/useDeviceListActions'
import { mountComposable } from '~~/tests/nuxt/mount'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt, shownToasts } from '~~/tests/nuxt/state'

/**
 * The name doubles as id and root, and `never` lets so partial a folder stand where a whole one is
 * expected.
 */
const folder = (name: string, vcs: object | null = null) => ({ id: name, name, root: `/${name}`, vcs }) as never

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  resetNuxt({ apiUrl: 'https://api.example' })
})

test('a blank or unchanged name asks for nothing, and a refusal is told', async () => {
  // Only the DELETE has an answer, so the rename to "Дача" fails and the revoking succeeds.
  const asked = answerRequests({ 'DELETE /devices/1': null })
  const { rename, revoke } = mountComposable(useDeviceListActions)
  const device = { id: '1', name: 'Дом' }
  // Both names are trimmed first, to nothing and to the present "Дом". Each counts as success
  // before the store is reached, so the list of requests stays empty.
  expect([await rename(device, ' '), await rename(device, ' Дом '), asked]).toEqual([true, true, []])
  expect([await rename(device, 'Дача'), await revoke(device)]).toEqual([false, true])
  expect(shownToasts().map(({ title }) => title)).toEqual(['settings.devices.toasts.renameFailed', 'settings.devices.toasts.revoked'])
})

test('a computer names two folders, and the branch of its only one', () => {
  const { workspaceLine, branchLine } = mountComposable(useDeviceListActions)
  const lines = (...workspaces: never[]) => [workspaceLine({ workspaces }), branchLine({ workspaces })]
  expect(lines()).toEqual(['settings.devices.noFolders', undefined])
  expect(lines(folder('app', { branch: 'main' }))).toEqual(['app', 'main'])
  // The first folder has a branch, yet with two folders none is named.
  expect(lines(folder('app', { branch: 'main' }), folder('docs'))).toEqual(['app, docs', undefined])
  // Translation gives back the bare key here, so the two names and the count of 1 handed to it
  // don't show.
  expect(lines(folder('a'), folder('b'), folder('c'))).toEqual(['settings.devices.andMore', undefined])
})
