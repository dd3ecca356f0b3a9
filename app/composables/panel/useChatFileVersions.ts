import type { InjectionKey } from 'vue'
import { panelState } from '~/composables/panel/panelState'
import { openDocView } from '~/composables/panel/panelViews'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { collectFileVersions, fileBlockDocument, type FileVersion, type FileVersions, newestApps } from '~/utils/panel/file-versions'
import type { FeedMessage } from '~/utils/feed/records'

/** `gone`: the service no longer keeps the app. */
export type AppState = 'checking' | 'live' | 'gone'

// What answers and cards read of their chat; each may be absent.
export const CHAT_FILES_KEY: InjectionKey<Readonly<Ref<FileVersions>>> = Symbol('chat-files')
/** Apps in their newest version. */
export const CHAT_APPS_KEY: InjectionKey<Readonly<Ref<Map<string, FileVersion>>>> = Symbol('chat-apps')
export const CHAT_APP_STATE_KEY: InjectionKey<(path?: string) => AppState> = Symbol('chat-app-state')

/** For the screen of a chat: gives its answers the versions of its files, and keeps an open file up to date. */
export function useChatFileVersions(messages: () => FeedMessage[]): void {
  const files = computed(() => collectFileVersions(messages()))
  const apps = computed(() => newestApps(files.value))
  provide(CHAT_FILES_KEY, files)
  provide(CHAT_APPS_KEY, apps)
  provide(CHAT_APP_STATE_KEY, useAppStates(apps))
  followNewestVersion(files)
}

function useAppStates(apps: Readonly<Ref<Map<string, FileVersion>>>) {
  const route = useRoute()
  const known = shallowRef({ asked: new Set<string>(), live: new Set<string>() })
  const chatId = () => String(route.params.uuid ?? '')
  let latest = 0

  async function check() {
    const asked = new Set([...apps.value.values()].map(({ artifact }) => artifact.path))
    const request = ++latest
    if (!asked.size) return
    const live = await livePaths(chatId()) ?? asked
    if (request === latest) known.value = { asked, live }
  }

  // As text, so that only a new app or version asks again, and not every piece of a reply.
  watch(() => JSON.stringify([chatId(), ...[...apps.value.values()].map(({ artifact }) => [artifact.path, artifact.version])]), check, { immediate: true })

  return (path?: string): AppState => {
    if (!path) return 'live'
    if (!known.value.asked.has(path)) return 'checking'
    return known.value.live.has(path) ? 'live' : 'gone'
  }
}

/** Nothing when it can't be told. */
async function livePaths(chatId: string): Promise<Set<string> | undefined> {
  if (!chatId) return undefined
  try {
    const { paths } = await $fetch<{ paths: string[] }>(`/chats/${chatId}/apps`, buildApiOptions())
    return new Set(paths)
  } catch {
    return undefined
  }
}

function followNewestVersion(files: Readonly<Ref<FileVersions>>) {
  watchEffect(() => {
    const { view } = panelState
    if (view?.kind !== 'doc' || view.pinned) return
    const shown = view.doc.remote?.artifact
    const newest = files.value.get(view.doc.key)?.at(-1)
    if (!shown || !newest || newest.artifact.version <= shown.version) return
    const document = fileBlockDocument(newest)
    if (document) openDocView(document, newest.artifact.app_title ? {} : { from: shown.version })
  })
}
