import { useDomainConfig } from '~/composables/shell/useDomainConfig'
import { defaultDomain } from '~/utils/shell/domain'

export default defineNuxtPlugin(() => {
  useDomainConfig().value = defaultDomain(useRuntimeConfig().public.supportUrl)
})
