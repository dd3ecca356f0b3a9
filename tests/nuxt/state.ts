import { ref, type Ref } from 'vue'

// Nuxt's functions for modules under test: state by key, forgotten by `resetNuxt`.
const states = new Map<string, Ref<unknown>>()
const locale = ref('ru')
let publicConfig: Record<string, unknown> = {}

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
  return { $i18n: { locale, t: (key: string) => key } }
}

export interface ShownToast { id?: string; title?: string; description?: string; color?: string }

/** Toasts are kept as they were asked for. */
export function useToast() {
  return { add: (toast: ShownToast) => { shownToasts().push(toast) } }
}

export function shownToasts(): ShownToast[] {
  return useState<ShownToast[]>('toasts', () => []).value
}

export function resetNuxt(config: Record<string, unknown> = {}) {
  states.clear()
  locale.value = 'ru'
  publicConfig = config
}
