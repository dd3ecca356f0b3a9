/*
 * Checks how event texts are recognised, split into jobs and notes, and shown or kept silent. The
 * sample texts are built from paragraphs the way the parser expects them, with blank lines
 * between.
 */
import { expect, test } from 'vitest'
import { isChatEventText, parseChatEvent, showsChatEvent } from './chat-event'

const event = (...paragraphs: string[]) => `<chat_event>\n${paragraphs.join('\n\n')}\n</chat_event>`

test('jobs tell their command, outcome and last output; notes follow', () => {
  // Covers the hard cases together: a command with backticks and a line break, an output with a
  // blank line inside, and an output of spaces only, which counts as none. The folder note comes
  // first in the text but after the jobs in the result.
  const items = parseChatEvent(event(
    'The user connected the folder "Отчёты".',
    'Background job `j1` (`echo `date`\nsleep 1` in /home/ann/site) exited with code 0.\nLast output:\nline one\n\nline <b>two</b>',
    'Background job `j2` (`npm run dev`) stopped by the user.',
    'Background job `j3` (`make`) exited with code 2.\nLast output:\n  ',
    'Connection to the user\'s device "mac" is lost.',
    'Decide what to do next.',
  ))
  expect(items).toEqual([
    { kind: 'job', command: 'echo `date`\nsleep 1', cwd: '/home/ann/site', state: 'завершилась успешно', short: 'завершилась успешно', tone: 'success', output: 'line one\n\nline <b>two</b>' },
    { kind: 'job', command: 'npm run dev', cwd: null, state: 'остановлена вами', short: 'остановлена', tone: 'stopped', output: null },
    { kind: 'job', command: 'make', cwd: null, state: 'завершилась с кодом 2', short: 'завершилась с кодом 2', tone: 'error', output: null },
    { kind: 'note', icon: 'folder', text: 'Папка «Отчёты» подключена' },
    { kind: 'note', icon: 'unplugged', text: 'Связь с компьютером потеряна' },
  ])
})

test('texts come from the catalogs when they are there', () => {
  expect(parseChatEvent(event('The user disconnected the folder'), (key) => key)).toMatchObject([{ text: 'cards.chatEvent.folderDisconnected' }])
})

test('only the end of a game stays silent', () => {
  expect(showsChatEvent(event('The game on the board finished: the user won.'))).toBe(false)
  // No job or note is recognised here, yet the event still shows.
  expect(showsChatEvent(event('Something else happened.'))).toBe(true)
  // Whitespace before the tag is ignored; other text before it isn't.
  expect(isChatEventText(`\n ${event('x')}`)).toBe(true)
  expect(isChatEventText('a <chat_event>')).toBe(false)
})
