/*
 * Keeps the user's favorite assistants and media templates as two lists of slugs, which one helper
 * changes for both adding and removing.
 */
import { type Area, kept } from '../area.ts'
import type { Service } from '../service.ts'

/**
 * Paths spell the kind with a dash, the stored lists with an underscore.
 */
const KINDS: Record<string, 'assistants' | 'media_templates'> = { 'assistants': 'assistants', 'media-templates': 'media_templates' }

/** Slugs, the latest first. */
export const favorites = kept(() => ({ assistants: ['editor'], media_templates: [] as string[] }))

export default {
  user: {
    'GET /favorites': ({ service }) => ({ data: favorites(service) }),
    'PUT /favorites/:kind/:slug': ({ service, params }) => { change(service, params, [params.slug!]) },
    'DELETE /favorites/:kind/:slug': ({ service, params }) => { change(service, params, []) },
  },
} satisfies Area

function change(service: Service, { kind, slug }: Record<string, string>, first: string[]) {
  const name = KINDS[kind!]!
  // The slug is taken out before `first` goes in front, so adding it again moves it up without a
  // duplicate.
  favorites(service)[name] = [...first, ...favorites(service)[name].filter((other) => other !== slug)]
}
