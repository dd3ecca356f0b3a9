import { type Area, kept } from '../area.ts'

/** What the service says of itself; change it, then `service.push('system', 'system.status', status(service))`. */
export const status = kept(() => ({
  updating: false, message: null as string | null, started_at: null as string | null, min_versions: null as Record<string, string> | null,
}))

export default {
  public: {
    'GET /system-status': ({ service }) => ({ data: status(service) }),
    'GET /domain-config': () => ({ data: {} }),
  },
} satisfies Area
