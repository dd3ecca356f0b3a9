/*
 * Puts a tool call into Russian words, once as a step that was done and once as one that failed.
 * Titles are looked up by canonical name, so tab tools share those of the browser tools, while
 * failure verbs are looked up by the name as given. Both paths take the object of the call from
 * its arguments, and both word a search in documents through the same helper. The result text only
 * decides which kind of failure is told; it is never shown itself.
 */
import { readableQuery } from '~/utils/devices/readable-query'
import { commandHeadline, documentQuery, textArgument, toolIntent, toolTarget, type ToolArguments } from '~/utils/devices/tool-arguments'
import { isPolicyBlocked, isUnanswered, isUserRefusal } from '~/utils/devices/tool-failures'
import { canonicalToolName } from '~/utils/devices/tools'

/** What a step did, in the past tense. */
export function toolStepTitle(tool: string, args: ToolArguments): string {
  // An unknown tool gets the general title, so a new tool still shows as a step before it has
  // words here.
  const title = TITLES.get(canonicalToolName(tool)) ?? 'Работа с проектом'
  return typeof title === 'string' ? title : title(toolTarget(tool, args), args)
}

/** Why a step did nothing. */
export function toolOutcomeText(tool: string, args: ToolArguments, result: string | null | undefined): string {
  const action = actionOf(tool, args)
  // The three checks look at how the result begins and name the action even when the call has an
  // intent.
  if (isPolicyBlocked(result)) return `Нужно разрешение: ${action}`
  if (isUserRefusal(result)) return `Отклонено: ${action}`
  if (isUnanswered(result)) return `Нет ответа на запрос: ${action}`
  const intent = toolIntent(args)
  // The intent is quoted because it is the assistant's own phrase and needn't fit the grammar
  // after «Не удалось».
  return intent ? `Не получилось: «${intent}»` : `Не удалось ${action}`
}

/**
 * Fixed words, or a function for titles that depend on the arguments; it gets the target already
 * read as a string, empty when there is none.
 */
type Title = string | ((target: string, args: ToolArguments) => string)

/**
 * A map finds only the keys listed here, whereas a plain object would also answer to inherited
 * names such as `toString`.
 */
const TITLES = new Map<string, Title>(Object.entries({
  // A call without a path has the target `.`, so it reads as the project's folder.
  list_dir: (target) => target === '.' ? 'Просмотрена папка проекта' : `Просмотрена папка ${target}`,
  read_file: withTarget('Прочитан ', 'Прочитан файл'),
  find_files: withTarget('Поиск файлов: ', 'Поиск файлов'),
  search_files: withTarget('Поиск по коду: ', 'Поиск по коду'),
  git_status: 'Статус git',
  git_diff: withTarget('Изменения git: ', 'Изменения git'),
  write_file: withTarget('Записан ', 'Записан файл'),
  edit_file: withTarget('Изменён ', 'Изменён файл'),
  run_command: (_, args) => {
    const headline = commandHeadline(args)
    // Arguments are untyped, so only a real `true` counts, not a string such as `"true"`.
    if (args?.background === true) return headline ? `Запущено в фоне: ${headline}` : 'Запущена фоновая задача'
    return headline ? `Команда: ${headline}` : 'Выполнена команда'
  },
  job_output: 'Вывод фоновой задачи',
  job_stop: 'Фоновая задача остановлена',
  job_list: 'Проверены фоновые задачи',
  share_port: (_, args) => typeof args?.port === 'number' ? `Открыт доступ к приложению на порту ${args.port}` : 'Открыт доступ к приложению',
  import_file: (target) => target ? `Файл ${target} приложен к чату` : 'Файл приложен к чату',
  view_image: withTarget('Просмотрена картинка ', 'Просмотрена картинка'),
  read_folder_document: (target, args) => {
    // Title functions aren't told the tool's name, so it is repeated here for the helper that
    // checks it.
    const search = documentSearch('read_folder_document', args)
    if (search) return `Поиск ${search}`
    return target ? `Прочитан документ ${target}` : 'Прочитан документ'
  },
  save_to_folder: withTarget('Сохранён ', 'Файл сохранён в папку'),
  list_workspaces: 'Проверены подключённые папки',
  device_info: 'Сведения о компьютере',
  browser_open: withTarget('Открыта страница ', 'Открыта страница'),
  browser_screenshot: 'Скриншот страницы',
  browser_console: 'Проверена консоль страницы',
  browser_network: 'Проверены запросы страницы',
  browser_close: 'Страница закрыта',
  browser_snapshot: 'Прочитана страница',
  browser_click: 'Клик на странице',
  // Text of 60 characters stands whole; at 61 the first 60 are kept and an ellipsis follows. Empty
  // text means that the field was cleared.
  browser_type: (text) => text ? `Введено «${text.length > 60 ? `${text.slice(0, 60)}…` : text}»` : 'Очищено поле',
  browser_press: withTarget('Нажато ', 'Нажата клавиша'),
  browser_scroll: 'Прокрутка страницы',
  browser_eval: 'Выполнен код на странице',
  tab_list: 'Просмотрены вкладки',
  // The flags come before the address: a call with both `back` and `url` is told as going back.
  tab_navigate: (target, args) => {
    if (args?.back === true) return 'Назад на вкладке'
    if (args?.forward === true) return 'Вперёд на вкладке'
    if (args?.reload === true) return 'Страница обновлена'
    return target ? `Переход на ${target}` : 'Переход на вкладке'
  },
  tab_select: 'Выбрано в списке',
  tab_drag: 'Перетаскивание на странице',
  tab_upload: 'Файл загружен на страницу',
  tab_download: 'Файл скачан в чат',
  tab_save: 'Страница сохранена в чат',
  tab_wait: 'Ожидание на странице',
} satisfies Record<string, Title>))

/** What failed to happen. Tools of the user's tabs have no verbs of their own. */
const TOOL_VERBS = new Map(Object.entries({
  list_dir: 'просмотреть папку',
  read_file: 'прочитать',
  find_files: 'найти файлы',
  search_files: 'найти',
  git_status: 'получить статус git',
  git_diff: 'получить изменения git',
  write_file: 'записать',
  edit_file: 'изменить',
  run_command: 'выполнить',
  job_output: 'получить вывод фоновой задачи',
  job_stop: 'остановить фоновую задачу',
  job_list: 'проверить фоновые задачи',
  share_port: 'открыть доступ к приложению',
  import_file: 'приложить к чату',
  view_image: 'посмотреть картинку',
  read_folder_document: 'прочитать документ',
  save_to_folder: 'сохранить',
  list_workspaces: 'проверить подключённые папки',
  device_info: 'получить сведения о компьютере',
  browser_open: 'открыть страницу',
  browser_screenshot: 'снять скриншот',
  browser_console: 'прочитать консоль страницы',
  browser_network: 'проверить запросы страницы',
  browser_close: 'закрыть страницу',
}))

/**
 * The action in the infinitive, to follow «Не удалось» or a colon.
 */
function actionOf(tool: string, args: ToolArguments): string {
  const search = documentSearch(tool, args)
  if (search) return `найти ${search}`
  // A command is named by its short headline, so `cd app && make build` reads as «выполнить make
  // build».
  const object = tool === 'run_command' ? commandHeadline(args) : toolTarget(tool, args)
  // The given name is used without its alias, so `tab_open` falls to the general verb. Trimming
  // removes the space that an empty object leaves.
  return `${TOOL_VERBS.get(tool) ?? 'выполнить действие'} ${object}`.trim()
}

/**
 * Makes a title function that appends the target, or gives the bare words when there is none, so
 * that no title ends in a dangling space.
 */
function withTarget(title: string, bare: string) {
  return (target: string) => target ? title + target : bare
}

/**
 * The extension alone tells a document from a folder, in any case: `report.PDF` is a document,
 * `docs/` is not.
 */
const DOCUMENT = /\.(?:pdf|docx|docm|dotx|xlsx|xlsm|xltx|xltm|xls|xlt|xlsb|ods|fods|csv|tsv)$/i

/** What a search in documents looked for and where; empty when a document was only read. */
function documentSearch(tool: string, args: ToolArguments): string {
  const query = documentQuery(tool, args)
  if (!query) return ''
  const path = textArgument(args, 'path')
  // `docs/` loses its final slash and reads «в документах docs»; an empty path, `.` and `./` mean
  // the whole folder.
  const place = ['', '.', './'].includes(path) ? 'в документах папки' : DOCUMENT.test(path) ? `в ${path}` : `в документах ${path.replace(/\/+$/, '')}`
  // Alternatives come back already joined by `» или «`, so the outer quotes complete them:
  // `договор|контракт` becomes «договор» или «контракт».
  return `«${readableQuery(query)}» ${place}`
}
