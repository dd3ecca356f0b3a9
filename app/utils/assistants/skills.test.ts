/*
 * Checks four steps in the handling of a skill: validating its name, wording a refused save,
 * reading a skill file and turning a tool call into a proposal card. The tables put an input
 * beside the exact result expected. They include odd input that is taken as it stands, such as a
 * block value read as `>`.
 */
import { expect, test } from 'vitest'
import { parseSkillFile } from './skill-file'
import { extractSkillProposal } from '../chat/skill-proposal'
import { isSkillName, skillSaveErrorText } from './skills'

// 64 characters pass and 65 fail; outer spaces don't count, but a hyphen at either end or a tab
// inside is refused.
test.each([
  [' Отчёт для руководства ', true], ['я', true], ['x'.repeat(64), true], ['x'.repeat(65), false],
  ['-план', false], ['план-', false], ['a_b', false], ['a\tb', false], ['', false],
])('%j as a name: %s', (name, isValid) => {
  expect(isSkillName(name)).toBe(isValid)
})

// The first case also carries the limit's message, so it proves that a taken name is told first.
// Errors without `data`, or no error at all, get the general sentence.
test.each([
  [{ data: { message: 'Skill limit of 30', errors: { name: ['The name has already been taken.'] } } }, 'Скилл с таким названием уже есть.'],
  [{ data: { message: 'Skill limit of 30 is reached' } }, 'Больше 30 скиллов сохранить нельзя — удалите ненужные.'],
  [{ data: { errors: { content: ['Слишком длинно'], name: ['Занято'] } } }, 'Слишком длинно'],
  [new TypeError('Failed to fetch'), 'Не получилось сохранить скилл. Попробуйте ещё раз.'],
  [undefined, 'Не получилось сохранить скилл. Попробуйте ещё раз.'],
])('a refusal is told in a sentence', (failure, text) => {
  expect(skillSaveErrorText(failure)).toBe(text)
})

// Quotes are stripped only as a matching pair, so `'a"` stays. Indented lines are no fields, and a
// later `---` belongs to the body.
test.each([
  ['plain', 'SKILL.md', ' text ', ['', '', 'text']],
  ['file name', 'my_new.skill.MD', 'text', ['my new skill', '', 'text']],
  ['front matter', 'x.md', '\uFEFF---\r\nname: "Отчёт"\r\ndescription: \'a"\r\n  nested: no\r\n---\r\n\r\nbody\r\n---\r\nmore', ['Отчёт', '\'a"', 'body\r\n---\r\nmore']],
  ['block value, empty name', 'план.md', '---\nname:\ndescription: >\n  long\n--- \nbody', ['план', '>', 'body']],
  ['empty lines between the markers', 'x.md', '---\n\n---\nbody', ['x', '', 'body']],
  ['nothing between the markers', 'x.md', '---\n---\nbody\n---\n', ['x', '', '---\n---\nbody\n---']],
  ['no clean marker', 'x.md', '--- \nname: a\n---\nbody', ['x', '', '--- \nname: a\n---\nbody']],
])('a skill file: %s', (_case, fileName, text, [name, description, content]) => {
  expect(parseSkillFile(text, fileName)).toEqual({ name, description, content })
})

const skill = { name: ' План ', description: 'когда', content: 'что' }
const done = { type: 'text' }

test('only a whole proposal that went through becomes a card', () => {
  // The name comes back trimmed, and an empty tool id yields no `tool_id`.
  expect(extractSkillProposal('ext_propose_skill', skill, done, '')).toEqual({ type: 'skill_proposal', skill_proposal: { ...skill, name: 'План' } })
  expect(extractSkillProposal('ext_propose_skill', skill, done, 't1')?.tool_id).toBe('t1')
  expect(extractSkillProposal('ext_propose_skill', skill, { type: 'error' })).toBeNull()
  expect(extractSkillProposal('ext_propose_skill', skill, null)).toBeNull()
  expect(extractSkillProposal('ext_propose_skill', { ...skill, description: ' ' }, done)).toBeNull()
  expect(extractSkillProposal('load_skill', skill, done)).toBeNull()
})
