import { buildApiOptions } from '~/composables/service/requestOptions'
import { useUserState } from '~/composables/service/useUserState'

/** The user's paid plan. The screens that manage it read more than stands here. */
export interface Subscription { id: number; expires_at: string | null; [field: string]: unknown }

export function useSubscription() {
  const user = useUserState()
  const subscription = useState<Subscription | null>('subscription', () => null)
  /** Whether there is one is known. */
  const ready = useState('subscription-ready', () => false)
  /** Guests have none, and an organisation pays for its members. */
  const available = computed(() => !user.value.view_mode && !user.value.is_guest && !user.value.organization)

  async function refresh(): Promise<void> {
    try {
      const { data } = available.value ? await $fetch<{ data?: Subscription | null }>('/subscription', buildApiOptions()) : {}
      subscription.value = data?.id ? data : null
    } catch { /* What was known stays. */ }
    ready.value = true
  }

  return { subscription, ready, available, refresh }
}
