/*
 * Answers questions about meetings, news and travel from fixed sources. The calendar and the
 * search go through tool calls, while the news adds its search results to the reply directly. News
 * and search share `RESULTS`, and the bracketed numbers in their texts point into that list by
 * position.
 */
import { content, type Scene } from '../scene.ts'

/**
 * The order matters: [1] in the texts below is the first entry, [2] the second and [3] the third.
 * Moving or removing an entry would leave the sentences pointing at the wrong page.
 */
const RESULTS = [
  { url: 'https://www.walks.example/karelia/kizhi', title: 'Кижи: как добраться и что посмотреть за день', snippet: 'Метеор из Петрозаводска идёт час с четвертью…' },
  { url: 'https://travel.example/ru/ruskeala', title: 'Рускеала: мраморный каньон и ретропоезд', snippet: 'Лучшее время — раннее утро буднего дня…' },
  { url: 'https://weather.example/climate/karelia-july', title: 'Погода в Карелии в июле', snippet: 'Днём 18–24 °C, ночи светлые и прохладные…' },
]

export default [
  {
    when: /календар|встреч|calendar|meeting/i,
    play: async (reply) => {
      // The closing words repeat these two events by hand, so the times and names have to be
      // changed in both places.
      await reply.use('mcp_3f9a1c07_list_events', { day: 'today', _intent: 'Смотрю встречи на сегодня' }, () => content('10:00 Планёрка\n15:30 Звонок с Ольгой'))
      await reply.say('Сегодня у вас две встречи: в 10:00 планёрка и в 15:30 звонок с Ольгой. Между ними почти пять часов — хорошее время для главного дела.', 'You have two meetings today: a stand-up at 10:00 and a call with Olga at 15:30.')
    },
  },
  {
    when: /новост|news/i,
    play: async (reply) => {
      // The sources are added before the text that cites them, and `citations` is drawn from the
      // same list to keep the numbering equal.
      reply.add({ type: 'custom', custom: { from: 'perplexity', content: { search_results: RESULTS, citations: RESULTS.map(({ url }) => url), images: [] } } })
      await reply.say('Коротко о главном:\n\n- В Карелии открыли новый пеший маршрут к водопаду[1].\n- Ретропоезд до Рускеалы пустили ежедневно[2].\n- Июль обещают тёплым и без затяжных дождей[3].')
    },
  },
  {
    when: /найди|поищи|погод|search|look up/i,
    play: async (reply) => {
      await reply.think('**Ищу свежие источники**\n\nНужны расписание, время в пути и погода — проверю по нескольким сайтам.')
      // The result has two parts: a line of text and a `search` object with pages, citations and
      // images. Each image's three addresses are built from one short name.
      await reply.use('web_search', { query: 'Карелия маршрут на три дня июль' }, () => content(
        'Найдено 3 страницы',
        {
          type: 'search',
          search: {
            results: RESULTS, citations: RESULTS.map(({ url }) => url),
            images: ['kizhi', 'ruskeala', 'ladoga'].map((name) => ({ image_url: `https://photos.example/${name}-small.jpg`, source_url: `https://photos.example/${name}.jpg`, origin_url: `https://photos.example/${name}`, title: 'photos.example', width: 960, height: 640 })),
          },
        },
      ))
      // The page read is the first search result, so the travel time in this text belongs with
      // citation [1].
      await reply.use('read_webpage', { url: RESULTS[0]!.url }, () => content('Метеоры до острова Кижи ходят с середины мая до октября. В пути 1 час 15 минут.'))
      // This reading fails on purpose by throwing inside the callback. The scene counts on going
      // on afterwards: its last sentence admits that one timetable did not open.
      await reply.use('read_webpage', { url: 'https://old-timetable.example/ferry' }, () => { throw new Error('Страница не отвечает') })
      await reply.say('За три дня в Карелии можно спокойно увидеть главное.\n\n- **День 1.** Петрозаводск и остров Кижи: метеор идёт час с четвертью[1].\n- **День 2.** Рускеала — приезжайте к открытию, пока нет экскурсий[2].\n- **День 3.** Ладожские шхеры на лодке.\n\nВ июле днём обычно 18–24 °C, но вечером пригодится тёплая кофта[3]. Одно расписание не открылось, поэтому время парома стоит уточнить перед поездкой.')
    },
  },
] satisfies Scene[]
