/*
 * Holds the rules for what the mascot wears. A record is first read into a full outfit, which is
 * then changed by toggling, dressed for the season and turned into drawing and colours. The
 * functions return new values and leave the outfit they were given as it was. Whether a thing sits
 * over the eyes, hides them or lies in a certain layer is looked up in the table of face items.
 */
import { MASCOT_CHARACTERS } from '~/utils/look/mascot/characters'
import { DARK } from '~/utils/look/mascot/colours'
import { EYE_COLORS, type EyeStyle } from '~/utils/look/mascot/eyes'
import { FACE_ITEMS, type FaceItem } from '~/utils/look/mascot/faces'
import type { Hat } from '~/utils/look/mascot/hats'
import type { SeasonStage } from '~/utils/look/season'
import type { Translate } from '~/utils/kit/translate'

export interface MascotOutfit {
  eyeStyle: string
  eyeColor: string
  /**
   * Plain ids that may be unknown to the tables; pickById then falls back to the first row.
   */
  hat: string
  /** In the order in which they were put on. */
  face: string[]
  character: string
}

const DEFAULTS: MascotOutfit = { eyeStyle: 'classic', eyeColor: 'ink', hat: 'none', face: [], character: 'cheerful' }
/**
 * Freezing is shallow: the face array inside could still be changed, which is why defaultOutfit
 * makes a new one each time.
 */
export const DEFAULT_OUTFIT: Readonly<MascotOutfit> = Object.freeze(DEFAULTS)

export const defaultOutfit = (): MascotOutfit => ({ ...DEFAULTS, face: [] })

/** An outfit from a stored or received record; fields that are missing or of the wrong type take their default. */
export function readOutfit(record: unknown): MascotOutfit {
  const outfit = defaultOutfit()
  // The second check is for null, whose typeof is also object.
  if (typeof record !== 'object' || !record) return outfit
  const { face, mask, ...rest } = record as Record<string, unknown>
  // Copies known keys only, so extra fields of a record do not get into the outfit.
  for (const key of ['eyeStyle', 'eyeColor', 'hat', 'character'] as const) if (typeof rest[key] === 'string') outfit[key] = rest[key]
  if (Array.isArray(face)) outfit.face = face.filter((id) => typeof id === 'string')
  // Older records held one thing only.
  else if (face === undefined && typeof mask === 'string' && mask !== 'none') outfit.face = [mask]
  return outfit
}

/** The row with this id, else the first. */
export function pickById<Row extends { id: string }>(table: readonly [Row, ...Row[]], id: string): Row {
  // The table type demands at least one row, so the fallback exists.
  return table.find((row) => row.id === id) ?? table[0]
}

export const eyeStyleLabel = (style: EyeStyle, translate: Translate) => translate(`settings.mascot.eyes.${style.id}`)
export const hatLabel = (hat: Hat, translate: Translate) => translate(hat.id === 'none' ? 'pages.mascot.noHat' : `settings.mascot.hats.${hat.id}`)
export const faceLabel = (item: FaceItem, translate: Translate) => translate(item.id === 'none' ? 'pages.mascot.noFace' : `settings.mascot.faces.${item.id}`)

/** Puts a thing on or takes it off; over the eyes only one fits. */
export function toggleFace(face: readonly string[], id: string): string[] {
  if (id === 'none') return []
  if (face.includes(id)) return face.filter((worn) => worn !== id)
  // Taking off is handled above, so this only makes room: shades put on over glasses and blush
  // leave blush and shades.
  const kept = isWornOverEyes(id) ? face.filter((worn) => !isWornOverEyes(worn)) : face
  return [...kept, id]
}

export function faceHidesEyes(face: readonly string[]): boolean {
  return FACE_ITEMS.some(({ id, hidesEyes }) => hidesEyes && face.includes(id))
}

export function composeFaceSvg(face: readonly string[]): string {
  // The sort is stable, so things in the same layer keep the order of the table, not the order in
  // which they were put on.
  return FACE_ITEMS.filter(({ id }) => face.includes(id)).toSorted((one, other) => (one.layer ?? 0) - (other.layer ?? 0)).map(({ svg }) => svg).join('')
}

export function eyeColours({ eyeStyle, eyeColor }: Pick<MascotOutfit, 'eyeStyle' | 'eyeColor'>) {
  const { id, color } = pickById(EYE_COLORS, eyeColor)
  if (eyeStyle !== 'cat') return { '--eye': color, '--eye-iris': color }
  // The pupil is dark in cat eyes, so an ink iris would hardly stand out from it and gets a colour
  // of its own.
  return { '--eye': DARK, '--eye-iris': id === 'ink' ? 'oklch(0.72 0.15 75)' : color }
}

export function happyFace(outfit: MascotOutfit) {
  return pickById(MASCOT_CHARACTERS, outfit.character)
}

const SANTA_STAGES: readonly SeasonStage[] = ['soon', 'eve', 'new-year', 'old-new-year']

/** What the season adds to an outfit. What the user chose stays on. */
export function dressForSeason(outfit: MascotOutfit, stage: SeasonStage, isGameDay: boolean): MascotOutfit {
  // Comes before the stages, so a game day counts even when the season is off. Shades are added
  // only if nothing is worn over the eyes.
  if (isGameDay) return wear(outfit, outfit.face.some(isWornOverEyes) ? ['chain'] : ['shades', 'chain'])
  if (stage === 'off' || stage === 'first-snow') return outfit
  const dressed = wear(outfit, stage === 'holidays' ? ['scarf', 'cocoa'] : ['scarf'])
  // A hat of the user's own is never replaced; only the extras for the face are added.
  if (outfit.hat !== 'none') return dressed
  if (stage === 'holidays') return { ...dressed, hat: 'beanie' }
  return SANTA_STAGES.includes(stage) ? { ...dressed, hat: 'santa' } : dressed
}

function wear(outfit: MascotOutfit, extras: string[]): MascotOutfit {
  // The set drops repeats and keeps the first place: a scarf already worn stays where it was.
  return { ...outfit, face: [...new Set([...outfit.face, ...extras])] }
}

function isWornOverEyes(id: string): boolean {
  return FACE_ITEMS.some((item) => item.id === id && item.eyes)
}
