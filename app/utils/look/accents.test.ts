/*
 * Checks the token colours computed for an accent, the contrast of text in every appearance of
 * every theme, and the fallback for unknown ids.
 */
import { expect, test } from 'vitest'
import { applyAccent, findAccent } from './accents'
import { contrast } from './contrast.fixture'
import { resolveAppearance } from './look-state'
import { THEMES } from './themes'
import { DARK_TOKENS, LIGHT_TOKENS } from './tokens'

// For sky the chroma shrinks by 0.15 / 0.19, so the soft accent's 0.038 becomes 0.030, and its hue
// is 245 + 13 = 258. Fuchsia's third glow passes the full circle: 345 + 48 = 393, written as 33.
// An unknown id gives sky's colours.
test.each([
  ['sky', 'light', { 'accent': 'oklch(0.665 0.150 245)', 'accent-ink': 'oklch(1 0 0)', 'accent-soft': 'oklch(0.948 0.030 258)', 'glow-a': 'oklch(0.74 0.134 246)', 'glow-b': 'oklch(0.78 0.118 198)', 'glow-c': 'oklch(0.86 0.118 293)', 'glow-d': 'oklch(0.8 0.103 268)' }],
  ['sky', 'dark', { 'accent': 'oklch(0.73 0.130 245)', 'accent-ink': 'oklch(0.2 0.016 245)', 'accent-soft': 'oklch(0.32 0.047 247)', 'glow-a': 'oklch(0.74 0.134 246)' }],
  ['graphite', 'light', { 'accent': 'oklch(0.38 0.015 60)', 'accent-ink': 'oklch(1 0 0)' }],
  ['sun', 'light', { 'accent': 'oklch(0.8 0.190 88)', 'accent-ink': 'oklch(0.2 0.020 88)' }],
  ['mint', 'light', { accent: 'oklch(0.62 0.190 165)' }],
  ['fuchsia', 'dark', { 'accent': 'oklch(0.73 0.165 345)', 'glow-c': 'oklch(0.86 0.150 33)' }],
  ['unknown', 'light', { accent: 'oklch(0.665 0.150 245)' }],
] as const)('%s in %s recolours the tokens', (id, mode, expected) => {
  const tokens = mode === 'dark' ? DARK_TOKENS : LIGHT_TOKENS
  // Only the listed tokens are compared; `canvas` stands for those that an accent must leave
  // alone.
  expect(applyAccent(tokens, mode, findAccent(id))).toMatchObject({ ...expected, canvas: tokens.canvas })
})

// One test per appearance, so a failure names its theme.
test.each(THEMES.flatMap(({ id, appearances }) => appearances.map((appearance) => [`${id}/${appearance.id}`, appearance] as const)))('text reads well in %s', (_name, { tokens }) => {
  for (const ground of ['canvas', 'surface', 'accent-soft'] as const) {
    expect(contrast(tokens.ink, tokens[ground], tokens.canvas)).toBeGreaterThan(7)
  }
  for (const ground of ['canvas', 'surface', 'surface-2'] as const) {
    expect(contrast(tokens['ink-soft'], tokens[ground], tokens.canvas)).toBeGreaterThan(4.5)
  }
  expect(contrast(tokens['ink-faint'], tokens.canvas)).toBeGreaterThan(3)
})

test('an unknown appearance of a theme is its first', () => {
  // `toBe` asks for the very same object, not an equal copy.
  expect(resolveAppearance('foo', 'bar', true).tokens).toBe(LIGHT_TOKENS)
})
