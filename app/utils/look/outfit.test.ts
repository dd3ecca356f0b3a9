/*
 * Checks how outfits are read from records, changed by a click, drawn in layers and dressed for
 * the season. Most tests are tables, each row giving an input and the outfit or list it must lead
 * to.
 */
import { expect, test } from 'vitest'
import { FACE_ITEMS } from './mascot/faces'
import { composeFaceSvg, defaultOutfit, dressForSeason, eyeColours, faceHidesEyes, readOutfit, toggleFace } from './outfit'

// The newer list wins over the old single mask. A face of null counts as present but unusable, and
// a hat that is a number falls back to the default.
test.each([
  [{ mask: 'glasses' }, ['glasses']],
  [{ mask: 'none' }, []],
  [{ mask: 'glasses', face: ['blush'] }, ['blush']],
  [{ face: null, hat: 7 }, []],
  [undefined, []],
])('an older record %j wears %j', (record, face) => {
  expect(readOutfit(record)).toEqual({ ...defaultOutfit(), face })
})

// Glasses give way to shades because both sit over the eyes; blush stays and keeps its place.
test.each([
  [['glasses', 'blush'], 'shades', ['blush', 'shades']],
  [['blush'], 'blush', []],
  [['blush', 'scarf'], 'none', []],
  [['shades'], 'mustache', ['shades', 'mustache']],
])('%j and then %s gives %j', (face, id, expected) => {
  expect(toggleFace(face, id)).toEqual(expected)
})

test('things are drawn in their layers, however they were put on', () => {
  // Reversed, so that the order of the input cannot produce the right layers by chance.
  const everything = FACE_ITEMS.map(({ id }) => id).toReversed()
  const drawn = composeFaceSvg(everything)
  const places = ['scarf', 'chain', 'freckles', 'blush', 'mustache', 'glasses', 'shades', 'masquerade', 'cocoa']
    .map((name) => drawn.indexOf(FACE_ITEMS.find(({ id }) => id === name)!.svg))
  expect(places).toEqual(places.toSorted((one, other) => one - other))
  expect([faceHidesEyes(['glasses']), faceHidesEyes(['blush', 'shades'])]).toEqual([false, true])
})

// A crown the user chose is kept on the eve, and a masquerade mask on a game day keeps the shades
// off.
test.each([
  ['eve', false, { hat: 'crown', face: ['glasses'] }, { hat: 'crown', face: ['glasses', 'scarf'] }],
  ['eve', false, {}, { hat: 'santa', face: ['scarf'] }],
  ['winter', false, { face: ['scarf'] }, { hat: 'none', face: ['scarf'] }],
  ['holidays', false, {}, { hat: 'beanie', face: ['scarf', 'cocoa'] }],
  ['winter-came', true, { face: ['masquerade'] }, { hat: 'none', face: ['masquerade', 'chain'] }],
  ['winter-came', true, {}, { hat: 'none', face: ['shades', 'chain'] }],
  ['first-snow', false, {}, { hat: 'none', face: [] }],
] as const)('%s (game day: %s) dresses %j as %j', (stage, isGameDay, own, expected) => {
  expect(dressForSeason(readOutfit(own), stage, isGameDay)).toMatchObject(expected)
})

test('cat eyes have a dark pupil in a coloured iris', () => {
  expect(eyeColours({ eyeStyle: 'cat', eyeColor: 'ink' })).toEqual({ '--eye': 'oklch(0.18 0.02 60)', '--eye-iris': 'oklch(0.72 0.15 75)' })
  expect(eyeColours({ eyeStyle: 'stars', eyeColor: 'blue' })['--eye']).toBe('oklch(0.48 0.15 245)')
})
