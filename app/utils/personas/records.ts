// Characters that the user talks to.

export type PersonaInitiative = 'off' | 'rare' | 'normal' | 'often'

export const PERSONA_INITIATIVES: PersonaInitiative[] = ['off', 'rare', 'normal', 'often']

/** What the user writes about a persona. */
export interface PersonaFields {
  name: string
  tagline: string | null
  personality: string
  speech_style: string | null
  scenario: string | null
  examples: { user: string; persona: string }[]
  greetings: string[]
  tags: string[]
  rating: 'general' | 'mature'
  /** How often it may write first. */
  initiative: PersonaInitiative
}

export interface Persona extends PersonaFields {
  id: string
  slug?: string
  avatar_url: string | null
  own: boolean
  deleted: boolean
  /** The user's conversation with it; none before the first one. */
  chat_id: string | null
}

/** One conversation of the user with a persona. */
export interface PersonaDialog {
  chat_id: string
  persona: Pick<Persona, 'id' | 'name' | 'avatar_url'>
  unread: boolean
  activity_at: string
  last: PersonaLastMessage | null
}

export interface PersonaLastMessage { from: 'user' | 'persona'; text: string }

/** The user's own settings for one persona; between the two hours it never writes first. */
export interface PersonaBond { initiative: PersonaInitiative; quiet_from: number; quiet_to: number }

/** A fact about the user that a persona remembers. */
export interface PersonaMemory { id: number | string; text: string; happens_on: string | null }
