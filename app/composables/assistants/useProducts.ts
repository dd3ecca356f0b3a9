import { buildApiOptions } from '~/composables/shell/useRequestOptions'
import { useUserState } from '~/composables/shell/useUserState'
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
  const { data, status } = useAsyncData('products', async () => {
    const answer = await $fetch<{ data: ProductList }>('/products', buildApiOptions())
    return answer.data
  }, { watch: [() => user.value.id], default: () => null, dedupe: 'defer' })

  const chatPath = computed(() => {
    const chat = data.value?.products.find(({ key }) => key === 'chat')
    return chat ? assistantPath(chat.slug) : null
  })
  return { data, status, chatPath }
}
