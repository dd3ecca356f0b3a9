/** An assistant as the service describes it. */
export interface Assistant {
  id: number
  slug: string
  title: string
  description: string | null
  avatar_url: string | null
  avatar_thumb_url?: string | null
  author?: string | null
  is_default?: boolean
  /** Its page is the start page. */
  is_home?: boolean
  is_own?: boolean
  hints: AssistantHint[]
  chat_models: AssistantModel[]
  image_generators: AssistantModel[]
  video_generators?: AssistantModel[]
  model_selector_shown: boolean
  /** The most attachments of one message; 4 when null. */
  max_files?: number | null
  options: AssistantOptions
  preferences?: AssistantPreferences
  /** Skill name → the title under which a loaded skill is shown. */
  skill_titles?: Record<string, string>
  seo?: AssistantSeo | null
}

export interface AssistantModel {
  id: number
  key?: string
  label: string
  description?: string | null
  is_default?: boolean
  features?: Record<string, boolean>
  thinking_profiles?: { key: string; is_default: boolean }[]
}

export interface AssistantOptions {
  image_recognition?: boolean
  read_documents?: boolean
  code_bridge?: boolean
  folder_mode?: 'documents' | 'code'
  /** `read` or `edit` cap the folder's access; anything else leaves it whole. */
  folder_access_max?: string | null
  browser_access_max?: 'none' | 'read' | 'act'
}

/** A starter; `text` is sent when there is no `prompt`. */
export interface AssistantHint { id: number | string; text: string; prompt?: string | null; icon?: string | null }

export interface AssistantSeo { title?: string | null; description?: string | null; branded?: boolean; features?: string[] }

/** The user's own defaults for one assistant. */
export interface AssistantPreferences { llm_model_id: number | null; image_generator_id: number | null; video_generator_id: number | null }
