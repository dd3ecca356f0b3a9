/*
 * Answers for the signed-in account and signs its realtime channels. The profile is one record in
 * the memory of the started service, seeded on first use and then changed in place, so a change
 * shows in later reads. The channel route stands among the site routes and checks the token itself
 * before it signs.
 */
import { signedIn } from '../access.ts'
import { type Area, kept, refuse } from '../area.ts'
import { sign } from '../realtime.ts'

/** The signed-in user as `/profile` tells it. */
export const profile = kept((service) => ({
  id: 1, name: 'Анна Ветрова', email: 'anna@example.com', phone: null, avatar: null, avatar_url: null,
  domain: service.endpoints.host.domain, ref: 'anna', created_at: new Date(service.now().getTime() - 200 * 86_400_000).toISOString(),
  package: { id: 2, name: 'Плюс' } as unknown, organization: null as unknown,
  gallery_enabled: true, apps_enabled: true, own_assistants_enabled: true, pricing_page: true, balance_packages_available: true,
  has_payments: true, sign_in_notice: false, name_prompt: false, address_by_name: true, adult_content: false, personas_enabled: true,
  appearance: null as unknown, experiments: {} as Record<string, unknown>, locale: null as 'ru' | 'en' | null,
  balance_source: 'subscription', package_name: 'Плюс', balance: 1_240_000, balance_limit: 2_000_000, balance_spent: 760_000,
  balance_until: new Date(service.now().getTime() + 19 * 86_400_000).toISOString(), balance_renews: true,
  extra_balance: 300_000, extra_balance_total: 500_000, extra_balance_usable: true, extra_balance_expiring: null, receipt_email: null,
}))

export default {
  user: {
    'GET /profile': ({ service }) => ({ data: profile(service) }),
    'PATCH /profile': ({ service, body }) => {
      // The type names just the field that is checked; other fields in the body are merged as
      // well.
      const changes = body<{ name?: string }>()
      // A missing name passes, but '  ' trims to nothing and is refused before the profile is
      // touched.
      if (changes.name?.trim() === '') refuse(422, 'Проверьте данные', { errors: { name: ['Введите имя'] } })
      // Without a name the last argument is false, which Object.assign skips, so the prompt flag
      // stays as it was.
      return { data: Object.assign(profile(service), changes, changes.name !== undefined && { name_prompt: false }) }
    },
    'POST /profile/sign-in/notice/dismiss': ({ service }) => { profile(service).sign_in_notice = false },
  },
  site: {
    'POST /api/broadcasting/auth': ({ service, headers, body }) => {
      // The refusal throws, so nothing is signed for a caller without a known token.
      if (!signedIn(service, headers)) refuse(403, 'Канал закрыт')
      const { socket_id: socketId, channel_name: channel } = body<{ socket_id: string; channel_name: string }>()
      return { auth: sign(service.endpoints.host.reverb.key, socketId, channel) }
    },
  },
} satisfies Area

