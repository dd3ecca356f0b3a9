/*
 * Gathers what an access card depends on from the stores, the domain, the paywall and the
 * subscription, and hands it to `accessCard` as one computed value. The kind of card is fixed at
 * setup and decides both what is fetched then and what the main button opens. The card is there at
 * once and fills in as the fetched data arrives.
 */
import { useIntervalFn } from '@vueuse/core'
import { isBlocksPaywall, usePaywall } from '~/composables/account/usePaywall'
import { useSubscription } from '~/composables/account/useSubscription'
import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { useUserState } from '~/composables/service/useUserState'
import { openSettingsModal } from '~/composables/settings/settingsModal'
import { useAppStore } from '~/stores/app'
import { useChatsStore } from '~/stores/chats'
import { accessCard, type AccessKind } from '~/utils/cards/access'

/** The card that stands where the assistant couldn't answer, or had to stop, for lack of access. */
export function useAccessCard({ kind, stopped = false }: { kind: AccessKind; stopped?: boolean }) {
  const { t, locale } = useI18n()
  const app = useAppStore()
  const chats = useChatsStore()
  const user = useUserState()
  const domain = useDomainConfig()
  const { paywall, load } = usePaywall()
  const { subscription, ready, refresh } = useSubscription()
  const now = ref(new Date())
  // The card is computed anew every 30 seconds, so whatever it derives from the current time keeps
  // up while it stays on screen.
  useIntervalFn(() => { now.value = new Date() }, 30_000)
  if (kind === 'subscribe') void load()
  // Only a top-up card asks for the subscription, and not when it is already there.
  if (kind === 'topup' && !ready.value) void refresh()

  const card = computed(() => accessCard({
    kind, isStopped: stopped, spendable: chats.spendable, now: now.value, language: locale.value,
    free: domain.value?.access ?? {},
    contacts: String(user.value.organization?.contacts ?? ''),
    renewal: subscription.value?.expires_at ?? null,
    offer: isBlocksPaywall(paywall.value) ? paywall.value!.design!.blocks : [],
  }, t))

  /** `button`: the settings window grows out of it. */
  function takeMainOption(button: Element) {
    // For other kinds the main option does nothing here.
    if (kind === 'auth') app.authShown = true
    else if (kind === 'subscribe') app.paywallShown = true
    else if (kind === 'topup') openSettingsModal(button, 'plan')
  }

  return { card, takeMainOption }
}
