import { ref, type Ref } from 'vue'

// Nuxt's functions for modules under test: state by key, forgotten by `resetNuxt`.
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
export function useNuxtApp() {
  return { $i18n: { locale, t: (key: string) => key, setLocale: async (next: string) => { locale.value = next } } }
}

export function useRoute() {
  return route.value
}

export function useRouter() {
  return { currentRoute: route }
}

export function useHead() {}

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
  states.clear()
  locale.value = 'ru'
  publicConfig = config
  openRoute({})
}
