import { paywallPeriodPrice } from '~/utils/account/paywall-price'
import { formatDayMonth } from '~/utils/kit/dates'
import type { Translate } from '~/utils/kit/translate'

/**
 * Why the assistant doesn't answer: a guest (`auth`) or a user without a plan (`subscribe`) has no free messages left, the
 * user's or the organisation's balance is spent, or the organisation has more members than it pays for (`seat`).
 */
export type AccessKind = 'auth' | 'subscribe' | 'topup' | 'organization' | 'seat'

const ACCESS_KINDS = new Set<string>(['auth', 'subscribe', 'topup', 'organization', 'seat'] satisfies AccessKind[])

export function isAccessKind(text: string): text is AccessKind {
  return ACCESS_KINDS.has(text)
}

export interface AccessFacts {
  kind: AccessKind
  /** The reply broke off halfway, and goes on once there is something to spend. */
  isStopped: boolean
  spendable: number
  now: Date
  language: string
  /** Whom the service gives free messages every day. */
  free: { guest?: boolean; free?: boolean }
  /** How to reach the admin of the user's organisation. */
  contacts: string
  /** When the subscription brings a new limit. */
  renewal: string | null
  /** What the paywall offers: its blocks. */
  offer: unknown[]
}

export interface AccessOption { title: string; hint: string; button?: string; contacts?: string }

/** What the card says, and what the user can do: pay or sign in, or wait for somebody or something. */
export function accessCard(facts: AccessFacts, translate: Translate) {
  const { kind, isStopped, spendable } = facts
  const say: Translate = (key, named) => translate(`cards.access.${key}`, named)
  const isOfOrganization = kind === 'organization' || kind === 'seat'
  const text = isStopped
    ? isOfOrganization ? 'stoppedOrg' : 'stopped'
    : kind === 'seat' ? 'notSentSeat' : kind === 'organization' ? 'notSentOrg' : 'notSent'
  return {
    title: say(`title.${kind === 'auth' || kind === 'subscribe' ? 'free' : kind}`),
    text: say(text),
    main: mainOption(facts, say, translate),
    second: secondOption(facts, say),
    action: isStopped
      ? { label: say('continue'), isEnabled: spendable > 0, hint: spendable > 0 ? undefined : say('continueHint') }
      : { label: say('resend'), isEnabled: true },
  }
}

function mainOption({ kind, free, offer, language }: AccessFacts, say: Translate, translate: Translate): AccessOption | undefined {
  if (kind === 'auth') return { title: say('signIn'), hint: say(free.free ? 'signInFree' : 'signInHint'), button: say('signInShort') }
  if (kind === 'topup') return { title: say('topUpTitle'), hint: say('topUpHint'), button: say('topUp') }
  if (kind !== 'subscribe') return undefined
  const price = planPrice(offer, say, translate, language)
  return { title: heroTitle(offer) || say('subscription'), hint: [say('noDailyLimit'), price].filter(Boolean).join(' · '), button: say('subscribe') }
}

function secondOption({ kind, free, contacts, renewal, now, language }: AccessFacts, say: Translate): AccessOption | undefined {
  if (kind === 'organization' || kind === 'seat') {
    return { title: say('askAdmin'), hint: say(kind === 'seat' ? 'askAdminSeatHint' : 'askAdminHint'), ...(contacts.trim() && { contacts: contacts.trim() }) }
  }
  if (kind === 'topup') {
    const date = renewal && formatDayMonth(renewal, language === 'en' ? 'en-US' : 'ru-RU')
    return date ? { title: say('waitRenewal'), hint: say('waitRenewalHint', { date }) } : undefined
  }
  return (kind === 'auth' ? free.guest : free.free) ? { title: say('wait'), hint: say('waitHint', { left: timeToMidnight(now, say) }) } : undefined
}

const MOSCOW_TIME = new Intl.DateTimeFormat('en-GB', { timeZone: 'Europe/Moscow', hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })

/** Free messages come back when the day ends in Moscow. */
function timeToMidnight(now: Date, say: Translate): string {
  const [hour = 0, minute = 0] = MOSCOW_TIME.format(now).split(':').map(Number)
  const left = 24 * 60 - (60 * hour + minute)
  const [h, m] = [Math.floor(left / 60), left % 60]
  return h ? say('hoursMinutes', { h, m }) : say('minutes', { m })
}

interface OfferBlock { type?: string; title?: string; items?: { plan_id: number; price: number; period: number }[]; default_plan_id?: number }

function heroTitle(offer: unknown[]): string | undefined {
  return (offer as OfferBlock[]).find(({ type }) => type === 'hero')?.title?.trim()
}

function planPrice(offer: unknown[], say: Translate, translate: Translate, language: string): string | undefined {
  const plans = (offer as OfferBlock[]).find(({ type, items }) => type === 'plans' && items?.length)
  const plan = plans?.items!.find((item) => item.plan_id === plans.default_plan_id) ?? plans?.items![0]
  const price = plan && paywallPeriodPrice(plan, translate, language)
  return price && plans!.items!.length > 1 ? say('from', { price }) : price
}
