import { createPinia, setActivePinia } from 'pinia'
import { ref, type Ref } from 'vue'

// What the interface imports by itself, for modules under test. `resetNuxt` forgets all of it, and every store.
const states = new Map<string, Ref<unknown>>()
const locale = ref('ru')
const route = ref({ name: 'index', path: '/', fullPath: '/', params: {}, query: {} } as TestRoute)
let publicConfig: Record<string, unknown> = {}

export interface TestRoute { name: string; path: string; fullPath: string; params: Record<string, string>; query: Record<string, string> }

export function useState<T>(key: string, init?: () => T): Ref<T> {
  if (!states.has(key)) states.set(key, ref(init?.()))
  return states.get(key) as Ref<T>
}

export function useCookie<T>(name: string, options: { default?: () => T } = {}): Ref<T> {
  return useState(`cookie:${name}`, options.default)
}

export function useRuntimeConfig() {
  return { public: publicConfig }
}

/** Texts are their keys. */
export function useI18n() {
  return { locale, t: (key: string) => key, setLocale: async (next: string) => { locale.value = next } }
}

export function useNuxtApp() {
  return { $i18n: useI18n() }
}

export function useRoute() {
  return route.value
}

export function useRouter() {
  return { currentRoute: route, push: navigateTo, replace: navigateTo }
}

export async function navigateTo(path: string) {
  openRoute({ name: path === '/' ? 'index' : '', path, fullPath: path })
}

export function useHead() {}
export function useSeoMeta() {}
export function reloadNuxtApp() {}

export function onNuxtReady(begin: () => void) {
  begin()
}

export function defineNuxtPlugin<T>(plugin: T): T {
  return plugin
}

export function useError() {
  return useState<unknown>('error')
}

export function showError(error: unknown) {
  useError().value = error
}

export function clearError() {
  showError(undefined)
}

export function openRoute(next: Partial<TestRoute>) {
  route.value = { name: 'index', path: '/', fullPath: '/', params: {}, query: {}, ...next }
}

export interface ShownToast { id?: string; title?: string; description?: string; color?: string }

/** Toasts are kept as they were asked for. */
export function useToast() {
  const toasts = useState<ShownToast[]>('toasts', () => [])
  return {
    add: (toast: ShownToast) => { toasts.value.push(toast) },
    remove: (id: string) => { toasts.value = toasts.value.filter((toast) => toast.id !== id) },
  }
}

export function shownToasts(): ShownToast[] {
  return useState<ShownToast[]>('toasts', () => []).value
}

export function resetNuxt(config: Record<string, unknown> = {}) {
  setActivePinia(createPinia())
  states.clear()
  locale.value = 'ru'
  publicConfig = config
  openRoute({})
}
