import { onRealtime } from '~/composables/service/realtime'
import { buildPublicApiOptions } from '~/composables/service/requestOptions'
import { requestStatus } from '~/utils/service/request-status'

/** What the service says of itself. */
export interface SystemStatus {
  updating: boolean
  /** A text for users. */
  message: string | null
  /** When the update began. */
  started_at: string | null
  /** The oldest interface of each build target that the service still works with. */
  min_versions?: Record<string, string> | null
}

export function useSystemStatus() {
  return useState<SystemStatus | null>('systemStatus', () => null)
}

/** None without an answer; "unsupported" from a service that doesn't tell. */
export async function fetchSystemStatus(timeout = 8000): Promise<SystemStatus | 'unsupported' | null> {
  try {
    const { data } = await $fetch<{ data: SystemStatus }>('/system-status', buildPublicApiOptions({ timeout }))
    return data
  } catch (failure) {
    const status = requestStatus(failure)
    if (status === 503) return { updating: true, message: null, started_at: null }
    return status === 404 ? 'unsupported' : null
  }
}

export async function refreshSystemStatus(state = useSystemStatus()): Promise<void> {
  const status = await fetchSystemStatus()
  if (status && status !== 'unsupported') state.value = status
}

/** Calls back with every status that the service pushes; gives the function that ends it. */
export function listenSystemStatus(handler: (status: SystemStatus) => void): () => void {
  return onRealtime((echo) => {
    const channel = echo.channel('system')
    channel.listen('.system.status', handler)
    return () => { channel.stopListening('.system.status', handler) }
  })
}
