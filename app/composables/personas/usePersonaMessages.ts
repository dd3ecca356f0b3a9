/*
 * Binds `useUserEvent` to one event; listening ends with the caller's scope, or sooner through
 * `leave`.
 */
import { useUserEvent } from '~/composables/service/listenAsUser'

/** A persona has written by itself. */
export interface PersonaMessage { persona: { id: string; name: string; avatar_url: string | null }; chat: string; text: string }

export function usePersonaMessages() {
  const { listen: onMessage, leave } = useUserEvent<PersonaMessage>('.persona.message')
  return { onMessage, leave }
}
