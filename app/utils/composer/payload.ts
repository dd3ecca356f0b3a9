/** What the message box hands over on sending. */
export interface ComposerPayload {
  text: string
  /** Files of this computer and placeholders of stored ones, in their order. */
  files: File[]
  /** Where the message flies off from. */
  from?: DOMRect
  voice?: ComposerVoice
}

export interface ComposerVoice {
  blob: Blob
  /** Plays it; whoever has the recording last revokes it. */
  url: string
  /** In seconds. */
  duration: number
  /** How loud it was, from 0 to 1, each 70 ms. */
  levels: number[]
}
