import type { SessionScene } from '~/composables/chat/session/scene'
import type { useSelections } from '~/composables/chat/session/useSelections'
import type { useSending } from '~/composables/chat/session/useSending'
import { useDevicesStore } from '~/stores/devices'
import type { PermissionDecision } from '~/utils/chat/records'
import { folderGrants } from '~/utils/chat/session'

/** The question that a chat's reply waits for, and the user's answer to it. */
export function usePermissions({ chat, stream, sessionState }: SessionScene, { persistDeviceSelection }: ReturnType<typeof useSelections>, { streaming }: ReturnType<typeof useSending>) {
  const devices = useDevicesStore()
  /** While a reply is being written nothing is asked: an answer or a newer message is on its way. */
  const permissionPrompt = computed(() => (streaming.value ? null : stream.pendingPermissions.value[chat.id] ?? null))

  async function handlePermission(decision: PermissionDecision | (string & {})): Promise<void> {
    const requests = permissionPrompt.value?.requests
    if (!requests) return
    // Elevated rights are given for one call at a time.
    const answer = decision === 'project' && requests.some(({ level }) => level) ? 'action' : decision
    if (answer === 'project') await grant()
    await stream.resume(chat.id, requests.map(({ id }) => ({ tool_call_id: id, decision: answer })))
  }

  async function grant(): Promise<void> {
    const { own, folders } = folderGrants(permissionPrompt.value!.requests)
    const { options } = sessionState.input
    if (own) {
      options.policy = own
      await persistDeviceSelection(options.device_id, options.workspace_id, own)
    }
    try {
      await Promise.all([...folders].map(([folder, mode]) => devices.grantChatWorkspace(chat.id, folder, mode)))
    } catch (failure) {
      console.error('[permission] failed to persist workspace grant:', failure)
    }
  }

  return { permissionPrompt, handlePermission }
}
