import { useProducts } from '~/composables/assistants/useProducts'

/** Where the main chat lives; the fallback until the service has said. */
export function useCurrentChatPath(fallback: MaybeRefOrGetter<string>) {
  const { chatPath } = useProducts()
  return computed(() => chatPath.value ?? toValue(fallback))
}
