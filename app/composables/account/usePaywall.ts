import { useRefCode } from '~/composables/account/useRefCode'
import { buildApiOptions, buildPublicApiOptions } from '~/composables/service/requestOptions'
import { useUserState } from '~/composables/service/useUserState'

/** What the service offers to buy. The paywall's screens read more of it than stands here. */
export interface PaywallConfig { format: string; design?: { blocks: unknown[] } | null; [field: string]: unknown }

export const PRICING_PATH = '/pricing'

export function usePaywall() {
  const paywall = useState<PaywallConfig | null>('paywall', () => null)
  const user = useUserState()
  const refCode = useRefCode()

  /** Asks the service once; after a failure the next call asks again. */
  async function load(): Promise<PaywallConfig | null> {
    if (paywall.value) return paywall.value
    const isSignedIn = !user.value.view_mode && !user.value.is_guest
    const options = isSignedIn ? buildApiOptions() : buildPublicApiOptions({ query: { ref: refCode.value ?? undefined } })
    try {
      const answer = await $fetch<{ data?: PaywallConfig | null }>('/paywall', options)
      paywall.value = answer.data ?? null
    } catch { /* Stays as it was. */ }
    return paywall.value
  }

  return { paywall, load }
}

/** Built from design blocks, which the pricing page can show. */
export function isBlocksPaywall(record: PaywallConfig | null): boolean {
  return record?.format === 'blocks' && Boolean(record.design)
}
