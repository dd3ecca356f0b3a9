import { ref, type Ref } from 'vue'

// Nuxt's functions for modules under test: state by key, forgotten by `resetNuxt`.
const states = new Map<string, Ref<unknown>>()
let publicConfig: Record<string, unknown> = {}

export function useState<T>(key: string, init?: () => T): Ref<T> {
  if (!states.has(key)) states.set(key, ref(init?.()))
  return states.get(key) as Ref<T>
}

export function useRuntimeConfig() {
  return { public: publicConfig }
}

export function resetNuxt(config: Record<string, unknown> = {}) {
  states.clear()
  publicConfig = config
}
