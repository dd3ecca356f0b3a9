/*
 * Answers for a persona with ready lines, taken in turn as the chat grows.
 */
import type { Script } from './scene.ts'

/**
 * The remainder keeps the index in range: with three lines, a chat of 4 turns gets index 1.
 */
const REPLIES = [
  '*улыбается и подвигает вторую чашку* Вот это поворот. И что вы почувствовали в тот момент?',
  'Хм. Я бы на вашем месте выдохнула и дала себе один вечер тишины. *смотрит в окно* А утром решила бы.',
  'Знаете, это похоже на погоду: кажется, что навсегда, а к обеду уже солнце.\n\nРасскажите, что было дальше?',
]

/** Personas talk shortly, with gestures between asterisks. */
export const answerInCharacter: Script = (reply, { chat }) => reply.say(REPLIES[chat.turns.length % REPLIES.length]!)
