/*
 * Wraps the persona endpoints of the REST API in one object of plain calls. Most go through `ask`,
 * which takes the payload out of the `data` envelope, or through `send`, which drops the answer;
 * both put `/personas` before the path. The two catalogue calls use `$fetch` directly and hand
 * over an envelope, so their callers read `.data` themselves.
 */
import { buildApiOptions, buildPublicApiOptions, type RequestOptions } from '~/composables/service/requestOptions'
import type { Persona, PersonaBond, PersonaDialog, PersonaFields, PersonaMemory } from '~/utils/personas/records'

/** The service's personas. A failed request reaches the caller with its status; 404: there is no such persona. */
export const personasApi = {
  catalog: () => $fetch<{ data: Persona[] }>('/personas', buildApiOptions()),

  /** For visitors: nothing in it is theirs or for adults. */
  async publicCatalog(): Promise<{ data: Persona[] }> {
    // Goes to the `/public` base and carries no bearer token.
    const { data } = await $fetch<{ data: Persona[] }>('/personas', buildPublicApiOptions())
    // These three stand after the spread, so they win over whatever the service sent for them.
    return { data: data.map((persona) => ({ ...persona, rating: 'general', initiative: 'rare', own: false })) }
  },

  dialogs: () => ask<PersonaDialog[]>('/dialogs'),
  show: (id: string) => ask<Persona>(of(id)),
  create: (fields: PersonaFields) => ask<Persona>('', { method: 'POST', body: { ...fields } }),
  update: (id: string, fields: PersonaFields) => ask<Persona>(of(id), { method: 'PUT', body: { ...fields } }),
  remove: (id: string) => send(of(id), { method: 'DELETE' }),

  /** Finds or starts the conversation. */
  open: (id: string) => ask<{ chat_id: string }>(of(id, '/chat'), { method: 'POST', body: { timezone: timeZone() } }),
  bond: (id: string) => ask<PersonaBond>(of(id, '/bond')),
  updateBond: (id: string, changes: Partial<PersonaBond>) => ask<PersonaBond>(of(id, '/bond'), { method: 'PATCH', body: changes }),
  memories: (id: string) => ask<PersonaMemory[]>(of(id, '/memories')),
  forget: (id: string, memoryId: PersonaMemory['id']) => send(of(id, `/memories/${memoryId}`), { method: 'DELETE' }),

  uploadAvatar(id: string, file: File) {
    const body = new FormData()
    // No Content-Type is given for the form: the browser adds the multipart one with its boundary.
    body.append('avatar', file)
    return ask<Persona>(of(id, '/avatar'), { method: 'POST', body })
  },
  removeAvatar: (id: string) => ask<Persona>(of(id, '/avatar'), { method: 'DELETE' }),
}

async function ask<T>(path: string, options?: RequestOptions): Promise<T> {
  const { data } = await $fetch<{ data: T }>(`/personas${path}`, buildApiOptions(options))
  return data
}

async function send(path: string, options: RequestOptions): Promise<void> {
  await $fetch(`/personas${path}`, buildApiOptions(options))
}

// Ids come from addresses, too.
function of(id: string, path = ''): string {
  // Encoding keeps an id within one path segment: `a/b` with `/chat` gives `/a%2Fb/chat`.
  return `/${encodeURIComponent(id)}${path}`
}

/** Left out of the request when the system tells none. */
function timeZone(): string | undefined {
  try {
    // An empty name becomes undefined too, and JSON leaves undefined keys out of the body.
    return Intl.DateTimeFormat().resolvedOptions().timeZone || undefined
  } catch {
    return undefined
  }
}
