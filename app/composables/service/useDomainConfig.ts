import type { DomainConfig } from '~/utils/service/domain'

/** None until the start-up step has set it. */
export function useDomainConfig() {
  return useState<DomainConfig | null>('domainConfig', () => null)
}
