/*
 * Chooses who answers: a persona's lines, the first scene that matches, or the general answer.
 */
import { loadFolder } from '../folder.ts'
import { answerAnyQuestion } from './any-question.ts'
import { answerInCharacter } from './in-character.ts'
import type { Scene, Script } from './scene.ts'

/**
 * Order matters, as the first match wins. A `when` must not have the `g` flag, or `test` would
 * remember its position between questions.
 */
const scenes = (await loadFolder<Scene[]>(new URL('./scenes/', import.meta.url))).flat()

/** The scripted assistant: words of the question choose the scene. */
export const answerAsAssistant: Script = async (reply, place) => {
  const voice = reply.turn.input.find(({ type }) => type === 'voice')?.voice as { transcript?: string } | undefined
  // A voice message without a transcript is heard before a scene is chosen.
  if (voice && !voice.transcript) await reply.hear(voice, 'Привет! Подскажи, что приготовить на ужин, если дома только картошка и яйца?')
  if (place.chat.persona) return answerInCharacter(reply, place)
  const scene = scenes.find(({ when, fits }) => when.test(reply.question) && (fits?.(place) ?? true))
  return (scene?.play ?? answerAnyQuestion)(reply, place)
}
