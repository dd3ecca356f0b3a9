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
  balance: 1240, extra_balance: 300, extra_balance_usable: true,
}))

export default {
  user: {
    'GET /profile': ({ service }) => ({ data: profile(service) }),
    'PATCH /profile': ({ service, body }) => ({ data: Object.assign(profile(service), body()) }),
  },
  site: {
    'POST /api/broadcasting/auth': ({ service, headers, body }) => {
      if (!signedIn(service, headers)) refuse(403, 'Канал закрыт')
      const { socket_id: socketId, channel_name: channel } = body<{ socket_id: string; channel_name: string }>()
      return { auth: sign(service.endpoints.host.reverb.key, socketId, channel) }
    },
  },
} satisfies Area

