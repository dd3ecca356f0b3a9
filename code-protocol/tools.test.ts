import { expect, test } from 'vitest'
import { isToolAllowed, TOOLS, WorkspacePath, type ToolName } from './tools.ts'

const long = (length: number) => 'a'.repeat(length)
const digest = '0123456789abcdef'.repeat(4)

test.each<[ToolName, boolean, object]>([
  ['list_dir', true, {}],
  ['list_dir', false, { depth: 4 }],
  ['list_dir', false, { depth: 0 }],
  ['read_file', false, {}],
  ['read_file', false, { path: 'a', offset: -1 }],
  ['read_file', false, { path: 'a', limit: 0 }],
  ['search_files', false, { pattern: '' }],
  ['save_to_folder', true, { path: 'a', size: 0, sha256: digest }],
  ['save_to_folder', false, { path: 'a', size: 0, sha256: digest.toUpperCase() }],
  ['save_to_folder', false, { path: 'a', size: 0, sha256: digest.slice(1) }],
  ['edit_file', false, { path: 'a', oldString: '', newString: 'b' }],
  ['edit_file', true, { path: 'a', oldString: 'b', newString: '' }],
  ['checkpoint_restore', false, { id: long(301) }],
  ['run_command', false, { command: '' }],
  ['run_command', true, { command: long(8192) }],
  ['run_command', false, { command: long(8193) }],
  ['job_output', true, { jobId: 'a', waitMs: 30_000 }],
  ['job_output', false, { jobId: 'a', waitMs: 30_001 }],
  ['browser_open', true, { url: 'a', viewport: { width: 320, height: 240 } }],
  ['browser_open', false, { url: 'a', viewport: { width: 319, height: 240 } }],
  ['browser_open', false, { url: 'a', viewport: { width: 3840, height: 2161 } }],
  ['browser_open', false, { url: 'a', waitMs: 30_001 }],
  ['browser_type', true, { ref: 'e999999', text: '' }],
  ['browser_type', false, { ref: 'e1000000', text: '' }],
  ['browser_type', false, { ref: 'e', text: '' }],
  ['browser_type', false, { ref: 'e1a', text: '' }],
  ['tab_upload', false, { tabId: 1, ref: 'e1', name: 'a', size: 26_214_401, sha256: digest }],
  ['tab_select', false, { tabId: 1, ref: 'e1', values: [] }],
  ['tab_download', false, { tabId: 1, ref: 'e1', timeoutMs: 0 }],
])('%s takes its parameters: %s %j', (tool, valid, params) => {
  expect(TOOLS[tool].params.safeParse(params).success).toBe(valid)
})

const onePoint = 'Нужен либо ref, либо пара x и y'
const oneWay = 'Нужен либо ref, либо dx/dy'
const oneCondition = 'Нужно хотя бы одно условие: text, selector, url или networkIdle'
test.each<[ToolName, object, string | undefined]>([
  ['browser_click', { ref: 'e1' }, undefined],
  ['browser_click', { x: 0, y: 0 }, undefined],
  ['browser_click', { x: 1 }, onePoint],
  ['browser_click', {}, onePoint],
  ['tab_click', { tabId: 0, ref: 'e1', x: 1, y: 1 }, onePoint],
  ['browser_scroll', { dy: 0 }, undefined],
  ['browser_scroll', {}, oneWay],
  ['tab_scroll', { tabId: 0, ref: 'e1', dx: 1 }, oneWay],
  ['tab_navigate', { tabId: 0, url: 'a', action: 'back' }, 'Нужен либо url, либо action'],
  ['tab_navigate', { tabId: 0 }, 'Нужен либо url, либо action'],
  ['tab_drag', { tabId: 0, from: 'e1', to: 'e2', toX: 1 }, 'Нужен либо to, либо пара toX и toY'],
  ['tab_drag', { tabId: 0, from: 'e1', toX: 1, toY: 1 }, undefined],
  ['tab_wait', { tabId: 0, gone: true }, oneCondition],
  ['tab_wait', { tabId: 0, networkIdle: false }, oneCondition],
  ['tab_wait', { tabId: 0, networkIdle: true }, undefined],
])('%s says which fields go together: %j', (tool, params, message) => {
  expect(TOOLS[tool].params.safeParse(params).error?.issues[0]?.message).toBe(message)
})

test('defaults are filled in and unknown fields dropped', () => {
  expect(TOOLS.list_dir.params.parse({ extra: 1 })).toEqual({ depth: 1 })
  expect(TOOLS.search_files.params.parse({ pattern: 'a' })).toEqual({ pattern: 'a', caseSensitive: false })
})

test.each([
  ['src/..cache/a..', undefined],
  ['/etc', 'Путь должен быть относительным'],
  ['c:\\windows', 'Путь должен быть относительным'],
  ['a/../b', 'Путь не должен содержать ".."'],
  ['a\0', 'Недопустимый символ в пути'],
])('the path %j: %s', (path, message) => {
  expect(WorkspacePath.safeParse(path).error?.issues[0]?.message).toBe(message)
})

test.each<[ToolName, string[]]>([
  ['job_stop', ['read', 'edit', 'full', 'auto']],
  ['write_file', ['edit', 'full', 'auto']],
  ['run_command', ['full', 'auto']],
  ['browser_open', ['full', 'auto']],
])('%s runs under %j', (tool, policies) => {
  expect((['read', 'edit', 'full', 'auto'] as const).filter((policy) => isToolAllowed(tool, policy))).toEqual(policies)
})
