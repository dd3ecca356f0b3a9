import type { Chat } from '../areas/chats.ts'
import type { Service } from '../index.ts'
import type { Run } from '../run.ts'

/** How a reply goes, step by step. */
export type Script = (reply: Run, place: { service: Service; chat: Chat }) => Promise<void>

export const answerAsAssistant: Script = async (reply) => {
  await reply.say(`Спасибо за вопрос! Вы написали: «${reply.question}».\n\nВот с чего можно начать:\n\n- записать главное одной фразой;\n- отложить всё, что подождёт до завтра;\n- сделать первый шаг прямо сейчас.`)
}
