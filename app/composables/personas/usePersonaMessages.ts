import { listenAsUser } from '~/composables/shell/listenAsUser'

/** A persona has written by itself. */
export interface PersonaMessage { persona: { id: string; name: string; avatar_url: string | null }; chat: string; text: string }

export function usePersonaMessages() {
  const ends: (() => void)[] = []
  const onMessage = (handler: (message: PersonaMessage) => void) => { ends.push(listenAsUser({ '.persona.message': handler })) }
  const leave = () => { for (const end of ends.splice(0)) end() }
  onScopeDispose(leave)
  return { onMessage, leave }
}
