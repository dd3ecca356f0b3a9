/*
 * Answers requests for calculations and documents with files built from fixed content. The
 * calculation stores a CSV inside its tool call; the spreadsheet, the contract and the report all
 * go through `share`, which stores the file for the chat and names its version. No version counter
 * is kept: `versionsOf` counts the files already stored, so each stored copy raises the next
 * number.
 */
import { fileRecord, files, storeFile } from '../../areas/files.ts'
import { content, type Place, type Scene } from '../scene.ts'

/**
 * The CSV and the spreadsheet are both made from these rows. The last column adds up to 42,000 +
 * 27,500 + 21,300 = 90,800, a sum written out by hand in the calculation scene, so a change here
 * needs one there.
 */
const ROWS = [['Статья', 'План, ₽', 'Факт, ₽'], ['Аренда', 42_000, 42_000], ['Реклама', 30_000, 27_500], ['Материалы', 18_000, 21_300]]

/** A document that is asked for again becomes its next version. */
export default [
  {
    when: /посчитай|построй график|python|chart/i,
    play: async (reply, { service }) => {
      const code = 'rows = {"Аренда": 42000, "Реклама": 27500, "Материалы": 21300}\nprint("Всего:", sum(rows.values()))'
      // The code is only shown as the tool's input; the callback supplies the printed result and
      // the file.
      await reply.use('execute_python', { code }, () => content('Всего: 90800', { type: 'file', file: fileRecord(storeFile(service, 'расходы.csv', 'text/csv', ROWS.map((row) => row.join(';')).join('\n'))) }))
      await reply.say('Всего потрачено **90 800 ₽**. Реклама вышла дешевле плана, материалы — чуть дороже.')
    },
  },
  {
    when: /таблиц|excel|xlsx|spreadsheet/i,
    play: async (reply, place) => {
      // The library is loaded when the scene plays, so the other scenes do not wait for it.
      const { utils, write } = await import('@e965/xlsx')
      const book = utils.book_new(utils.aoa_to_sheet(ROWS), 'Расходы')
      await share(reply, place, 'расходы.xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet', write(book, { type: 'buffer', bookType: 'xlsx' }) as Buffer)
    },
  },
  {
    when: /word|docx|договор|письмо в файл/i,
    play: async (reply, place) => {
      const { Document, HeadingLevel, Packer, Paragraph } = await import('docx')
      const children = [
        new Paragraph({ text: 'Договор аренды велосипеда', heading: HeadingLevel.HEADING_1 }),
        new Paragraph('Арендатор берёт велосипед на три дня и возвращает его чистым.'),
        new Paragraph('Залог возвращается в день сдачи.'),
      ]
      await share(reply, place, 'договор.docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document', await Packer.toBuffer(new Document({ sections: [{ children }] })))
    },
  },
  {
    when: /документ|отч[её]т|конспект|document|report/i,
    // The text is built before `share` stores anything, so it counts earlier reports only: the
    // first says 60 %, the second 70 %.
    play: (reply, place) => share(reply, place, 'отчёт.md', 'text/markdown', `# Отчёт за неделю\n\nСделано главное: макеты согласованы, тексты вычитаны.\n\n| Задача | Готово |\n| :--- | ---: |\n| Макеты | 100 % |\n| Тексты | ${60 + versionsOf(place, 'отчёт.md') * 10} % |\n`),
  },
] satisfies Scene[]

async function share(reply: Parameters<Scene['play']>[0], place: Place, path: string, type: string, bytes: Uint8Array | string) {
  // Counted before the callback stores the new file; counted after it, the first document would
  // already be called version 2.
  const version = versionsOf(place, path) + 1
  // Passing `chat_id` is what lets `versionsOf` find this file next time.
  await reply.use('share_file', { path }, () => content({ type: 'file', file: { ...fileRecord(storeFile(place.service, path, type, bytes, { chat_id: place.chat.id })), artifact: { path, version } } }))
  await reply.say(version === 1 ? 'Документ готов. Скажите, что поправить, — сделаю новую версию.' : `Обновил документ, это уже версия ${version}.`, version === 1 ? 'The document is ready. Tell me what to change.' : `The document is updated: version ${version}.`)
}

function versionsOf({ service, chat }: Place, path: string): number {
  // Both chat and name must match, so the same name in another chat starts again from version 1.
  return files(service).filter((file) => file.chat_id === chat.id && file.name === path).length
}
