import { buildApiOptions } from '~/composables/service/requestOptions'

/** The state of a connected folder from before a turn changed it. */
export interface FolderCheckpoint {
  turn_id: number
  /** Names that it doesn't cover. */
  skipped: string[]
  [field: string]: unknown
}

/** Back to before a turn, or back from there. */
export type RestoreRequest = { turn_id: number } | { undo: { id: string; workspace_id: string }[] }

export interface RestoreResult {
  results: { workspace_id: string; undo_id: string; changed_total: number; changed: string[] }[]
  /** One for each folder that failed. */
  errors: unknown[]
}

export function useFolderCheckpoints() {
  const state = useState<Record<string, { checkpoints: FolderCheckpoint[] }>>('folder-checkpoints', () => ({}))

  async function load(chat: string): Promise<void> {
    try {
      const answer = await $fetch<{ checkpoints: FolderCheckpoint[] }>(`/chats/${chat}/folder-checkpoints`, buildApiOptions())
      state.value = { ...state.value, [chat]: answer }
    } catch (failure) {
      console.error('[folder-checkpoints] load:', failure)
    }
  }

  function forTurn(chat: string, turnId: number | undefined): FolderCheckpoint[] {
    if (turnId === undefined) return []
    return state.value[chat]?.checkpoints?.filter(({ turn_id }) => turn_id === turnId) ?? []
  }

  /** 409 when the device is offline or could not do it. */
  function restore(chat: string, body: RestoreRequest): Promise<RestoreResult> {
    return $fetch<RestoreResult>(`/chats/${chat}/folder-checkpoints/restore`, buildApiOptions({ method: 'POST', body }))
  }

  return { state, load, forTurn, restore }
}
