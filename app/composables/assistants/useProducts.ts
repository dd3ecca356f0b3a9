import { buildApiOptions } from '~/composables/service/requestOptions'
import { useUserState } from '~/composables/service/useUserState'
import { assistantPath } from '~/utils/assistants/paths'

export interface ProductList {
  products: { key: string; slug: string }[]
  /** Key of the product whose assistant is the default one. */
  default: string
  logo?: { chat_logo_url: string | null; domain_logo_url: string | null; title: string | null } | null
}

/** What the service offers: the main chat and its like. Loaded once for each user, none while unknown. */
export function useProducts() {
  const user = useUserState()
  const data = useState<ProductList | null>('products', () => null)
  const status = useState<'pending' | 'success' | 'error'>('productsStatus', () => 'pending')
  const loadedFor = useState<number | null>('productsUser', () => null)

  watch(() => user.value.id, async (id) => {
    if (loadedFor.value === id) return
    loadedFor.value = id
    status.value = 'pending'
    const answer = await $fetch<{ data: ProductList }>('/products', buildApiOptions()).catch(() => null)
    if (loadedFor.value !== id) return
    data.value = answer?.data ?? null
    status.value = answer ? 'success' : 'error'
    // The next screen that needs them tries again.
    if (!answer) loadedFor.value = null
  }, { immediate: true })

  const chatPath = computed(() => {
    const chat = data.value?.products.find(({ key }) => key === 'chat')
    return chat ? assistantPath(chat.slug) : null
  })
  return { data, status, chatPath }
}
