import { type LocalDevice, useLocalDeviceSnapshot, useLocalDeviceUnlinked } from '~/composables/devices/localDevice'
import { desktopInvoke, desktopListen, isDesktop } from '~/composables/service/desktop'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useUserToken } from '~/composables/service/tokens'
import { useDevicesStore } from '~/stores/devices'
import type { DeviceRecord } from '~/utils/devices/device'
import type { DeviceFolder } from '~~/code-protocol/device-state'

// Once in a page's life: the host would link in circles where the service keeps refusing.
let isSubscribed = false
let hasRelinked = false
/** The host refuses a second link beside the first. */
let linking: Promise<boolean> | undefined

/** This computer's link to the account. In an ordinary browser there is none, and nothing here does anything. */
export function useLocalDevice() {
  const snapshot = useLocalDeviceSnapshot()
  const wasUnlinked = useLocalDeviceUnlinked()
  const linkError = useState<string | null>('localDeviceLinkError', () => null)
  const userToken = useUserToken()
  const devices = useDevicesStore()

  async function init(): Promise<void> {
    if (!isDesktop()) return
    if (!isSubscribed) {
      isSubscribed = true
      await desktopListen<LocalDevice>('bridge://snapshot', takeSnapshot)
    }
    snapshot.value = await desktopInvoke<LocalDevice>('bridge_snapshot')
  }

  function takeSnapshot(next: LocalDevice) {
    snapshot.value = next
    if (!next.needsRelink || next.status === 'linking' || hasRelinked || wasUnlinked.value) return
    hasRelinked = true
    void link()
  }

  /** Links this computer to the signed-in account; false when that failed, with the reason in `linkError`. */
  function link(): Promise<boolean> {
    return linking ??= linkAnew().finally(() => { linking = undefined })
  }

  async function linkAnew(): Promise<boolean> {
    if (!userToken.value) return false
    linkError.value = null
    wasUnlinked.value = false
    try {
      snapshot.value = await desktopInvoke<LocalDevice>('bridge_link', { userToken: userToken.value })
      await devices.refresh()
      return true
    } catch (failure) {
      linkError.value = failure instanceof Error ? failure.message : String(failure)
      return false
    }
  }

  /** At the start: a computer that isn't linked, or no longer, links itself. */
  async function autoLink(): Promise<void> {
    await init()
    const device = snapshot.value
    if (!device || device.status === 'linking' || device.status === 'external') return
    const isLinked = device.deviceId && !device.needsRelink
    if (isLinked && !await isRevoked(device.deviceId!)) return
    // Meanwhile the host may have found its token refused and be linked again, or the user may have disconnected it.
    if (snapshot.value?.deviceId === device.deviceId && !wasUnlinked.value) await link()
  }

  async function pickFolder(): Promise<DeviceFolder | null> {
    const folder = await desktopInvoke<DeviceFolder | null>('bridge_pick_folder')
    if (folder) void devices.refresh()
    return folder
  }

  async function removeFolder(id: string): Promise<void> {
    await desktopInvoke('bridge_remove_folder', { id })
    void devices.refresh()
  }

  /** Before signing out: the account and this computer let go of each other. */
  async function forget(): Promise<void> {
    if (!isDesktop() || snapshot.value?.status === 'external') return
    wasUnlinked.value = true
    const id = snapshot.value?.deviceId
    if (id) await $fetch(`/devices/${id}`, buildApiOptions({ method: 'DELETE' })).catch(() => {})
    await desktopInvoke('bridge_unlink').catch(() => {})
  }

  return {
    snapshot, linkError,
    available: computed(() => isDesktop() && snapshot.value !== null),
    linked: computed(() => Boolean(snapshot.value?.deviceId) && !snapshot.value?.needsRelink),
    online: computed(() => snapshot.value?.status === 'online' || snapshot.value?.status === 'external'),
    init, link, autoLink, pickFolder, removeFolder, forget,
    setPaused: (paused: boolean) => desktopInvoke('bridge_set_paused', { paused }),
    openFolder: (root: string) => desktopInvoke('bridge_open_folder', { root }),
  }
}

/** No answer says nothing: the link stays as it is. */
async function isRevoked(deviceId: string): Promise<boolean> {
  try {
    const { data } = await $fetch<{ data?: DeviceRecord[] }>('/devices', buildApiOptions())
    return !data?.some(({ id, revoked }) => String(id) === deviceId && revoked !== true)
  } catch {
    return false
  }
}
