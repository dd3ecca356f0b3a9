/*
 * Writes the chosen folder and browser to the service and, once that worked, to the chat record.
 * Two independent savers from savingChanges each remember the key of their last choice, so the
 * watchers and persistSelections can both report the same choice and it is saved once. A failed
 * save is logged and shown as a toast, and its promise still resolves, so a caller that waits goes
 * on in either case.
 */
import type { SessionScene } from '~/composables/chat/session/scene'
import { isCodeBridgeEnabled } from '~/composables/service/buildFacts'
import { useDevicesStore } from '~/stores/devices'
import { type BrowserPolicy, folderAccessMode, type FolderPolicy } from '~/utils/devices/access'

/** Keeps a chat's folder and browser on the service, each change once. */
export function useSelections({ chat, chats, sessionState, toast, t }: SessionScene) {
  const devices = useDevicesStore()
  // The starting key is built from what the chat already has, with the same defaults as the
  // composer's options, so opening a chat saves nothing.
  const saveDevice = savingChanges(keyOf(chat.device_id, chat.workspace_id, folderAccessMode(chat.device_policy).value))
  const saveBrowser = savingChanges(keyOf(chat.browser_device_id, chat.browser_policy ?? 'act'))

  function persistDeviceSelection(deviceId: string | null, workspaceId: string | null, policy: FolderPolicy): Promise<void> {
    return saveDevice(keyOf(deviceId, workspaceId, policy), async () => {
      await devices.setChatDevice(chat.id, deviceId, workspaceId, policy)
      // Runs only after the service accepted the change, so the record keeps the former folder
      // when the save fails.
      Object.assign(chat, { device_id: deviceId, workspace_id: workspaceId, device_policy: policy })
      chats.applyDeviceSelection(chat.id, deviceId, workspaceId)
    }, (failure) => {
      console.error('[ChatScreen] save device selection:', failure)
      toast.add({ title: t('composer.toasts.deviceNotSaved'), description: t('composer.toasts.deviceHint'), color: 'error', icon: 'i-lucide-unplug' })
    })
  }

  function persistBrowserSelection(deviceId: string | null, policy: BrowserPolicy): Promise<void> {
    return saveBrowser(keyOf(deviceId, policy), async () => {
      await devices.setChatBrowser(chat.id, deviceId, policy)
      Object.assign(chat, { browser_device_id: deviceId, browser_policy: policy })
    }, (failure) => {
      console.error('[ChatScreen] save browser selection:', failure)
      toast.add({ title: t('composer.toasts.browserNotConnected'), description: t('composer.toasts.browserHint'), color: 'error', icon: 'i-lucide-unplug' })
    })
  }

  /** Saves what a message is sent with. A reply may use only what is chosen now, so the message waits for it. */
  async function persistSelections(chosen: SessionScene['sessionState']['input']['options']): Promise<void> {
    const saved = Promise.all([
      persistDeviceSelection(chosen.device_id, chosen.workspace_id, chosen.policy),
      persistBrowserSelection(chosen.browser_device_id, chosen.browser_policy ?? 'act'),
    ])
    // The chat's own ids are tested too: taking a folder away must also be finished before the
    // message goes. The saves change the record only after their requests, so the former ids are
    // still here. With neither old nor new devices there is no wait.
    if (chosen.device_id || chat.device_id || chosen.browser_device_id || chat.browser_device_id) await saved
  }

  const options = () => sessionState.input.options
  watch(() => [options().device_id, options().workspace_id, options().policy] as const, (choice) => void persistDeviceSelection(...choice))
  watch(() => [options().browser_device_id, options().browser_policy] as const, (choice) => void persistBrowserSelection(...choice))

  return { persistDeviceSelection, persistBrowserSelection, persistSelections }
}

/** Saves each new choice once, one after another; one that failed counts as never made. */
function savingChanges(known: string) {
  let saved: string | undefined = known
  let saving = Promise.resolve()
  return (key: string, save: () => Promise<void>, failed: (failure: unknown) => void): Promise<void> => {
    // An unchanged choice gets the promise of the running save, not a new one, so its caller still
    // waits for the request under way.
    if (!isCodeBridgeEnabled() || key === saved) return saving
    // Noted before the request starts; otherwise a second call during the save would send it
    // again.
    saved = key
    saving = saving.then(save).catch((failure: unknown) => {
      // Only the latest choice is cleared. If A fails after B was chosen, the key is already B and
      // must stay, or B would be saved twice.
      if (saved === key) saved = undefined
      failed(failure)
    })
    return saving
  }
}

function keyOf(...pieces: (string | null | undefined)[]): string {
  // Null and undefined both become an empty piece, so a chat without a folder always has the same
  // key: (null, undefined, 'auto') gives "||auto".
  return pieces.map((piece) => piece ?? '').join('|')
}
