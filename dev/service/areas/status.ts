import { type Area, kept } from '../area.ts'

/** What the service says of itself; change it, then `service.push('system', 'system.status', status(service))`. */
export const status = kept(() => ({
  updating: false, message: null as string | null, started_at: null as string | null, min_versions: null as Record<string, string> | null,
}))

/** News of the service for everyone. */
export const announcements = kept((): { id: number; version: number; tone: string; title: string; body: string; link_url?: string; link_label?: string; dismissible: boolean }[] => [])

export default {
  user: { 'GET /announcements': ({ service }) => ({ data: announcements(service) }) },
  public: {
    'GET /system-status': ({ service }) => ({ data: status(service) }),
    'GET /announcements': ({ service }) => ({ data: announcements(service) }),
    'GET /domain-config': () => ({ data: {} }),
  },
} satisfies Area
