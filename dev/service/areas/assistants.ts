/*
 * Serves the catalogue of assistants and remembers which models were chosen for each. The list is
 * seeded once per started service, and both the signed-in and the public routes read it.
 * Preferences are changed in place on the kept assistant, so later answers of either kind carry
 * them. Lookups go by slug, except for preferences, which go by number.
 */
import { type Area, found, kept } from '../area.ts'

/**
 * One object shared by all chat models below, so a change to it would show in each of them.
 */
const FEATURES = { image_generation: true, image_recognition: true, read_documents: true, code_bridge: true }

const chatModels = [
  { id: 11, key: 'vesk-fast', label: 'Быстрая', description: 'Отвечает сразу, для простых вопросов', is_default: false, features: FEATURES, thinking_profiles: [{ key: 'none', is_default: true }] },
  { id: 12, key: 'vesk-smart', label: 'Умная', description: 'Думает глубже, для работы', is_default: true, features: FEATURES, thinking_profiles: [{ key: 'low', is_default: true }, { key: 'high', is_default: false }] },
  { id: 13, key: 'vesk-expert', label: 'Экспертная', description: 'Для самых сложных задач', is_default: false, features: FEATURES, thinking_profiles: [{ key: 'high', is_default: true }] },
]
const imageGenerators = [
  { id: 21, key: 'sketch', label: 'Набросок', description: 'Быстрые картинки', is_default: true },
  { id: 22, key: 'studio', label: 'Студия', description: 'Детальные картинки', is_default: false },
]
const videoGenerators = [{ id: 31, key: 'clip', label: 'Ролик', description: 'Видео до 10 секунд', is_default: true }]

/**
 * Builds a full record from the few things that differ. The slug 'chat' alone makes an assistant
 * the default and the home one, and hint ids count from zero: 'editor-0', 'editor-1'. The model
 * lists are shared between assistants, while options and preferences are made anew for each.
 */
function assistant(id: number, slug: string, title: string, description: string, hints: string[]) {
  return {
    id, slug, title, description, avatar_url: null as string | null, avatar_thumb_url: null as string | null, author: null as string | null,
    is_default: slug === 'chat', is_home: slug === 'chat', is_own: false,
    hints: hints.map((text, index) => ({ id: `${slug}-${index}`, text, prompt: '', icon: '' })),
    chat_models: chatModels, image_generators: imageGenerators, video_generators: videoGenerators,
    model_selector_shown: true, max_files: 10,
    options: { image_recognition: true, read_documents: true, code_bridge: true, folder_mode: 'code', browser_access_max: 'act' },
    preferences: { llm_model_id: null as number | null, image_generator_id: null as number | null, video_generator_id: null as number | null },
    skill_titles: {} as Record<string, string>, seo: null,
  }
}

/**
 * Taken from the builder, so a field added there reaches the type by itself. The casts on null
 * fields keep them open to later values.
 */
export type Assistant = ReturnType<typeof assistant>

export const assistants = kept(() => [
  assistant(1, 'chat', 'Vesk', 'Помогает думать, писать и работать с файлами', ['Составь план на неделю', 'Объясни сложное просто', 'Придумай подарок другу']),
  assistant(2, 'editor', 'Редактор', 'Правит тексты и объясняет правки', ['Сократи письмо вдвое', 'Проверь пунктуацию']),
])

export default {
  user: {
    'GET /external-assistants/:id': ({ service, params }) => ({ data: bySlug(assistants(service), params.id!) }),
    'GET /products': () => ({ data: { products: [{ key: 'chat', slug: 'chat' }], default: 'chat' } }),
    'GET /assistants': ({ service }) => ({ data: [{ id: 1, name: 'Каждый день', assistants: assistants(service) }] }),
    'GET /assistants/:slug': ({ service, params }) => ({ data: bySlug(assistants(service), params.slug!) }),
    'PUT /assistants/:id/preferences': ({ service, params, body }) => {
      // The path piece is text and the ids are numbers; a slug here becomes NaN, matches nothing
      // and ends in 404.
      const { preferences } = found(assistants(service).find(({ id }) => id === Number(params.id)))
      // Lays the sent fields over the kept ones and answers with the whole result; a preference
      // that is not sent stays.
      return { data: Object.assign(preferences, body()) }
    },
  },
  public: {
    'GET /assistants': ({ service }) => ({ data: [{ id: 1, name: 'Каждый день', assistants: assistants(service) }] }),
    'GET /assistants/:slug': ({ service, params }) => ({ data: bySlug(assistants(service), params.slug!) }),
  },
} satisfies Area

/**
 * 'default' is an alias that finds the assistant flagged as default, here 'chat'; other slugs must
 * match exactly, or the call ends with 404.
 */
function bySlug(list: Assistant[], slug: string): Assistant {
  return found(list.find((one) => slug === 'default' ? one.is_default : one.slug === slug), 'Такого ассистента нет')
}
