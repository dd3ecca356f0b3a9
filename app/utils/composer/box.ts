import { joinMessageTexts, quoteMessage } from '~/utils/composer/message-text'
import type { ComposerVoice } from '~/utils/composer/payload'

/** What stands in a message box. */
export interface BoxContent {
  text: string
  chips: Chip[]
  quote: string | null
  voice?: ComposerVoice
}

/** A file or a long pasted text, above what is typed. */
export interface Chip { id: number; content: File | string }

export type ComposerMode = 'text' | 'recording' | 'voice'
export type SendButtonState = 'empty' | 'recording' | 'ready' | 'busy'

let lastId = 0

export function newChip(content: File | string): Chip {
  return { id: ++lastId, content }
}

export function isFileChip({ content }: Chip): boolean {
  return typeof content !== 'string'
}

export function filesOf(chips: Chip[]): File[] {
  return chips.map(({ content }) => content).filter((content) => typeof content !== 'string')
}

export function pastesOf(chips: Chip[]): string[] {
  return chips.map(({ content }) => content).filter((content) => typeof content === 'string')
}

/** The text to send. A quote alone says nothing. */
export function messageOf({ text, chips, quote }: BoxContent): string {
  const message = joinMessageTexts(pastesOf(chips), text)
  return quote && message ? quoteMessage(quote, message) : message
}

/** What the main button does next. With `mayJoin` a text joins the reply that is being written. */
export function sendButtonState(mode: ComposerMode, hasContent: boolean, isBusy: boolean, mayJoin: boolean): SendButtonState {
  if (mayJoin) return 'ready'
  if (isBusy) return 'busy'
  if (mode === 'recording') return 'recording'
  return mode === 'voice' || hasContent ? 'ready' : 'empty'
}

export function isBlank({ text, chips, voice }: BoxContent): boolean {
  return !text.trim() && !chips.length && !voice
}

/** One text above the other. */
export function stackTexts(...texts: string[]): string {
  return texts.filter((text) => text.trim()).join('\n\n')
}

/** What comes back stands before what was written since, and replaces none of it. */
export function joinContents(returned: BoxContent, current: BoxContent): BoxContent {
  const { quote, voice } = returned
  const hasOtherQuote = quote !== null && current.quote !== null && quote !== current.quote
  const otherVoice = voice && current.voice ? [newChip(new File([voice.blob], 'voice.webm', { type: voice.blob.type }))] : []
  return {
    text: stackTexts(hasOtherQuote ? quoteMessage(quote, returned.text) : returned.text, current.text),
    chips: [...returned.chips, ...otherVoice, ...current.chips],
    quote: current.quote ?? quote,
    voice: current.voice ?? voice,
  }
}
