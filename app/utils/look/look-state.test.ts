/*
 * Checks how a stored look is read, how it becomes an appearance, and how looks are captioned and
 * turned into CSS. The cases use the real list of themes, so adding, reordering or renaming themes
 * and appearances can change the expected values.
 */
import { expect, test } from 'vitest'
import { appearanceCss } from './appearance-css'
import { shrinkLayer } from './art/layers'
import { themeCaption } from './labels'
import { appearanceChoice, isNonDefaultLook, readLook, resolveAppearance } from './look-state'
import { findTheme, THEMES } from './themes'

test.each([
  ['follows the system by itself', 'forest', {}, true, 'night'],
  ['an appearance that the theme lacks counts as none', 'forest', { forest: 'dark' }, true, 'night'],
  ['a chosen one stays, whatever the system', 'forest', { forest: 'day' }, true, 'day'],
  ['a theme with one look follows nothing', 'neon', { neon: 'system' }, false, 'neon'],
  ['else the first', 'notebook', {}, true, 'cells'],
  ['an unknown theme is the first', 'foo', { vesk: 'black' }, false, 'black'],
])('%s', (_name, theme, stored, isDark, expected) => {
  // The choice is settled first and resolved second, as two steps. For `forest` with the unknown
  // `dark`, the first gives `system` and the second turns that into `night` because the system is
  // dark.
  expect(resolveAppearance(theme, appearanceChoice(theme, stored), isDark).id).toBe(expected)
})

test.each([
  [{ accent: 'coral' }, { accent: 'sky' }],
  [{ v: 2, accent: 'coral' }, { v: 2, accent: 'coral' }],
  [{ theme: 5, appearance: null, textScale: '2', festive: 0 }, {}],
  [{ appearance: { forest: 'day', vesk: 1 }, festive: false }, { appearance: { forest: 'day' }, festive: false }],
  ['nonsense', {}],
  [null, {}],
])('a stored look %j is read as %j', (record, expected) => {
  // The first two records differ only in `v`: without it coral is read as the default accent, with
  // version 2 it is kept.
  expect(readLook(record)).toEqual(expected)
})

test.each([
  [{}, false],
  [{ festive: false }, true],
  [{ theme: 'neon' }, true],
  [{ appearance: { vesk: 'system', notebook: 'cells' } }, false],
  [{ appearance: { vesk: 'dark' } }, true],
])('%j differs from the look that nobody chose: %s', (change, expected) => {
  // `change` replaces whole fields of a default look. An appearance that spells out the theme's
  // own default, such as `cells` for `notebook`, does not count as a difference.
  expect(isNonDefaultLook({ theme: 'vesk', appearance: {}, accent: 'sky', v: 2, festive: true, ...change })).toBe(expected)
})

test('captions tell what can be chosen', () => {
  // Stands in for the translation: the last part of the key followed by `n`, so three variants
  // read `variants3`.
  const say = (key: string, named?: Record<string, unknown>) => key.split('.').at(-1)! + (named?.n ?? '')
  expect(THEMES.map((theme) => themeCaption(theme, say))).toEqual([
    'variants3 · accent', 'darkOnly', 'variants2', 'lightAndDark', 'lightAndDark', 'lightAndDark · accent', 'variants2',
  ])
})

test('the style sheet begins with the tokens, as the splash reads them', () => {
  const [light] = findTheme('vesk').appearances
  // The pattern is anchored at the start only: the selector and the first two tokens must keep
  // their order and spelling, and what follows is free.
  expect(appearanceCss(light, light.tokens)).toMatch(/^:root:root\[data-design="next"\]\{&\[data-theme\]\{--canvas:oklch\(0\.983 0\.008 80\);--surface:oklch\(1 0 0\);/)
})

test('a layer shrinks with all its lengths', () => {
  // Every length is multiplied by 0.3 and written with one decimal: 640 becomes 192.0, and 0.5
  // becomes 0.15, printed as 0.1. A layer without a repeat of its own gets `repeat`.
  expect(shrinkLayer({ image: 'linear-gradient(red 0.5px,blue)', size: '640px 480px', position: '-20px 10px' })).toEqual({
    backgroundImage: 'linear-gradient(red 0.1px,blue)', backgroundSize: '192.0px 144.0px', backgroundPosition: '-6.0px 3.0px', backgroundRepeat: 'repeat',
  })
})
