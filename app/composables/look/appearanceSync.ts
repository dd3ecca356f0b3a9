import { applyLook, applyRemoteLook, type ScreenPoint } from '~/composables/look/lookPainting'
import { lookSnapshot } from '~/composables/look/lookState'
import { useMascotState } from '~/composables/look/mascot'
import { readStored, store } from '~/composables/kit/browserStorage'
import { motionSettings } from '~/composables/kit/springs'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useUserState } from '~/composables/service/useUserState'
import { coalesce } from '~/utils/kit/coalesce'
import { isNonDefaultLook, type SyncedLook } from '~/utils/look/look-state'
import { DEFAULT_OUTFIT, type MascotOutfit, readOutfit } from '~/utils/look/outfit'

/** The look and the mascot as the user's other devices get them. */
export interface Appearance { look: SyncedLook; mascot: MascotOutfit }

export const APPEARANCE_SOURCES = ['web', 'windows', 'mac', 'linux', 'iphone', 'ipad', 'android', 'chrome']

const PAUSE = 1000
const TOAST_ARRIVES = 420
const LATEST_ECHO = 30_000

let waiting: ReturnType<typeof setTimeout> | undefined
/** The device that a copy, about to be applied, came from. */
let liveSource: string | undefined
let isApplying = false
let isSending = false
/** One after the other, so that the last choice is the last that the service gets. */
const push = coalesce(send)

/** What this page has sent, and when: the realtime channel brings it back, perhaps only after a newer choice. */
const sentAt = new Map<string, number>()

/** The service doesn't have this user's last choice: until it has, the choice holds over the copy that it was made on, also at the next start. */
interface Unsent { user?: number; over: unknown }
const UNSENT_KEY = 'vesk:look-unsent'
let unsent = readStored(UNSENT_KEY) as Unsent | null

export function appearanceRecord(): Appearance {
  const { eyeStyle, eyeColor, hat, face, character } = useMascotState()
  return { look: lookSnapshot(), mascot: { eyeStyle, eyeColor, hat, face: [...face], character } }
}

/** Another device changed the look. A change made here that still waits to be sent wins over it. */
export function acceptRemoteAppearance(appearance: Record<string, unknown> | null | undefined, source: string): void {
  if (!appearance || isEcho(appearance) || waiting || isSending || isSameJson(appearance, appearanceRecord())) return
  liveSource = source
  useUserState().value.appearance = appearance
}

function isEcho(appearance: unknown): boolean {
  const record = JSON.stringify(appearance)
  const isRecent = Date.now() - (sentAt.get(record) ?? -Infinity) < LATEST_ECHO
  sentAt.delete(record)
  return isRecent
}

/** Keeps the look of this page and the copy in the user's profile the same, for as long as its caller lives. */
export function syncAppearance(): void {
  const user = useUserState()
  const isSignedIn = computed(() => Boolean(user.value.id) && !user.value.is_guest && !user.value.view_mode)

  watch([isSignedIn, () => user.value.id, () => user.value.appearance], () => {
    const source = liveSource
    liveSource = undefined
    if (!isSignedIn.value) return stopWaiting()
    // While a change waits to be sent, the copy is older than what the user sees.
    if (waiting) return
    const copy = user.value.appearance
    if (!source && unsent?.user === user.value.id && isSameJson(unsent?.over, copy ?? null)) return void push()
    const record = appearanceRecord()
    if (!copy) {
      if (isNonDefaultLook(record.look) || !isSameJson(record.mascot, DEFAULT_OUTFIT)) void push()
    } else if (!isSameJson(copy, record)) {
      void take(copy, source)
    }
  }, { immediate: true })

  watch(() => JSON.stringify(appearanceRecord()), () => {
    if (isApplying || !isSignedIn.value) return
    keepUnsent({ user: user.value.id, over: user.value.appearance ?? null })
    clearTimeout(waiting)
    waiting = setTimeout(() => void push(), PAUSE)
  })

  // Who closes the page right after a change has it on the other devices too.
  const sendWaiting = () => { if (waiting && document.hidden) void send() }
  const sendLast = () => { if (waiting) void send() }
  document.addEventListener('visibilitychange', sendWaiting)
  window.addEventListener('pagehide', sendLast)
  onScopeDispose(() => {
    document.removeEventListener('visibilitychange', sendWaiting)
    window.removeEventListener('pagehide', sendLast)
  })
}

function keepUnsent(next: Unsent | null) {
  unsent = next
  store(UNSENT_KEY, next)
}

function stopWaiting() {
  clearTimeout(waiting)
  waiting = undefined
}

async function send() {
  stopWaiting()
  const user = useUserState()
  const { id } = user.value
  const appearance = appearanceRecord()
  if (isSameJson(appearance, user.value.appearance)) return keepUnsent(null)
  isSending = true
  sentAt.set(JSON.stringify(appearance), Date.now())
  try {
    await $fetch('/profile', { ...buildApiOptions({ method: 'PATCH', body: { appearance } }), keepalive: true })
    if (user.value.id !== id) return
    user.value.appearance = { ...appearance }
    keepUnsent(isSameJson(appearance, appearanceRecord()) ? null : { user: id, over: appearance })
  } catch {
    // Goes along with the next change, or once the profile can be read again.
  } finally {
    isSending = false
  }
}

async function take(copy: Record<string, unknown>, source: string | undefined) {
  isApplying = true
  keepUnsent(null)
  const dress = () => { if (copy.mascot) Object.assign(useMascotState(), readOutfit(copy.mascot)) }
  try {
    if (source && copy.look) {
      const from = await showAppearanceSyncToast(source, !isSameJson(copy.look, lookSnapshot()))
      await applyRemoteLook(copy.look, dress, from)
    } else {
      if (copy.look) applyLook(copy.look)
      dress()
    }
    await nextTick()
  } finally {
    isApplying = false
  }
}

/** Tells where the change came from; the new look spreads from the notice. */
export async function showAppearanceSyncToast(source: string, isThemeChanged: boolean): Promise<ScreenPoint | undefined> {
  const { t } = useNuxtApp().$i18n
  const where = t(`settings.sync.where.${APPEARANCE_SOURCES.includes(source) ? source : 'other'}`)
  useToast().add({
    id: 'appearance-sync',
    icon: 'i-lucide-palette',
    duration: 3500,
    title: t(isThemeChanged ? 'settings.sync.themeChanged' : 'settings.sync.outfitChanged', { where }),
    description: t('settings.sync.syncing'),
  })
  if (motionSettings.reduced || document.hidden) return undefined
  await new Promise((resolve) => setTimeout(resolve, TOAST_ARRIVES))
  const box = document.querySelector('[data-toast="appearance-sync"]')?.getBoundingClientRect()
  return box && { x: box.left + box.width / 2, y: box.top + box.height / 2 }
}

/** Records are equal when their texts are, so the order of their fields counts. */
function isSameJson(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other)
}
