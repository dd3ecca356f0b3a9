/*
 * Answers with words alone, needing neither a device nor stored files. Besides plain replies, the
 * scenes show the other things a reply can do: think aloud, take back a text, compact the
 * conversation and keep a plan up to date. Their steps are awaited one by one, so the order in the
 * code is the order of the answer. Where `say` gets two texts, the second is in English.
 */
import { content, type Scene } from '../scene.ts'

export default [
  {
    when: /^\s*(привет|здравствуй|добр(ое|ый) |hello|hi\b)/i,
    play: (reply) => reply.say('Здравствуйте! Рад вас видеть. Расскажите, что у вас на уме, — подумаем вместе.', 'Hello! Good to see you. Tell me what is on your mind, and we will think it over together.'),
  },
  {
    when: /спасибо|благодар|thank/i,
    play: (reply) => reply.say('Всегда пожалуйста! Если что-то ещё понадобится, я рядом.', 'You are always welcome! I am here if you need anything else.'),
  },
  {
    when: /подумай|рассуди|think/i,
    play: async (reply) => {
      // The thought comes before the answer, and its bold first line serves as a heading, as in
      // the other scenes that think.
      await reply.think('**Сравниваю варианты**\n\nУ каждого решения есть цена: одно экономит время сейчас, другое — силы потом. Проверю, что важнее в этой ситуации и что легко исправить, если выбор окажется неудачным.')
      await reply.say('Я бы выбрал вариант, который **легко отменить**. Ошибиться в нём не страшно: через неделю вы будете знать больше и при необходимости передумаете почти без потерь.', 'I would pick the option that is **easy to undo**. A mistake there costs little: in a week you will know more and can still change your mind.')
    },
  },
  {
    when: /подробн|длинн|статью|эссе|in detail|essay/i,
    play: (reply) => reply.say(longText()),
  },
  {
    when: /передумай|change your mind/i,
    play: async (reply) => {
      // The sentence breaks off on purpose. What `say` returns has to be kept, because `retract`
      // needs it to know which text to take back.
      const hasty = await reply.say('Берите билеты на вечер пятницы, так дешевле и')
      // Taken back before the corrected advice is said, so the hasty text and the new one do not
      // stand side by side.
      reply.retract(hasty)
      await reply.say('Проверил ещё раз: утром в субботу и дешевле, и спокойнее. Берите субботу.')
    },
  },
  {
    when: /сожми|освободи место|make room/i,
    play: async (reply) => {
      // The summary is fixed and does not depend on what the chat was about.
      await reply.compact('Вы выбирали ноутбук для учёбы: до 80 тысяч, лёгкий, с хорошей клавиатурой.', 171_000, 9_400)
      await reply.say('Собрал главное из нашего разговора, теперь места достаточно. Продолжим?')
    },
  },
  {
    when: /план|по шагам|step by step/i,
    play: async (reply) => {
      const steps = ['Собрать требования', 'Сравнить три варианта', 'Подготовить итог']
      // Steps before `done` are completed, the step at `done` is in progress and the rest are
      // pending. So `plan(1)` gives completed, in progress, pending, and `plan(3)` gives three
      // completed steps, as no index reaches 3.
      const plan = (done: number) => ({ items: steps.map((title, index) => ({ title, status: index < done ? 'completed' : index === done ? 'in_progress' : 'pending' })) })
      // Each update sends the whole list with new statuses, not just the step that changed.
      await reply.use('update_plan', plan(0), () => content('ok'))
      // The blank line at the end keeps this text apart from the next one should they be joined;
      // the last text of the scene has none.
      await reply.say('Составил план и сразу начинаю. Сначала соберу всё, что важно учесть.\n\n')
      await reply.use('update_plan', plan(1), () => content('ok'))
      await reply.say('Теперь сравню варианты: по цене, по срокам и по тому, насколько легко передумать.\n\n')
      await reply.use('update_plan', plan(2), () => content('ok'))
      await reply.say('Готово. Лучше всего выглядит **второй вариант**: он чуть дороже первого, зато не привязывает вас на год вперёд.')
      // The plan is closed after the final words, so this turn ends with a tool call and not with
      // text.
      await reply.use('update_plan', plan(3), () => content('ok'))
    },
  },
] satisfies Scene[]

/** Some twelve thousand letters: enough to scroll, to stop and to come back to. */
function longText(): string {
  // Eight chapters with four paragraphs each make 32 paragraphs; adding a title lengthens the text
  // by one more round of all four.
  const chapters = ['Утро', 'Дорога', 'Работа', 'Обед', 'Разговоры', 'Вечер', 'Дом', 'Сон']
  const paragraphs = [
    'Хороший день редко получается сам собой. Обычно за ним стоят две-три маленькие привычки, которые никто, кроме вас, не замечает: стакан воды до кофе, пять минут тишины, открытое окно.',
    'Важно не сделать всё сразу, а сохранить темп. Когда дел много, голова держит их в памяти и устаёт ещё до начала. Запишите их — и станет заметно легче: бумага помнит надёжнее и ничего не требует взамен.',
    'Попробуйте заметить, что даёт силы именно вам. Одному помогает прогулка, другому — беседа, третьему — полчаса с книгой. Универсального рецепта нет, но есть простой признак: после этого хочется продолжать.',
    'И ещё одно. Если что-то не получилось, это тоже сведения. Отметьте, что помешало, поменяйте одну деталь и попробуйте завтра снова. Маленькие правки складываются в большие перемены быстрее, чем кажется.',
  ]
  // Each chapter starts one paragraph further: the first runs 1, 2, 3, 4 and the second 2, 3, 4,
  // 1, so neighbours differ, and the fifth repeats the order of the first. The remainder stays
  // inside the list, so the fallback to `paragraph` only satisfies the type.
  return `# Как устроен хороший день\n\n${chapters.map((title, index) => `## ${index + 1}. ${title}\n\n${paragraphs.map((paragraph, order) => paragraphs[(order + index) % paragraphs.length] ?? paragraph).join('\n\n')}`).join('\n\n')}`
}
