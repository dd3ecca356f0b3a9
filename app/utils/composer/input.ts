import type { Assistant, AssistantModel, AssistantPreferences } from '~/utils/assistants/records'
import type { ChatMessage } from '~/utils/chat/records'
import { type BrowserPolicy, DEFAULT_FOLDER_POLICY, type FolderPolicy } from '~/utils/devices/access'

/** What a composer edits and a chat sends. */
export interface ComposerInput {
  chatId: string | null
  /** Its first part is the typed text; attachments and pasted texts follow. */
  message: ChatMessage
  options: ChatSessionOptions
}

/** Sent with every message; 0 and null stand for none. */
export interface ChatSessionOptions {
  model_id: number
  image_generator_id: number
  video_generator_id: number
  device_id: string | null
  workspace_id: string | null
  policy: FolderPolicy
  browser_device_id: string | null
  browser_policy: BrowserPolicy
}

// Shares of a chat's context.
export const CONTEXT_WARN_AT = 0.7
export const CONTEXT_COMPACT_AT = 0.85

/** From so many tokens on, another model has to read much before it answers. */
export const MODEL_SWITCH_WARN_TOKENS = 100_000

type Choices = Pick<Assistant, 'chat_models' | 'image_generators' | 'video_generators'>

/** An empty message with the models last used, else the user's own defaults, else the assistant's. */
export function defaultComposerInput(assistant: Choices | null, modelId: number | null = null, imageGeneratorId: number | null = null, preferences: AssistantPreferences | null = null, videoGeneratorId: number | null = null): ComposerInput {
  const videoGenerators = assistant?.video_generators ?? []
  return {
    chatId: null,
    message: { id: 0, role: 'user', content: [{ type: 'text', text: '' }], variant: 'primary', streaming: false },
    options: {
      model_id: chooseModel(assistant?.chat_models, modelId, preferences?.llm_model_id),
      image_generator_id: chooseModel(assistant?.image_generators, imageGeneratorId, preferences?.image_generator_id),
      video_generator_id: chooseModel(videoGenerators, videoGeneratorId, preferences?.video_generator_id) || (videoGenerators[0]?.id ?? 0),
      device_id: null,
      workspace_id: null,
      policy: DEFAULT_FOLDER_POLICY,
      browser_device_id: null,
      browser_policy: 'act',
    },
  }
}

function chooseModel(models: AssistantModel[] = [], ...wanted: (number | null | undefined)[]): number {
  return wanted.find((id) => id && models.some((model) => model.id === id)) ?? models.find((model) => model.is_default)?.id ?? 0
}
