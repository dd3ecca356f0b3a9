import type { SessionScene } from '~/composables/chat/session/scene'
import { isCodeBridgeEnabled } from '~/composables/shell/useBuildFacts'
import { useDevicesStore } from '~/stores/devices'
import { type BrowserPolicy, folderAccessMode, type FolderPolicy } from '~/utils/devices/access'

/** Keeps a chat's folder and browser on the service, each change once. */
export function useSelections({ chat, chats, sessionState, toast }: SessionScene) {
  const devices = useDevicesStore()
  let savedDevice = keyOf(chat.device_id, chat.workspace_id, folderAccessMode(chat.device_policy).value)
  let savedBrowser = keyOf(chat.browser_device_id, chat.browser_policy ?? 'act')

  async function persistDeviceSelection(deviceId: string | null, workspaceId: string | null, policy: FolderPolicy): Promise<void> {
    const key = keyOf(deviceId, workspaceId, policy)
    if (!isCodeBridgeEnabled() || key === savedDevice) return
    savedDevice = key
    try {
      await devices.setChatDevice(chat.id, deviceId, workspaceId, policy)
      Object.assign(chat, { device_id: deviceId, workspace_id: workspaceId, device_policy: policy })
      chats.applyDeviceSelection(chat.id, deviceId, workspaceId)
    } catch (failure) {
      console.error('[ChatScreen] save device selection:', failure)
      toast.add({ title: 'Не удалось сохранить выбор устройства', description: 'Проверьте, что устройство подключено к аккаунту.', color: 'error', icon: 'i-lucide-unplug' })
    }
  }

  async function persistBrowserSelection(deviceId: string | null, policy: BrowserPolicy): Promise<void> {
    const key = keyOf(deviceId, policy)
    if (!isCodeBridgeEnabled() || key === savedBrowser) return
    savedBrowser = key
    try {
      await devices.setChatBrowser(chat.id, deviceId, policy)
      Object.assign(chat, { browser_device_id: deviceId, browser_policy: policy })
    } catch (failure) {
      console.error('[ChatScreen] save browser selection:', failure)
      toast.add({ title: 'Не удалось подключить браузер', description: 'Проверьте, что расширение Vesk Chrome привязано к аккаунту.', color: 'error', icon: 'i-lucide-unplug' })
    }
  }

  const options = () => sessionState.input.options
  watch(() => [options().device_id, options().workspace_id, options().policy] as const, (choice) => void persistDeviceSelection(...choice))
  watch(() => [options().browser_device_id, options().browser_policy] as const, (choice) => void persistBrowserSelection(...choice))

  return { persistDeviceSelection, persistBrowserSelection }
}

function keyOf(...pieces: (string | null | undefined)[]): string {
  return pieces.map((piece) => piece ?? '').join('|')
}
