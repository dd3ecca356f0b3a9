import type { InjectionKey } from 'vue'
import type { useVeskStream } from '~/composables/chat/useVeskStream'
import type { useChatsStore } from '~/stores/chats'
import type { ArtifactVersions } from '~/utils/chat/artifacts'
import type { ChatMessage, ChatRecord } from '~/utils/chat/records'
import type { ComposerInput } from '~/utils/composer/input'

/** What all parts of an open chat's state work on. */
export interface SessionScene {
  chat: ChatRecord
  /** Stands inside another screen. */
  isEmbedded: boolean
  chats: ReturnType<typeof useChatsStore>
  stream: ReturnType<typeof useVeskStream>
  messages: Ref<ChatMessage[]>
  sessionState: { input: ComposerInput }
  toast: ReturnType<typeof useToast>
  t: ReturnType<typeof useNuxtApp>['$i18n']['t']
}

// What the session offers to the components of its screen.
export const CHAT_UUID_KEY: InjectionKey<string> = Symbol('chat-uuid')
export const CHAT_ARTIFACTS_KEY: InjectionKey<Ref<ArtifactVersions>> = Symbol('chat-artifacts')
export const CHAT_COMPUTER_KEY: InjectionKey<Ref<boolean>> = Symbol('chat-computer')
export const STEPS_PANEL_KEY: InjectionKey<boolean> = Symbol('steps-panel')
