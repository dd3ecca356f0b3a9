/*
 * Joins two sources into one device list: the registry decides which devices exist, and the chat
 * service adds who is online and with which folders. refresh() loads both, and the computed lists
 * and byId() read from its result. Linking, renaming and revoking go to the registry's service
 * first and then bring the list up to date, by a new load or by an edit in place of one. The calls
 * that bind a device to a chat change no state here, but setChatDevice takes the folder's name
 * from the loaded list, so that should be loaded before.
 */
import { defineStore } from 'pinia'
import { useLocalDeviceSnapshot, useLocalDeviceUnlinked } from '~/composables/devices/localDevice'
import { desktopInvoke, isDesktop } from '~/composables/service/desktop'
import { buildApiOptions, useApiToken } from '~/composables/service/requestOptions'
import type { BrowserPolicy, FolderPolicy } from '~/utils/devices/access'
import { type Device, type DeviceRecord, type LiveDevice, localFirst, mergeDevices, normalizeDevice, workspaceNameOf } from '~/utils/devices/device'
import { coalesce } from '~/utils/kit/coalesce'
import type { WorkspaceInfo } from '~~/code-protocol/messages'

/** A device that waits for its link code to be confirmed. */
export interface PendingDevice {
  name: string | null
  platform: string | null
  kind: 'computer' | 'browser'
  /** Without a chat product a browser can't be linked. */
  chat_available: boolean
  workspace?: { name: string; root: string; vcs?: { branch?: string } | null }
}

/**
 * A refusal carries a reason or an error; for a request that failed, error is filled in by
 * errorCode.
 */
export type WorkspaceAddResult =
  | { ok: true; workspace: WorkspaceInfo }
  | { ok: false; reason?: 'no_tty' | 'declined' | 'timeout' | 'invalid'; error?: string }

/**
 * Milliseconds before each refresh: the first comes at once, the fourth after 2400 in total.
 */
const FOLDER_WAITS = [0, 400, 800, 1200]

/** A message waits until the service knows what its reply may use. */
const CHOICE_TIMEOUT = 10_000

/** The devices of the account, and all that binds them to chats. */
export const useDevicesStore = defineStore('devices', () => {
  const local = useLocalDeviceSnapshot()
  const localId = computed(() => local.value?.deviceId ?? null)
  const wasUnlinked = useLocalDeviceUnlinked()
  // Shallow: only a new array is noticed, so changes replace the list and never edit a device
  // inside it.
  const listed = shallowRef<Device[]>([])
  /** This computer comes first, also when the host tells only later which one it is. */
  const devices = computed(() => localFirst(listed.value, localId.value))
  // Turns true with the first registry answer and stays so when later loads fail.
  const loaded = ref(false)
  const loading = ref(false)
  /** The chat service doesn't say who is online. */
  const bridgeUnavailable = ref(false)
  // A device without a kind counts as a computer.
  const computers = computed(() => devices.value.filter(({ kind }) => kind !== 'browser'))
  const browsers = computed(() => devices.value.filter(({ kind }) => kind === 'browser'))

  function byId(id: string | null | undefined): Device | null {
    return (id && devices.value.find((device) => device.id === id)) || null
  }

  // A call made during a load doesn't join it but gets the one after it, shared with other such
  // calls. So whoever changes something and then awaits refresh() sees an answer that was asked
  // for after the change.
  const refresh = coalesce(async () => {
    loading.value = true
    // Each request catches its own failure and yields undefined, so one service being down doesn't
    // discard the other's answer, and refresh() doesn't reject for it.
    const [registry, live] = await Promise.all([
      $fetch<{ data?: DeviceRecord[] }>('/devices', buildApiOptions()).catch((failure) => console.error('[devices] registry:', failure)),
      $fetch<{ devices?: LiveDevice[] }>('/code-bridge/devices', chatServiceOptions()).catch((failure) => console.error('[devices] bridge:', failure)),
    ])
    loading.value = false
    bridgeUnavailable.value = !live
    if (registry) {
      // Without live data the devices are still listed, only without what the chat service knows.
      // Without the registry this is skipped and the old list stays.
      listed.value = mergeDevices(registry.data ?? [], live?.devices ?? [])
      loaded.value = true
    }
  })

  // ── Linking ──
  function pending(code: string): Promise<PendingDevice> {
    return $fetch<PendingDevice>(`/devices/pending/${encodeURIComponent(code.trim())}`, buildApiOptions())
  }

  async function confirm(code: string, name = ''): Promise<Device> {
    // A blank name is left out of the body: spreading the empty string adds no field.
    const body = { user_code: code.trim(), ...(name.trim() && { name: name.trim() }) }
    const { data } = await $fetch<{ data: DeviceRecord }>('/devices/confirm', buildApiOptions({ method: 'POST', body }))
    await refresh()
    // Built from the answer and not looked up in the list, so it is there even if the refresh
    // failed.
    return normalizeDevice(data)
  }

  async function deny(code: string): Promise<void> {
    await $fetch('/devices/deny', buildApiOptions({ method: 'POST', body: { user_code: code.trim() } }))
  }

  async function rename(id: string, name: string): Promise<void> {
    const answer = await $fetch<{ data?: DeviceRecord } | undefined>(`/devices/${id}`, buildApiOptions({ method: 'PATCH', body: { name } }))
    // If the answer brings no name, the requested one is shown.
    const renamed = answer?.data?.name ?? name
    listed.value = listed.value.map((device) => device.id === id ? { ...device, name: renamed } : device)
  }

  async function revoke(id: string): Promise<void> {
    const isThisComputer = isDesktop() && id === localId.value
    // The host reports the broken link before the answer is here, and would be linked again.
    if (isThisComputer) wasUnlinked.value = true
    try {
      await $fetch(`/devices/${id}`, buildApiOptions({ method: 'DELETE' }))
    } catch (failure) {
      // The device is still linked after a refusal, so the mark must go again before the failure
      // is passed on.
      if (isThisComputer) wasUnlinked.value = false
      throw failure
    }
    listed.value = listed.value.filter((device) => device.id !== id)
    // The host is told only after the service has let the device go. If that fails it is logged,
    // and revoke() still succeeds.
    if (isThisComputer) await desktopInvoke('bridge_unlink').catch((failure) => console.error('[devices] unlink:', failure))
  }

  // ── What a chat may use ──
  async function setChatDevice(chatId: string, deviceId: string | null, workspaceId: string | null, policy: FolderPolicy) {
    // Without a device there can be no folder, so workspace_id becomes null whatever was passed.
    const body = { device_id: deviceId, workspace_id: deviceId && workspaceId, workspace_name: workspaceNameOf(byId(deviceId), workspaceId), policy }
    return dataOf(await $fetch<Answer>(`/chats/${chatId}/device`, buildApiOptions({ method: 'PATCH', body, timeout: CHOICE_TIMEOUT })))
  }

  async function setChatBrowser(chatId: string, deviceId: string | null, policy: BrowserPolicy) {
    return dataOf(await $fetch<Answer>(`/chats/${chatId}/browser`, buildApiOptions({ method: 'PATCH', body: { device_id: deviceId, policy }, timeout: CHOICE_TIMEOUT })))
  }

  async function grantChatWorkspace(chatId: string, workspaceId: string, policy: FolderPolicy) {
    return dataOf(await $fetch<Answer>(`/chats/${chatId}/workspace-grants`, buildApiOptions({ method: 'POST', body: { workspace_id: workspaceId, policy } })))
  }

  /** Asks the device for one more folder, which its user chooses there. */
  async function requestAddWorkspace(deviceId: string): Promise<WorkspaceAddResult> {
    try {
      const result = await $fetch<WorkspaceAddResult>(`/code-bridge/devices/${encodeURIComponent(deviceId)}/workspaces/add-request`, { ...chatServiceOptions(), method: 'POST' })
      // The device has agreed, but the list may not show the folder yet; waiting here lets the
      // caller find it there in most cases.
      if (result.ok) await waitForFolder(deviceId, result.workspace?.id)
      return result
    } catch (failure) {
      // A failed request becomes a result as well, so callers check ok and need no catch.
      return { ok: false, error: errorCode(failure) }
    }
  }

  async function waitForFolder(deviceId: string, workspaceId: string | undefined) {
    for (const wait of FOLDER_WAITS) {
      if (wait) await new Promise((resolve) => setTimeout(resolve, wait))
      await refresh()
      // Without a folder id there is nothing to look for, so one refresh is enough. When the waits
      // run out the function just returns, and the caller isn't told.
      if (!workspaceId || byId(deviceId)?.workspaces.some(({ id }) => id === workspaceId)) return
    }
  }

  return {
    devices, loaded, loading, bridgeUnavailable, computers, browsers, byId, refresh,
    pending, confirm, deny, rename, revoke, setChatDevice, setChatBrowser, grantChatWorkspace, requestAddWorkspace,
  }
})

interface Answer { data?: Record<string, unknown> | null }

/**
 * The default covers an answer without a body; missing data becomes null.
 */
function dataOf({ data }: Answer = {}) {
  return data ?? null
}

function chatServiceOptions() {
  // The chat service has its own base address, hence no buildApiOptions. retry: 0 turns off the
  // repeat that $fetch makes by default for a failed GET.
  return { baseURL: useRuntimeConfig().public.chatUrl, retry: 0 as const, headers: { Authorization: `Bearer ${useApiToken().value ?? ''}` } }
}

function errorCode(failure: unknown): string {
  // The error may be a string or an object: 'busy' and { code: 'busy' } both give 'busy'. A
  // failure without data, such as a lost connection, gets the fallback.
  const error = (failure as { data?: { error?: string | { code?: string } } }).data?.error
  return (typeof error === 'string' ? error : error?.code) || 'code_bridge_unavailable'
}
