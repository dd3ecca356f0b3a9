/*
 * Checks how a chord written as text turns into key events: modifiers go down in the order
 * written, the key is pressed and released, and the modifiers come up in reverse. Each event is
 * put on one line of text, so an expected list reads like a log. On a Mac some events also carry
 * an editing command.
 */
import { expect, test } from 'vitest'
import { chordEvents, parseChord } from './keys.ts'

/** `type key code modifiers text commands`, one line an event. */
const events = (spec: string, mac = false) => chordEvents(parseChord(spec), { mac })
  .map(({ type, key, code, modifiers, text, commands }) => [type, key, code, modifiers, text && JSON.stringify(text), commands].filter((part) => part !== undefined).join(' '))

// Modifiers are added up as bits: Alt 1, Control 2, Meta 4, Shift 8. Alt with Shift is thus 9, and
// 1 is left once Shift is up. `keyDown` stands where the key types text, `rawKeyDown` where it
// doesn't. An empty code leaves two spaces in a row, as in `+  0`.
test.each([
  ['Enter', ['keyDown Enter Enter 0 "\\r"', 'keyUp Enter Enter 0']],
  ['Tab', ['rawKeyDown Tab Tab 0', 'keyUp Tab Tab 0']],
  ['Control+a', ['rawKeyDown Control ControlLeft 2', 'rawKeyDown a KeyA 2', 'keyUp a KeyA 2', 'keyUp Control ControlLeft 0']],
  ['Shift+a', ['rawKeyDown Shift ShiftLeft 8', 'keyDown A KeyA 8 "A"', 'keyUp A KeyA 8', 'keyUp Shift ShiftLeft 0']],
  ['shift+return', ['rawKeyDown Shift ShiftLeft 8', 'keyDown Enter Enter 8 "\\r"', 'keyUp Enter Enter 8', 'keyUp Shift ShiftLeft 0']],
  ['Control++', ['rawKeyDown Control ControlLeft 2', 'rawKeyDown +  2', 'keyUp +  2', 'keyUp Control ControlLeft 0']],
  ['+', ['keyDown +  0 "+"', 'keyUp +  0']],
  ['😀', ['keyDown 😀  0 "😀"', 'keyUp 😀  0']],
  [' ', ['keyDown   Space 0 " "', 'keyUp   Space 0']],
  ['F01', ['rawKeyDown F1 F1 0', 'keyUp F1 F1 0']],
  ['Alt+Shift+7', ['rawKeyDown Alt AltLeft 1', 'rawKeyDown Shift ShiftLeft 9', 'rawKeyDown 7 Digit7 9', 'keyUp 7 Digit7 9', 'keyUp Shift ShiftLeft 1', 'keyUp Alt AltLeft 0']],
])('%s is pressed as on a keyboard', (spec, expected) => {
  expect(events(spec)).toEqual(expected)
})

// Modifiers come first and exactly one key comes last. The error hands back the text as it was
// given.
test.each(['', '++', 'a+Control', 'Control+', 'F0', 'F25', 'Hyper+a', 'ab'])('"%s" is no chord', (spec) => {
  expect(() => parseChord(spec)).toThrow(expect.objectContaining({ code: 'invalid_params', details: { key: spec } }))
})

test.each([
  ['Meta+a', 'rawKeyDown a KeyA 4 selectAll'],
  ['Shift+Meta+z', 'rawKeyDown z KeyZ 12 redo'],
  ['Alt+ArrowLeft', 'rawKeyDown ArrowLeft ArrowLeft 1 moveWordLeft'],
])('%s edits on a Mac', (spec, down) => {
  // The press must match as a whole line, command included. Without the Mac option, no event of
  // the chord may carry a command.
  expect(events(spec, true)).toContain(down)
  expect(events(spec).join()).not.toMatch(/selectAll|redo|move/)
})
