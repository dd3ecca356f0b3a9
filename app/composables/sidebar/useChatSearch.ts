import { watchDebounced } from '@vueuse/core'
import { buildApiOptions } from '~/composables/service/requestOptions'
import type { ChatSummary } from '~/utils/sidebar/chat-list'
import type { HighlightMarks } from '~/utils/sidebar/marked-text'

export interface ChatSearchHit {
  chat: ChatSummary
  /** Where it was found: in which turn, or in which field of the chat. */
  match: { turn_id: number | null; field?: string | null; snippet?: string | null }
}

interface Answer { data?: ChatSearchHit[]; highlight?: HighlightMarks }

const SHORTEST = 2
const TYPING_PAUSE = 250

/** Looks for words in all chats of the user, also in those that no list has loaded. */
export function useChatSearch() {
  const query = ref('')
  const results = shallowRef<ChatSearchHit[]>([])
  const highlight = shallowRef<HighlightMarks>(['\uE000', '\uE001'])
  const loading = ref(false)
  const failed = ref(false)
  const wanted = computed(() => query.value.trim())
  const active = computed(() => wanted.value.length >= SHORTEST)
  let latest = 0

  watch(wanted, () => { if (active.value) loading.value = true })
  watchDebounced(wanted, search, { debounce: TYPING_PAUSE })

  async function search() {
    const request = ++latest
    const answer = active.value ? await ask() : {}
    // The user has typed on: only the newest answer counts.
    if (request !== latest) return
    results.value = answer?.data ?? []
    highlight.value = answer?.highlight ?? highlight.value
    failed.value = !answer
    loading.value = false
  }

  async function ask(): Promise<Answer | undefined> {
    try {
      return await $fetch<Answer>('/chats/search', buildApiOptions({ query: { q: wanted.value } }))
    } catch (failure) {
      console.error('[useChatSearch] search:', failure)
      return undefined
    }
  }

  return { query, results, highlight, loading, failed, active, clear: () => { query.value = '' } }
}
