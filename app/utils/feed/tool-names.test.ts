/*
 * Checks how tool names become catalog keys, external tools or readable words, and how a thought
 * yields its title. One test goes the other way, from the signs in the Russian catalog back to
 * tool names, so that a text whose tool the code doesn't know makes it fail.
 */
import { expect, test } from 'vitest'
import russian from '~/locales/ru/feed.json'
import { splitThinkingTitle } from './thinking-title'
import { humanizeIdentifier, parseMcpToolName, toolSignKey } from './tool-names'

// `constructor` gets the default because the lookups use a Map and a Set; a plain object would
// find its inherited member. `list_chats_for_grouping` has no cloud sign, so the flag changes
// nothing.
test.each([
  ['internet_search', false, 'internetSearch'],
  ['list_chats_for_grouping', true, 'listChatsForGrouping'],
  ['tab_open', false, 'browserOpen'],
  ['tab_request', false, 'browserInspect'],
  ['tab_navigate', false, 'tabNavigate'],
  ['view_file', false, 'lookImage'],
  ['run_command', false, 'runCommand'],
  ['run_command', true, 'cloud.runCommand'],
  ['execute_python', false, 'default'],
  ['constructor', false, 'default'],
])('%s (cloud: %s) signs as %s', (name, cloud, sign) => {
  expect(toolSignKey(name, cloud)).toBe(`feed.toolSign.${sign}`)
})

test('every sign of the catalogs is the sign of its tool', () => {
  const { cloud, default: _other, ...signs } = russian.feed.toolSign
  // Names made from these, such as `browser_inspect`, stand in neither `SIGNED_TOOLS` nor
  // `SHARED_SIGNS`.
  const shared = ['browserInspect', 'extMemoryRead', 'extMemoryWrite']
  // Undoes `camelCase`: `internetSearch` becomes `internet_search`.
  const asTool = (sign: string) => sign.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
  for (const sign of Object.keys(signs)) {
    if (!shared.includes(sign)) expect(toolSignKey(asTool(sign))).toBe(`feed.toolSign.${sign}`)
  }
  for (const sign of Object.keys(cloud)) expect(toolSignKey(asTool(sign), true)).toBe(`feed.toolSign.cloud.${sign}`)
})

// The key has exactly eight lower-case hex digits, and a tool name must follow it.
test.each([
  ['mcp_3f9a1c07_create_event', { server: '3f9a1c07', tool: 'create_event' }],
  ['ext_mcp_3f9a1c07_x', { server: '3f9a1c07', tool: 'x' }],
  ['mcp_3F9A1C07_x', null], ['mcp_3f9a1c07_', null], ['mcp_3f9a1c0_x', null],
])('%s as an external tool', (name, parsed) => {
  expect(parseMcpToolName(name)).toEqual(parsed)
})

test.each([['createIssue', 'Create issue'], ['list-all__files.v2', 'List all files v2'], ['getHTML', 'Get html'], ['__', '__']])('%s reads %s', (name, words) => {
  expect(humanizeIdentifier(name)).toBe(words)
})

/**
 * 79 characters: over the 64 of a plain line but under the 100 of a heading, so the same words
 * make a full title in one case and a clipped one in the other.
 */
const long = 'a '.repeat(40).trim()

test.each([
  ['nothing', ' \n ', null, ''],
  ['a bold heading', '\n**Checking the plan.**\n\nFirst, ', 'Checking the plan.', 'First,'],
  ['only marks', '***\nbody', null, 'body'],
  ['a short line', 'Looking around\nbody', 'Looking around', 'body'],
  ['a sentence', 'I look at v1.2 first. Then the rest:\nbody', 'I look at v1.2 first.', 'Then the rest:\nbody'],
  ['a long heading', `## ${long}`, long, ''],
  ['a long line', `${long}\nbody`, long, `${long}\nbody`],
  ['a line that leads on', 'The steps:\n1. one', 'The steps:', 'The steps:\n1. one'],
])('the title of a thought with %s', (_case, text, title, body) => {
  expect(splitThinkingTitle(text)).toMatchObject({ title, body })
})
