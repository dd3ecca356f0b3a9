import { watchDebounced } from '@vueuse/core'
import { buildApiOptions } from '~/composables/service/requestOptions'
import type { StoredFile } from '~/utils/files/remote-file'

const PAGE = 30
const TYPING_PAUSE = 250

/** The files that the user has sent before, newest first. `mimes`: only files of these types; an empty list lets all through. */
export function useFileLibrary(mimes: () => string[]) {
  const query = ref('')
  const term = computed(() => query.value.trim())
  const files = shallowRef<StoredFile[]>([])
  const loading = ref(false)
  const failed = ref(false)
  const hasMore = ref(true)
  /** Something has come; until then an empty list says nothing. */
  const loaded = ref(false)
  let latest = 0

  watchDebounced(term, refresh, { debounce: TYPING_PAUSE })
  watch(() => mimes().join(), () => { if (loaded.value) void refresh() })

  async function refresh(): Promise<void> {
    hasMore.value = true
    await load([])
  }

  async function loadMore(): Promise<void> {
    if (!loading.value && hasMore.value && !failed.value) await load(files.value)
  }

  async function load(before: StoredFile[]): Promise<void> {
    const request = ++latest
    loading.value = true
    try {
      const { data } = await $fetch<{ data: StoredFile[] }>('/files', buildApiOptions({ query: { 'search': term.value || undefined, 'mime[]': mimes(), 'before_id': before.at(-1)?.id } }))
      // The user has typed on: only the newest answer counts.
      if (request !== latest) return
      files.value = [...before, ...data]
      hasMore.value = data.length >= PAGE
      loaded.value = true
      failed.value = false
    } catch (failure) {
      if (request !== latest) return
      console.error('[useFileLibrary] load:', failure)
      failed.value = true
    }
    loading.value = false
  }

  return { query, term, files, loading, failed, hasMore, loaded, refresh, loadMore }
}
