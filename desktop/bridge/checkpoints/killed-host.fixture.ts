/** A host that changes a folder until it is killed: the program that `kills.fixture.ts` starts. */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { dispatchTool } from '../dispatcher.ts'
import { setDevicePaths } from '../paths.ts'
import { openWorkspace } from '../workspace.ts'
import { fileNames, pageOf } from './pages.fixture.ts'

const [root, data, turnId] = process.argv.slice(2) as [string, string, string]
setDevicePaths({ data, runtime: data })
const workspace = await openWorkspace(root)
const call = async (tool: string, params: unknown) => {
  const { result } = await dispatchTool(tool, params, 'full', workspace, new AbortController().signal, { call: { chatId: 'chat', turnId } })
  return result as { undoId?: string }
}
const write = async (path: string, content: string) => {
  // A restore has changed the file behind the chat's back.
  await call('read_file', { path }).catch(() => {})
  await call('write_file', { path, content, createDirs: true })
}

process.stdout.write('ready')
for (let round = 1; ; round++) {
  for (const [index, path] of fileNames.entries()) {
    if (index % 3 === 0) await write(path, pageOf(path, `w${round}`))
    // An edit must find the old page whole.
    else if (index % 3 === 1) await call('edit_file', { path, oldString: ' ', newString: ` e${round}`, replaceAll: true }).catch(() => {})
    else await rm(join(root, path), { force: true })
  }
  await write('made/since.txt', pageOf('made/since.txt', `w${round}`))
  // Hides what the checkpoint knows.
  await write('.gitignore', `${fileNames[round % fileNames.length]}\n`)
  const { undoId } = await call('checkpoint_restore', { id: `turn:chat:${turnId}` })
  if (round % 2) await call('checkpoint_restore', { id: undoId })
}
