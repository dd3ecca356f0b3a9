import { motionSettings } from '~/composables/kit/springs'

/** Settings of this device alone. */
export const interfacePrefs = reactive({ calmMotion: readFlag('vesk:calm'), touchEnterSends: readFlag('vesk:touch-enter-sends') })

watch(() => interfacePrefs.calmMotion, (isOn) => writeFlag('vesk:calm', isOn), { flush: 'sync' })
watch(() => interfacePrefs.touchEnterSends, (isOn) => writeFlag('vesk:touch-enter-sends', isOn), { flush: 'sync' })

export function isTouchDevice(): boolean {
  return matchMedia('(hover: none) and (pointer: coarse)').matches
}

/** Whether Enter sends a message or starts a new line. */
export function enterSends(): boolean {
  return !isTouchDevice() || interfacePrefs.touchEnterSends
}

/** The page moves less when the user or the system asks for it. Styles follow the mark `calm` on the root, scripts `motionSettings`. */
export function followCalmMotion(): void {
  const system = matchMedia('(prefers-reduced-motion: reduce)')
  function decide() {
    motionSettings.reduced = interfacePrefs.calmMotion || system.matches
    document.documentElement.classList.toggle('calm', motionSettings.reduced)
  }
  watch(() => interfacePrefs.calmMotion, decide, { immediate: true, flush: 'sync' })
  system.addEventListener('change', decide)
}

function readFlag(key: string): boolean {
  try {
    return localStorage.getItem(key) === '1'
  } catch {
    return false
  }
}

function writeFlag(key: string, isOn: boolean) {
  try {
    localStorage.setItem(key, isOn ? '1' : '0')
  } catch {
    // Lasts as long as the page.
  }
}
