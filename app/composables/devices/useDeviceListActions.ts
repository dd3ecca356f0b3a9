/*
 * Puts a device's folders into short texts for its row, and renames or disconnects it through the
 * devices store. The texts depend on the device passed in and the current language. Both actions
 * catch the store's failure, hand it to the refusal toast and return false, so a caller needs no
 * catch of its own.
 */
import { useRefusalToast } from '~/composables/service/useRefusalToast'
import { useDevicesStore } from '~/stores/devices'
import type { Device } from '~/utils/devices/device'

/** What a row of the device list says and does, in either design. Actions tell whether they worked. */
export function useDeviceListActions() {
  const store = useDevicesStore()
  const { t } = useI18n()
  const toast = useToast()
  const refuse = useRefusalToast()

  /** The first two folders by name, and how many more there are. */
  function workspaceLine({ workspaces }: Pick<Device, 'workspaces'>): string {
    // A folder without a name goes by its root; one with neither drops out, and isn't counted
    // below either.
    const names = workspaces.map(({ name, root }) => name || root).filter(Boolean)
    if (!names.length) return t('settings.devices.noFolders')
    const first = names.slice(0, 2).join(', ')
    // Folders a, b and c give the names "a, b" and n = 1.
    return names.length > 2 ? t('settings.devices.andMore', { names: first, n: names.length - 2 }) : first
  }

  function branchLine({ workspaces }: Pick<Device, 'workspaces'>): string | undefined {
    // Among several folders a lone branch wouldn't say whose it is.
    const vcs = workspaces.length === 1 ? workspaces[0]!.vcs : undefined
    if (!vcs?.branch) return undefined
    return vcs.dirty ? t('settings.devices.dirty', { branch: vcs.branch }) : vcs.branch
  }

  function revokeDescription(device?: Pick<Device, 'kind'> | null): string {
    return t(device?.kind === 'browser' ? 'settings.devices.revokeBrowser' : 'settings.devices.revokeComputer')
  }

  async function rename({ id, name }: Pick<Device, 'id' | 'name'>, wanted: string): Promise<boolean> {
    const next = wanted.trim()
    // Nothing to change is no failure, so it returns true without a request.
    if (!next || next === name) return true
    try {
      await store.rename(id, next)
      return true
    } catch (failure) {
      refuse(t('settings.devices.toasts.renameFailed'), '[devices] rename:', failure)
      return false
    }
  }

  async function revoke({ id }: Pick<Device, 'id'>): Promise<boolean> {
    try {
      await store.revoke(id)
      toast.add({ title: t('settings.devices.toasts.revoked'), color: 'success', icon: 'i-lucide-check' })
      return true
    } catch (failure) {
      refuse(t('settings.devices.toasts.revokeFailed'), '[devices] revoke:', failure)
      return false
    }
  }

  return { workspaceLine, branchLine, revokeDescription, rename, revoke }
}
