/*
 * Turns a written key chord into the key events a browser page should receive. `parseChord` splits
 * the text, finds or builds a descriptor for each part and returns the modifiers in written order,
 * their combined mask and the final key; an unknown name ends in `failUnknown`. `chordEvents`
 * plays that chord as presses and releases, with an editing command from `macCommand` when `mac`
 * is set. Both steps rely on the same lookup tables, whose entries are copied before use.
 */
import { fail } from '../errors.ts'

export interface ChordKey {
  key: string
  /** The physical key; empty for a character that has none. */
  code: string
  keyCode: number
  /** What the key types; absent for one that types nothing. */
  text?: string
}

export interface Chord { modifiers: ChordKey[]; mask: number; key: ChordKey }

/** One `Input.dispatchKeyEvent` of the DevTools protocol. */
export interface KeyEvent {
  type: 'rawKeyDown' | 'keyDown' | 'keyUp'
  key: string
  code: string
  windowsVirtualKeyCode: number
  modifiers: number
  text?: string
  unmodifiedText?: string
  commands?: string[]
}

/**
 * The bits combine into the `modifiers` number of an event: Control+Shift is 2 | 8 = 10.
 */
const ALT = 1
const CONTROL = 2
const META = 4
const SHIFT = 8
const MODIFIER_BITS = new Map([['Alt', ALT], ['Control', CONTROL], ['Meta', META], ['Shift', SHIFT]])

/**
 * Aliases have to be lower case, because `named` lowercases its input before the lookup. An entry
 * without text gets no `text` property at all, and `chordEvents` then sends it as `rawKeyDown`.
 */
const NAMED = new Map(([
  [['enter', 'return'], 'Enter', 'Enter', 13, '\r'],
  [['tab'], 'Tab', 'Tab', 9],
  [['escape', 'esc'], 'Escape', 'Escape', 27],
  [['backspace'], 'Backspace', 'Backspace', 8],
  [['delete', 'del'], 'Delete', 'Delete', 46],
  [['space', ' '], ' ', 'Space', 32, ' '],
  [['arrowup', 'up'], 'ArrowUp', 'ArrowUp', 38],
  [['arrowdown', 'down'], 'ArrowDown', 'ArrowDown', 40],
  [['arrowleft', 'left'], 'ArrowLeft', 'ArrowLeft', 37],
  [['arrowright', 'right'], 'ArrowRight', 'ArrowRight', 39],
  [['home'], 'Home', 'Home', 36],
  [['end'], 'End', 'End', 35],
  [['pageup'], 'PageUp', 'PageUp', 33],
  [['pagedown'], 'PageDown', 'PageDown', 34],
  [['insert'], 'Insert', 'Insert', 45],
  [['control', 'ctrl', 'controlleft'], 'Control', 'ControlLeft', 17],
  [['shift', 'shiftleft'], 'Shift', 'ShiftLeft', 16],
  [['alt', 'altleft', 'option'], 'Alt', 'AltLeft', 18],
  [['meta', 'metaleft', 'cmd', 'command', 'win'], 'Meta', 'MetaLeft', 91],
] satisfies [string[], string, string, number, string?][]).flatMap(([names, key, code, keyCode, text]) =>
  names.map((name): [string, ChordKey] => [name, { key, code, keyCode, ...(text && { text }) }])))

/**
 * Modifiers stand in the order Meta, Control, Alt, Shift, as `macCommand` builds its lookup
 * string; an entry in another order would never match.
 */
const MAC_COMMANDS = new Map([
  ['Meta+KeyA', 'selectAll'],
  ['Control+KeyA', 'selectAll'],
  ['Meta+KeyZ', 'undo'],
  ['Control+KeyZ', 'undo'],
  ['Meta+Shift+KeyZ', 'redo'],
  ['Control+Shift+KeyZ', 'redo'],
  ['Meta+ArrowLeft', 'moveToBeginningOfLine'],
  ['Meta+ArrowRight', 'moveToEndOfLine'],
  ['Meta+ArrowUp', 'moveToBeginningOfDocument'],
  ['Meta+ArrowDown', 'moveToEndOfDocument'],
  ['Meta+Shift+ArrowLeft', 'moveToBeginningOfLineAndModifySelection'],
  ['Meta+Shift+ArrowRight', 'moveToEndOfLineAndModifySelection'],
  ['Alt+ArrowLeft', 'moveWordLeft'],
  ['Alt+ArrowRight', 'moveWordRight'],
  ['Alt+Shift+ArrowLeft', 'moveWordLeftAndModifySelection'],
  ['Alt+Shift+ArrowRight', 'moveWordRightAndModifySelection'],
  ['Meta+Backspace', 'deleteToBeginningOfLine'],
  ['Alt+Backspace', 'deleteWordBackward'],
  ['Alt+Delete', 'deleteWordForward'],
])

/** Reads a chord as a language model writes it: `Enter`, `a`, `Control+Shift+Z`, `Control++`. */
export function parseChord(spec: string): Chord {
  const parts = splitChord(spec)
  // Everything before the last part has to be a modifier, so `a+b` fails, and so does the empty
  // middle part of `Control++a`.
  const modifiers = parts.slice(0, -1).map((part) => {
    const modifier = named(part)
    return modifier && MODIFIER_BITS.has(modifier.key) ? modifier : failUnknown(spec)
  })
  const mask = modifiers.reduce((bits, { key }) => bits | MODIFIER_BITS.get(key)!, 0)
  const last = parts.at(-1)!
  // Length is counted in code points, so an emoji of two UTF-16 units is one character. A space
  // goes to the table instead, which gives it the code `Space`.
  const key = [...last].length === 1 && last !== ' ' ? character(last) : named(last)
  return { modifiers, mask, key: withModifiers(key ?? failUnknown(spec), mask) }
}

export function named(name: string): ChordKey | undefined {
  const known = NAMED.get(name.toLowerCase())
  if (known) return { ...known }
  // F5 becomes 111 + 5 = 116. Without a match the number is NaN, which fails both comparisons and
  // gives undefined.
  const number = Number(/^f(\d{1,2})$/i.exec(name)?.[1])
  return number >= 1 && number <= 24 ? { key: `F${number}`, code: `F${number}`, keyCode: 111 + number } : undefined
}

/** What a real keyboard would send: modifiers down, the key, modifiers up. */
export function chordEvents(chord: Chord, { mac = false } = {}): KeyEvent[] {
  const events: KeyEvent[] = []
  // A press carries its own bit already, a release no longer does: Control+Shift+A sends 2, 10, 10
  // and 10 for the key, then 2 and 0.
  let mask = 0
  for (const modifier of chord.modifiers) {
    mask |= MODIFIER_BITS.get(modifier.key)!
    events.push(keyEvent('rawKeyDown', modifier, mask))
  }
  const { text } = chord.key
  const command = mac ? macCommand(chord) : undefined
  events.push({
    ...keyEvent(text ? 'keyDown' : 'rawKeyDown', chord.key, chord.mask),
    ...(text && { text, unmodifiedText: text }),
    ...(command && { commands: [command] }),
  })
  events.push(keyEvent('keyUp', chord.key, chord.mask))
  for (const modifier of chord.modifiers.toReversed()) {
    mask &= ~MODIFIER_BITS.get(modifier.key)!
    events.push(keyEvent('keyUp', modifier, mask))
  }
  return events
}

/** macOS edits by commands that the system attaches to a chord; a bare key event does nothing there. */
export function macCommand({ mask, key }: Chord): string | undefined {
  const names = ([[META, 'Meta'], [CONTROL, 'Control'], [ALT, 'Alt'], [SHIFT, 'Shift']] as const).filter(([bit]) => mask & bit).map(([, name]) => name)
  return MAC_COMMANDS.get([...names, key.code || key.key].join('+'))
}

function splitChord(spec: string): string[] {
  if (spec === '+') return ['+']
  // For `Control++` both pluses are cut off and one is put back as the key; a plain split would
  // leave two empty parts.
  return spec.endsWith('++') ? [...spec.slice(0, -2).split('+'), '+'] : spec.split('+')
}

function character(char: string): ChordKey {
  // For letters and digits the upper-case character code equals the Windows key code: `a` gives
  // 65, `7` gives 55.
  const keyCode = char.toUpperCase().charCodeAt(0)
  if (/^[a-z]$/i.test(char)) return { key: char, code: `Key${char.toUpperCase()}`, keyCode, text: char }
  if (/^\d$/.test(char)) return { key: char, code: `Digit${char}`, keyCode, text: char }
  return { key: char, code: '', keyCode: 0, text: char }
}

/**
 * Control, Alt or Meta removes the text, so a shortcut types nothing. Shift alone turns `a` into
 * `A` in both fields, while a name such as `Enter` keeps its spelling.
 */
function withModifiers(key: ChordKey, mask: number): ChordKey {
  const { text, ...silent } = key
  if (mask & (CONTROL | ALT | META)) return silent
  if (!(mask & SHIFT) || !text) return key
  return { ...key, text: text.toUpperCase(), key: [...key.key].length === 1 ? key.key.toUpperCase() : key.key }
}

function keyEvent(type: KeyEvent['type'], { key, code, keyCode }: ChordKey, modifiers: number): KeyEvent {
  return { type, key, code, windowsVirtualKeyCode: keyCode, modifiers }
}

function failUnknown(spec: string): never {
  fail('invalid_params', 'Неизвестная клавиша: имена KeyboardEvent.key (Enter, Escape, ArrowDown, a, Control+A)', { key: spec })
}
