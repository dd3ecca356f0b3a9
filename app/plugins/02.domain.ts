/*
 * Fills the shared domain settings with defaults built from the support address.
 */
import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { defaultDomain } from '~/utils/service/domain'

export default defineNuxtPlugin(() => {
  useDomainConfig().value = defaultDomain(useRuntimeConfig().public.supportUrl)
})
