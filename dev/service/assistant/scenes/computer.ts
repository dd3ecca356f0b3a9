/*
 * Plays the assistant's answers about a connected folder. Each scene takes what it needs from the
 * wording of the question: `pathIn` finds a file name, `quoted` finds the texts to write, replace,
 * run or search for. These go to `useDevice` as tool parameters, one call after another, and a
 * falsy result turns the closing words into an admission of failure. The last scene touches no
 * device and explains how to connect a folder.
 */
import { hasFolder, useDevice } from '../device-tools.ts'
import type { Scene } from '../scene.ts'

/**
 * The extension has to begin with a small Latin letter and may have eight characters at most,
 * while the name may use letters of any alphabet. There is no `g` flag, so repeated `test` calls
 * in `quoted` keep no position between them.
 */
const PATH = /[\p{L}\p{N}_./-]*[\p{L}\p{N}_-]\.[a-z]\w{0,7}\b/u
/** Texts in quotes or backticks, in their order. */
const QUOTED = /«([^»]+)»|"([^"]+)"|`([^`]+)`/g

/** Asked about a connected folder, the assistant really works in it. */
export default [
  {
    when: /(замени|поменяй|replace)\s+(«|"|`)/i,
    fits: hasFolder,
    // The first quoted text is the old one and the second the new one: «молоко» and then «хлеб»
    // turns milk into bread. A file name in backticks does not shift this order, because `quoted`
    // leaves bare paths out.
    play: async (reply, place) => {
      const path = pathIn(reply.question)
      const [oldString = '', newString = ''] = quoted(reply.question)
      const file = await useDevice(reply, place, 'read_file', { path })
      // The edit is tried only after a successful read; a failed read leaves `edited` falsy and
      // leads to the same refusal as a failed edit.
      const edited = file && await useDevice(reply, place, 'edit_file', { path, oldString, newString })
      await reply.say(edited ? `Заменил в \`${path}\`: было «${oldString}», стало «${newString}».` : `Не получилось изменить \`${path}\`: файл остался прежним.`)
    },
  },
  {
    when: /(добавь|допиши|запиши|создай|измени|исправь|add|write|create|change)[^]*(файл|папк|\.[a-z]\w{0,7}\b|file|folder)/i,
    fits: hasFolder,
    // `write_file` takes the whole content, so adding a line means reading the old text and
    // sending it back with the line at its end.
    play: async (reply, place) => {
      const path = pathIn(reply.question)
      const [line = 'Эту строку добавил ассистент.'] = quoted(reply.question)
      await reply.think('**Смотрю, что уже есть**\n\nСначала проверю папку, чтобы ничего не затереть.')
      const listed = await useDevice(reply, place, 'list_dir', {})
      const isThere = listed?.entries.some((entry) => entry.path === path)
      const file = isThere ? await useDevice(reply, place, 'read_file', { path }) : undefined
      // Ends the old text with a line break if it has none: both «молоко» and «молоко\n» become
      // «молоко\n», so the new line never sticks to the last one.
      const before = file?.content.replace(/\n?$/, '\n') ?? ''
      // A listed file that could not be read is not written, since its text would be replaced by
      // the new line alone.
      const written = (!isThere || file) && await useDevice(reply, place, 'write_file', { path, content: `${before}${line}\n`, createDirs: true })
      if (!written) return reply.say(`Файл \`${path}\` остался без изменений.`, `\`${path}\` is unchanged.`)
      await reply.say(isThere ? `Готово: в \`${path}\` появилась строка «${line}». Если передумаете, изменения этого ответа можно откатить.` : `Создал \`${path}\`, внутри строка «${line}».`, `Done: \`${path}\` now has the line “${line}”.`)
    },
  },
  {
    when: /(запусти|выполни|run)[^]*`/i,
    fits: hasFolder,
    play: async (reply, place) => {
      const [command = 'ls'] = quoted(reply.question)
      // Spreading `false` adds no key, so an option is sent only when the question asks for it.
      const options = {
        ...(/в фоне|background/i.test(reply.question) && { background: true }),
        ...(/без песочницы|unsandboxed/i.test(reply.question) && { sandbox: false }),
        ...(/администратор|admin/i.test(reply.question) && { elevation: true }),
      }
      const ended = await useDevice(reply, place, 'run_command', { command, reason: 'Выполняю вашу команду', ...options })
      if (!ended) return reply.say('Команда не выполнилась: подробности видны в шаге выше.', 'The command did not run: the step above tells why.')
      // A background job is answered before the output and exit code are looked at.
      if (ended.job) return reply.say(`Команда работает в фоне. Её можно остановить в любой момент.`, 'The command runs in the background. You can stop it at any time.')
      // Errors are shown only when the command printed nothing to its standard output.
      const output = (ended.stdout || ended.stderr).trim()
      await reply.say(`Команда завершилась с кодом ${ended.exitCode}.${output ? `\n\n\`\`\`\n${output.slice(0, 2000)}\n\`\`\`` : ''}`)
    },
  },
  {
    when: /(открой|посмотри|open)[^]*https?:\/\//i,
    fits: hasFolder,
    play: async (reply, place) => {
      // A closing quote or bracket ends the address, so one written inside them comes out without
      // them.
      const url = reply.question.match(/https?:\/\/[^\s»")]+/)![0]
      const opened = await useDevice(reply, place, 'browser_open', { url })
      if (opened) {
        await useDevice(reply, place, 'browser_snapshot', {})
        await useDevice(reply, place, 'browser_screenshot', {})
      }
      await reply.say(opened ? 'Страница открыта, вот что на ней видно.' : 'Страница не открылась.')
    },
  },
  {
    when: /папк|проект|файл|folder|project|files/i,
    fits: hasFolder,
    // The folder is listed even when a search was made. A search that returned, even with no
    // matches, decides the answer; without a pattern or after a failed search the listing does.
    play: async (reply, place) => {
      const [pattern] = quoted(reply.question)
      const found = pattern ? await useDevice(reply, place, 'search_files', { pattern }) : undefined
      const listed = await useDevice(reply, place, 'list_dir', { depth: 2 })
      if (found) return reply.say(found.matches.length ? `Нашёл «${pattern}»:\n\n${found.matches.slice(0, 10).map(({ path, line, text }) => `- \`${path}\`, строка ${line}: ${text.trim()}`).join('\n')}` : `«${pattern}» в папке не встречается.`)
      // An empty folder gives an empty string and a failed listing gives `undefined`; both are
      // falsy and share one sentence below.
      const names = listed?.entries.slice(0, 12).map(({ path, type }) => `- \`${path}${type === 'dir' ? '/' : ''}\``).join('\n')
      await reply.say(names ? `Вот что лежит в папке:\n\n${names}` : 'Папка пуста или недоступна.')
    },
  },
  {
    when: /(в|из) (моей |этой )?папк[еиу]|на моём компьютере|in my folder/i,
    play: (reply) => reply.say('Подключите папку: значок устройства рядом с полем ввода → «Добавить папку». После этого я смогу читать и менять файлы в ней — и любое изменение можно будет откатить.', 'Connect a folder first: press the device icon next to the message field. Then I can read and change its files, and every change can be taken back.'),
  },
] satisfies Scene[]

function pathIn(question: string): string {
  return question.match(PATH)?.[0] ?? 'заметки.md'
}

function quoted(question: string): string[] {
  // Only one of the three groups is filled in each match. A path without spaces is dropped, being
  // the target and not the text: `список.md` with «купить хлеб» leaves just «купить хлеб», whereas
  // «см. a.md завтра» stays because of its spaces.
  return [...question.matchAll(QUOTED)].map(([, guillemets, quotes, backticks]) => guillemets ?? quotes ?? backticks ?? '').filter((text) => !PATH.test(text) || text.includes(' '))
}
