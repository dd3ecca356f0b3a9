/*
 * One branding record feeds every value returned here. A loaded product list decides alone, even
 * when it carries no logo; the domain's settings count only while that list is null, and only with
 * both `sidebar_logo` and `image_url` set.
 */
import { useCurrentAssistant } from '~/composables/assistants/useCurrentAssistant'
import { useProducts } from '~/composables/assistants/useProducts'
import { useDomainConfig } from '~/composables/service/useDomainConfig'

/** Logos and name that the service or its domain puts in place of the app's own. */
export function useBranding() {
  const { data: products, chatPath } = useProducts()
  const domain = useDomainConfig()
  const { data: assistant } = useCurrentAssistant()

  const record = computed(() => {
    if (products.value) return products.value.logo ?? null
    const { sidebar_logo, image_url, title } = domain.value?.app ?? {}
    return sidebar_logo && image_url ? { chat_logo_url: null, domain_logo_url: image_url, title } : null
  })
  const domainLogo = computed(() => record.value?.domain_logo_url ?? null)
  const sidebarLogo = computed(() => {
    if (!record.value) return null
    // With a known chat path the assistant's avatar is never used: a missing chat logo goes
    // straight to the domain logo.
    return (chatPath.value ? record.value.chat_logo_url : assistant.value?.avatar_url) ?? domainLogo.value
  })

  return {
    enabled: computed(() => record.value !== null),
    sidebar: sidebarLogo,
    domain: domainLogo,
    title: computed(() => record.value?.title || null),
  }
}
