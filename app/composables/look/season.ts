import { DEEP_STAGES, GAME_RELEASE_DAY, isSameDay, SNOW_LEVELS, seasonStage } from '~/utils/look/season'

/** Set by the next layout: the main domain has a holiday of its own. */
export const seasonFlags = reactive({ main: false })

/** The platform's own timer, taken before anything can wrap it. */
export const nativeSetInterval: typeof setInterval = globalThis.setInterval

const SHIFT_KEY = 'vesk:season-shift'
const shift = readSeasonShift()
const now = ref(shiftedNow())

const season = reactive({
  now,
  stage: computed(() => seasonStage(now.value)),
  snow: computed(() => SNOW_LEVELS[seasonStage(now.value)]),
  deep: computed(() => DEEP_STAGES.includes(seasonStage(now.value))),
  gtaDay: computed(() => seasonFlags.main && isSameDay(now.value, GAME_RELEASE_DAY)),
  shifted: shift !== 0,
})

/** The calendar that the next design dresses by. */
export const useSeasonState = (): Readonly<typeof season> => season

if (globalThis.window) {
  nativeSetInterval(() => { now.value = shiftedNow() }, 20_000)
  waitForMidnight()
}

/** The new day begins at once, not with the next tick. */
function waitForMidnight() {
  const today = shiftedNow()
  const midnight = new Date(today.getFullYear(), today.getMonth(), today.getDate() + 1)
  setTimeout(() => {
    now.value = shiftedNow()
    waitForMidnight()
  }, midnight.getTime() - today.getTime() + 50)
}

function shiftedNow(): Date {
  return new Date(Date.now() + shift)
}

/** `?season=2025-12-31T12:00` opens the app on that day and keeps it there; `?season=reset` comes back to today. */
function readSeasonShift(): number {
  try {
    const asked = new URLSearchParams(location.search).get('season')
    if (asked === 'reset') {
      localStorage.removeItem(SHIFT_KEY)
      return 0
    }
    const moment = Date.parse(asked ?? '')
    if (!Number.isNaN(moment)) localStorage.setItem(SHIFT_KEY, String(moment - Date.now()))
    return Number(localStorage.getItem(SHIFT_KEY)) || 0
  } catch {
    return 0
  }
}
