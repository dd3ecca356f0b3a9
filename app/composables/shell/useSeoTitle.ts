import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { useAppStore } from '~/stores/app'

/** A page's title: the one for search engines where the domain lets them in, else the page's and the app's. */
export function useSeoTitle(seoTitle: MaybeRefOrGetter<string | null | undefined>, pageTitle: MaybeRefOrGetter<string | null | undefined>) {
  const domain = useDomainConfig()
  const app = useAppStore()
  return computed(() => {
    if (domain.value?.seo?.indexing) return toValue(seoTitle) || undefined
    const pieces = new Set([toValue(pageTitle), app.title].filter(Boolean))
    return [...pieces].join(' — ') || undefined
  })
}
