/*
 * Runs real shell programs through `execCommand` and checks how output, input, time-outs and
 * cancelling end, then lets `findBinary` search a made-up PATH.
 */
import { mkdir, readFile, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { putScript, testFolder } from '../folder.fixture.ts'
import { execCommand, findBinary } from './exec.ts'

const options = { cwd: '/', maxOutputBytes: 65536, timeoutMs: 10_000 }

afterEach(() => vi.unstubAllEnvs())

test('the end of a long output is kept', async () => {
  // 102,400 letters and "end" exceed the limit, so 65,533 letters and "end" remain.
  const run = await execCommand('sh', ['-c', 'head -c 102400 /dev/zero | tr "\\0" a; printf end; printf no >&2; exit 3'], options)
  expect(run).toMatchObject({ code: 3, stdoutTruncated: true, stderr: 'no', stderrTruncated: false, timedOut: false })
  expect(run.stdout).toHaveLength(65536)
  expect(run.stdout.endsWith('aend')).toBe(true)
})

test('input is handed over, and a program that reads none does no harm', async () => {
  expect((await execCommand('cat', [], { ...options, input: 'привет' })).stdout).toBe('привет')
  // A million bytes don't fit into a pipe, so the write fails once `true` has ended; that error
  // must not reach the caller.
  expect((await execCommand('true', [], { ...options, input: Buffer.alloc(1_000_000) })).code).toBe(0)
})

test('a time-out ends everything that the program started', async () => {
  const root = await testFolder()
  // The shell notes the pid of its background child. `detached` puts both into one group, which
  // the kill reaches as a whole.
  const run = await execCommand('sh', ['-c', 'sleep 60 & echo $! > child; wait'], { ...options, cwd: root, timeoutMs: 300, detached: true })
  expect(run).toMatchObject({ code: null, timedOut: true })
  const child = Number(await readFile(join(root, 'child'), 'utf8'))
  // An ended process may wait for its new parent to take notice.
  const state = await readFile(`/proc/${child}/stat`, 'utf8').catch(() => 'gone Z')
  // Z is the state of an ended process that nobody has collected; the fallback text has it too, so
  // a process already gone passes.
  expect(state).toContain(' Z')
})

test('a cancelled run answers although something it left behind holds its output', async () => {
  const stop = new AbortController()
  setTimeout(() => stop.abort(), 100)
  // Without `detached` only the shell is killed. The sleep keeps the pipes open, and the run ends
  // once they are closed from this side.
  const run = await execCommand('sh', ['-c', 'sleep 4 & wait'], { ...options, signal: stop.signal })
  expect(run).toMatchObject({ code: null, timedOut: false })
  // This signal was aborted before the start and fires no more events, so `execCommand` has to
  // look at it itself.
  const late = await execCommand('sleep', ['5'], { ...options, signal: stop.signal })
  expect(late.code).toBeNull()
})

test('a program that does not exist rejects', async () => {
  await expect(execCommand('no-such-program', [], options)).rejects.toThrow('ENOENT')
})

test('a program is found by PATH: a file that may run, links followed', async () => {
  const root = await testFolder({ 'plain/tool': 'text' })
  await mkdir(join(root, 'folder/tool'), { recursive: true })
  await putScript(join(root, 'real/program'), '#!/bin/sh\n')
  await mkdir(join(root, 'linked'))
  await symlink('../real/program', join(root, 'linked/tool'))
  // plain/tool may not be run and folder/tool is a directory. The doubled colon adds empty
  // entries, which are ignored.
  vi.stubEnv('PATH', ['plain', 'folder', 'linked', 'linked'].map((dir) => join(root, dir)).join('::'))
  const tried: string[] = []
  expect(await findBinary('tool')).toBe(join(root, 'linked/tool'))
  // `push` returns the new length, so every candidate is skipped; the directory listed twice is
  // tried once.
  expect(await findBinary('tool', async (path) => tried.push(path) > 0)).toBeNull()
  expect(tried).toEqual([join(root, 'linked/tool')])
})
