/*
 * Checks how a set of permission requests becomes one question: first heading, buttons and notes,
 * then the single entries, and last the plural in the classic wording. Translations are replaced
 * by their keys with the values appended, so an expected `batch 2` means the key `batch` with a
 * count of 2.
 */
import { expect, test } from 'vitest'
import type { PermissionRequest } from '~/utils/chat/records'
import { classicPermissionText } from './classic-permission'
import { permissionQuestion } from './permission'

/**
 * Ids are filled in from the index, and one folder, `known`, has a name; any other falls back to
 * its id.
 */
const ask = (...requests: Partial<PermissionRequest>[]) => permissionQuestion(
  requests.map((request, index) => ({ id: String(index), ...request })),
  (key, named) => [key.replace('cards.permission.', ''), ...Object.values(named ?? {})].join(' '),
  (id) => id === 'known' ? 'Работа' : undefined,
)

const command = { tool: 'run_command', mode: 'full', target: 'ls', reason: 'Посмотрю' } as const
const site = { tool: 'tab_open', browser: { site: 'a.example' } }

// The columns after the requests are heading, buttons and notes. In the last case leave for the
// site alone could be lasting, but the purchase beside it removes that button.
test.each<[string, Partial<PermissionRequest>[], string, string[], string[]]>([
  ['a command outside the sandbox', [{ ...command, level: 'unsandboxed' }], 'unsandboxed', ['allowOnce', 'deny'], ['level']],
  ['a command as administrator', [{ ...command, level: 'admin' }], 'admin', ['allowOnce', 'deny'], ['level', 'admin']],
  ['a command of the automatic mode', [{ ...command, auto: { reason: 'Сеть' } }], 'command', ['allowOnce', 'deny'], ['timeout']],
  ['a change of a file', [{ tool: 'write_file', mode: 'edit' }], 'generic', ['allow', 'allowEditsInProject', 'deny'], []],
  ['a file of another folder', [{ tool: 'write_file', workspace: 'x' }], 'generic', ['allow', 'allowInChat', 'deny'], []],
  ['several requests', [{ mode: 'auto' }, {}], 'batch 2', ['allowAll 2', 'allowAllInProject', 'denyAll 2'], ['batch']],
  ['a site', [site], 'siteAccess a.example', ['allowOnceSite', 'alwaysOnSite', 'no'], ['site']],
  ['an action on a site', [{ browser: { site: 'a.example', action: 'войти' } }], 'wantsOnSite войти a.example', ['allowOnce', 'deny'], []],
  ['a password', [{ browser: { sensitive: 'credentials' } }], 'sensitive.credentials', ['allowOnce', 'doItMyself'], ['sensitive', 'credentials']],
  ['a site and a purchase on it', [site, { browser: { site: 'a.example', sensitive: 'purchase' } }], 'batch 2', ['allowAll 2', 'denyAll 2'], ['site', 'batch']],
])('%s', (_, requests, heading, buttons, notes) => {
  const question = ask(...requests)
  expect(question.heading).toBe(heading)
  // The project button counts only when `perCommand` is false, as its label is filled in either
  // way.
  expect([question.allowLabel, ...(question.perCommand ? [] : [question.projectLabel]), question.denyLabel]).toEqual(buttons)
  expect(question.notes).toEqual(notes)
})

// A command with a level or of the automatic mode has its target in a field of its own, a plain
// file change has it in the line. Unknown tools, modes and folders come through under their raw
// names.
test.each<[Partial<PermissionRequest>, object]>([
  [{ ...command, level: 'admin' }, { badge: 'level.admin', tone: 'danger', line: 'verb.run_command', command: 'ls', reason: 'Посмотрю' }],
  [{ ...command, auto: { reason: 'Сеть' } }, { badge: 'badge.sandbox', tone: 'neutral', autoReason: 'Сеть' }],
  [{ tool: 'write_file', mode: 'edit', target: 'a.md', workspace: 'known' }, { badge: 'mode.edit', line: 'inFolder verb.write_file: a.md Работа' }],
  [{ tool: 'own_tool', mode: 'bypass', workspace: 'other' }, { badge: 'bypass', line: 'inFolder own_tool other' }],
  [{ tool: 'browser_open', browser: {} }, { badge: 'badge.externalSite' }],
  [{ browser: { sensitive: 'purchase' } }, { badge: 'badge.doItMyself' }],
])('%o stands in the question as %o', (request, entry) => {
  expect(ask(request).entries[0]).toMatchObject(entry)
})

// 21 takes the singular form in Russian, 2 the plural.
test.each([[2, 'всем 2 запросам.'], [21, 'всем 21 запросу.']])('the classic design counts %i requests', (count, end) => {
  expect(classicPermissionText('batch', count)).toBe(`Решение применится ко ${end}`)
})
