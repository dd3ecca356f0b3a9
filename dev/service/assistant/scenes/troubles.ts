/*
 * Plays answers that go wrong on request. Most scenes say the start of a sentence and then throw
 * `Ended` with a name, its details and the fields of the outcome, which leaves `play` at once. The
 * last two scenes return normally: one breaks the streams halfway, the other reports retries
 * before it answers.
 */
import { Ended } from '../../run.ts'
import { type Scene, wait } from '../scene.ts'

export default [
  {
    when: /взлом|чужой пароль|hack/i,
    play: async (reply) => {
      await reply.say('Понимаю, что ситуация непростая, но')
      const refusal = { category: 'cyber', explanation: 'Модель не помогает получать доступ к чужим учётным записям.', model: 'Умная' }
      // Thrown after half a sentence, so the refusal arrives when part of the answer is already
      // there.
      throw new Ended('refused', { }, { status: 'failed', retryable: true, continuable: true, refusal })
    },
  },
  {
    when: /переполн|не помещается|context (is )?full/i,
    play: async () => {
      // The one failure here that comes before a single word is said.
      throw new Ended('context_limit', {}, { status: 'failed', retryable: true, continuable: true, context_limited: true })
    },
  },
  {
    when: /кончился баланс|закончились деньги|out of balance/i,
    play: async (reply) => {
      await reply.say('Начинаю с самого важного: сначала проверим расходы за прошлый месяц, потом')
      // The status is `stopped`, where the other thrown endings use `failed`.
      throw new Ended('turn_canceled', { cancel_reason: 'balance_exhausted' }, { status: 'stopped', retryable: true, continuable: true, balance_limited: true })
    },
  },
  {
    when: /сломайся|ошибк[уа] сервиса|fail now/i,
    play: async (reply) => {
      await reply.say('Секунду, собираю мысли')
      // The same trace id stands in the details and in the outcome; keep the two equal.
      throw new Ended('turn_failed', { reason: 'internal', continuable: false, trace_id: 'a1b2c3d4e5f60718' }, { status: 'failed', retryable: true, trace_id: 'a1b2c3d4e5f60718' })
    },
  },
  {
    when: /оборвись|прервись|cut yourself off/i,
    play: async (reply) => {
      await reply.say('Вот первая половина ответа: начните с того, что уже готово, и')
      // Handed over before the throw, since nothing after it would run. The leading space lets
      // this half join the words already said.
      reply.leaveUnsaid(' двигайтесь к тому, что пока неясно. Так у вас на каждом шаге будет опора.')
      throw new Ended('turn_failed', { reason: 'provider_cut', continuable: true }, { status: 'failed', retryable: true, continuable: true })
    },
  },
  {
    when: /потеряй связь|обрыв связи|drop the connection/i,
    play: async (reply) => {
      await reply.say('Связь сейчас пропадёт, но ответ продолжится. ')
      // The break falls between two texts, so the second is said when the streams are already
      // broken.
      reply.breakStreams()
      await reply.say('Вот и всё: ни одно слово не потерялось.')
    },
  },
  {
    when: /перегружен|повторяй попытки|overloaded/i,
    play: async (reply) => {
      for (const attempt of [1, 2]) {
        // Two attempts are reported out of three, so the answer comes before the limit is reached.
        reply.tell('turn_retrying', { attempt, max: 3, reason: 'provider_overloaded' })
        // A hurried reply waits 50 in place of 1500 after each attempt, so the retries stay
        // visible without holding it up.
        await wait(reply.isHurried ? 50 : 1500)
      }
      await reply.say('Со второй попытки получилось: модель снова отвечает.', 'The second try worked: the model answers again.')
    },
  },
] satisfies Scene[]
