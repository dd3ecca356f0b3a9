import type { InjectionKey, Ref } from 'vue'
import type { ChatSession } from '~/composables/chat/useChatSession'
import type { ComposerInput } from '~/utils/composer/input'
import type { ChatGroup } from '~/utils/sidebar/chat-list'

/** By this the frames of the next design reach what their page has opened. */
export interface NextBridge { home: StartingChat | null; session: ChatSession | null }

/** A chat that begins with its first message. */
export interface StartingChat {
  input: ComposerInput
  /** Tells why the service made no chat: the organisation has no seat, or there's nothing left to pay with. */
  send: (request: ComposerInput) => Promise<'seat' | 'blocked' | undefined>
  creating: Ref<boolean>
  /** Where the chat will belong. */
  group: Ref<ChatGroup | null>
  newChatTo: Ref<string>
}

export const NEXT_BRIDGE_KEY: InjectionKey<NextBridge> = Symbol('next-bridge')

export function createNextBridge(): NextBridge {
  return shallowReactive<NextBridge>({ home: null, session: null })
}

export function useNextBridge(): NextBridge | null {
  return inject(NEXT_BRIDGE_KEY, null)
}

/** Until the component goes, or another takes the slot. */
export function setNextBridgeSlot<Slot extends keyof NextBridge>(slot: Slot, value: NextBridge[Slot]): void {
  const bridge = useNextBridge()
  if (!bridge) return
  bridge[slot] = value
  onUnmounted(() => { if (bridge[slot] === value) bridge[slot] = null as NextBridge[Slot] })
}
