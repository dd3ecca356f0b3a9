/*
 * Mirrors the state of the host's updater into one shared value and passes the user's wishes back
 * as commands. After `init` the host's events replace that value whole, as do the answers to
 * `setAuto` and `check`. In an ordinary browser `init` does nothing and the state stays null.
 */
import { desktopInvoke, desktopListen, isDesktop } from '~/composables/service/desktop'

/** The host's updater. */
export interface UpdatesState {
  supported: boolean
  quiet: boolean
  auto: boolean
  current: string
  status: 'idle' | 'checking' | 'downloading' | 'ready' | 'installing' | 'error'
  version: string | null
  progress: number | null
  checkedAt: number | null
  error: string | null
}

/**
 * Belongs to the module, not to an instance: however many components call `init`, one subscription
 * is made.
 */
let listening = false

export function useAppUpdates() {
  const state = useState<UpdatesState | null>('appUpdates', () => null)

  async function init() {
    if (!isDesktop() || listening) return
    // Set before the first await, so a second call in the meantime doesn't subscribe again.
    listening = true
    // Subscribed before the state is asked for: a change in between is still heard.
    await desktopListen<UpdatesState>('updates://state', (next) => { state.value = next })
    state.value = await desktopInvoke<UpdatesState>('updates_state')
  }

  async function setAuto(enabled: boolean) {
    state.value = await desktopInvoke<UpdatesState>('updates_set_auto', { enabled })
  }

  async function check() {
    state.value = await desktopInvoke<UpdatesState>('updates_check')
  }

  return {
    state, ready: computed(() => state.value?.status === 'ready'), init, setAuto, check,
    install: () => desktopInvoke('updates_install'),
    /** Only while nobody is at work; the host refuses otherwise. */
    installIdle: () => desktopInvoke('updates_install_idle'),
  }
}
