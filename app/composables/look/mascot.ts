/*
 * Keeps one reactive outfit for the whole page, read from storage at load and shared by reference,
 * so edits to its fields reach every reader and the stored copy.
 */
import { useLookState } from '~/composables/look/lookState'
import { useSeasonState } from '~/composables/look/season'
import { readStored, store } from '~/composables/kit/browserStorage'
import { DEFAULT_OUTFIT, defaultOutfit, dressForSeason, eyeColours, type MascotOutfit, readOutfit } from '~/utils/look/outfit'

const state = reactive<MascotOutfit>(readOutfit(readStored('vesk:mascot')))
// Watching the reactive object itself is deep, and several fields assigned in one tick are stored
// once.
watch(state, () => store('vesk:mascot', state))

/** What the user's mascot wears. Every change is kept. */
export const useMascotState = (): MascotOutfit => state

export function isDefaultOutfit(): boolean {
  return JSON.stringify(state) === JSON.stringify(DEFAULT_OUTFIT)
}

export function resetOutfit(): void {
  // Fills the same object, since callers and the watcher hold on to it.
  Object.assign(state, defaultOutfit())
}

export function eyeCssVars(outfit: Pick<MascotOutfit, 'eyeStyle' | 'eyeColor'> = state) {
  return eyeColours(outfit)
}

/** The outfit as it shows today. */
export function festiveOutfit(outfit: MascotOutfit): MascotOutfit {
  const { stage, gtaDay } = useSeasonState()
  // Only an explicit false turns the season off; an unset value counts as on.
  return useLookState().festive === false ? outfit : dressForSeason(outfit, stage, gtaDay)
}
