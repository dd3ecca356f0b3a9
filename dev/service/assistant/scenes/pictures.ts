/*
 * Answers requests for pictures and videos. Pictures are painted by `paintLandscape` and stored
 * inside the tool's callback, whose content carries the file record. Removing a background first
 * needs a picture from the chat, which `lastPicture` looks for in the turns. A video is not made
 * here: the scene creates a request and leaves it for the user to confirm.
 */
import { fileRecord, storeFile } from '../../areas/files.ts'
import { createVideoRequest } from '../../areas/videos.ts'
import { paintLandscape } from '../../pictures.ts'
import type { Item } from '../../turns.ts'
import { content, type Place, type Scene } from '../scene.ts'

export default [
  {
    when: /(убери|удали|вырежи).*фон|remove the background/i,
    play: async (reply, place) => {
      const image = lastPicture(place)
      if (!image) return reply.say('Пришлите картинку — и я аккуратно уберу с неё фон.', 'Send me a picture, and I will cut out its background.')
      // The found picture's bytes are not read: its name goes to the painter, and the result is a
      // new 768 by 768 file.
      await reply.use('remove_background', { image: image.id }, () => content({ type: 'file', file: fileRecord(storeFile(place.service, 'без-фона.png', 'image/png', paintLandscape(image.name, 768, 768, { withoutSky: true }))) }))
      await reply.say('Готово: фон прозрачный, края ровные.', 'Done: the background is transparent now.')
    },
  },
  {
    when: /видео|ролик|анимаци|video|clip/i,
    play: async (reply, { service, chat }) => {
      const prompt = 'Солнце медленно поднимается над холмами, камера плавно движется вперёд'
      await reply.use('request_video', { prompt, aspect: 'horizontal' }, () => content(`VIDEO REQUEST ${createVideoRequest(service, chat.id, prompt).id} awaits the user's confirmation`))
      await reply.say('Подготовил запрос на видео. Посмотрите, всё ли вам нравится, — сниму, когда подтвердите.', 'The video request is ready. Have a look; I will film it once you confirm.')
    },
  },
  {
    when: /нарису|картин|изображени|иллюстраци|draw|picture|image/i,
    play: async (reply, { service }) => {
      // Drops everything up to and including the verb: «Пожалуйста, нарисуй кота» leaves «кота». A
      // bare «нарисуй» leaves nothing and gets the sunset; a question without these verbs is used
      // whole.
      const prompt = reply.question.replace(/^.*?(нарисуй|нарисовать|draw)\s*/i, '') || 'закат над холмами'
      // Vertical is tested first, so it wins when a question names both shapes; with neither named
      // the picture is horizontal.
      const aspect = /вертикал|телефон|portrait/i.test(reply.question) ? 'vertical' : /квадрат|square/i.test(reply.question) ? 'square' : 'horizontal'
      const [width, height] = { vertical: [640, 960], square: [768, 768], horizontal: [960, 640] }[aspect]
      const count = /две|два|2|two/i.test(reply.question) ? 2 : 1
      for (let number = 1; number <= count; number++) {
        // The number goes into the file name and into the painter's text, so two pictures of one
        // prompt differ in both.
        await reply.use('generate_image', { prompt, aspect }, () => content({ type: 'file', file: fileRecord(storeFile(service, `картинка-${number}.png`, 'image/png', paintLandscape(`${prompt} ${number}`, width, height))) }))
      }
      await reply.say('Вот что получилось. Могу сделать теплее по цвету, поменять время суток или убрать фон.', 'Here it is. I can make the colours warmer, change the time of day or remove the background.')
    },
  },
] satisfies Scene[]

function lastPicture({ chat }: Place): { id: number; name: string } | undefined {
  // Turns keep their order, and within a turn the input comes before the output and the partial
  // output, which `findLast` below relies on.
  const items = chat.turns.flatMap(({ input, output, partial_output: partial }) => [...input, ...output, ...partial])
  const files = items.flatMap((item): Item[] => {
    const output = (item.tool_call as { output?: { content?: Item[] } } | undefined)?.output
    // A tool call with output is replaced by the content of that output, where generated pictures
    // lie; other items stand for themselves, such as a picture sent by the user.
    return output?.content ?? [item]
  }).flatMap((item) => item.file ? [item.file as { id: number; name: string; mime_type: string }] : [])
  // Searching from the end gives the latest image; files of other types are passed over, and
  // without an image the result is `undefined`.
  return files.findLast(({ mime_type: type }) => type.startsWith('image/'))
}
