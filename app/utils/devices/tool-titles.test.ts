/*
 * Pins the words that tool calls get in the interface: the headline of a command, the title of a
 * step, the reason of a failure and the diff of a written file. The rows hand tool names,
 * arguments and result texts straight to the functions, with no mocks or shared state.
 */
import { expect, test } from 'vitest'
import { commandHeadline, toolIntent } from './tool-arguments'
import { toolDiffText } from './tool-diff'
import { isDeviceOfflineError, isUserRefusal } from './tool-failures'
import { toolOutcomeText, toolStepTitle } from './tool-titles'
import { canonicalToolName, DEVICE_TOOLS, isDeviceTool } from './tools'

test('the interface knows its own list of tools', () => {
  // The number has to follow the set whenever a tool is added or removed.
  expect(DEVICE_TOOLS.size).toBe(51)
  expect(['share_port', 'checkpoint_list', '', undefined].map(isDeviceTool)).toEqual([true, false, false, false])
  expect(['tab_read', 'tab_navigate'].map(canonicalToolName)).toEqual(['browser_snapshot', 'tab_navigate'])
})

// A leading change of folder is skipped, on its own line or before `&&`, unless the command does
// nothing else. A long command is cut to 60 characters, the ellipsis included.
test.each([
  [{ reason: 'Собираю проект. Потом запущу тесты.', command: 'make' }, 'Собираю проект'],
  [{ command: 'cd app && make build && make test' }, 'make build'],
  [{ command: 'cd /srv\nls -la | head' }, 'ls -la'],
  [{ command: 'cd "a b" && cd c&&make' }, 'make'],
  [{ command: 'cd build' }, 'cd build'],
  [{ command: 'x'.repeat(100) }, `${'x'.repeat(59)}…`],
  [undefined, ''],
])('a command is headed by what it is for or runs first: %o', (args, headline) => {
  expect(commandHeadline(args)).toBe(headline)
})

// Titles go by the canonical name but verbs by the given one, so `tab_open` has the title of
// `browser_open` and only a general failure text. A port given as a string isn't shown, and
// `toString` must get the general words, not an inherited property. Typed text is cut at 60
// characters in the title but not in the failure.
test.each([
  ['list_dir', {}, 'Просмотрена папка проекта', 'Не удалось просмотреть папку .'],
  ['tab_open', { url: 'https://a.ru' }, 'Открыта страница https://a.ru', 'Не удалось выполнить действие https://a.ru'],
  ['run_command', { command: 'make', background: true }, 'Запущено в фоне: make', 'Не удалось выполнить make'],
  ['share_port', { port: '3000' }, 'Открыт доступ к приложению', 'Не удалось открыть доступ к приложению'],
  ['read_folder_document', { path: 'docs/', query: 'договор|контракт' }, 'Поиск «договор» или «контракт» в документах docs', 'Не удалось найти «договор» или «контракт» в документах docs'],
  ['read_folder_document', { path: 'report.PDF', query: 'итог' }, 'Поиск «итог» в report.PDF', 'Не удалось найти «итог» в report.PDF'],
  ['read_folder_document', { path: 7 }, 'Прочитан документ', 'Не удалось прочитать документ'],
  ['browser_type', { text: 'я'.repeat(61) }, `Введено «${'я'.repeat(60)}…»`, `Не удалось выполнить действие ${'я'.repeat(61)}`],
  ['tab_navigate', { reload: true }, 'Страница обновлена', 'Не удалось выполнить действие'],
  ['toString', null, 'Работа с проектом', 'Не удалось выполнить действие'],
])('%s with %o reads as a step that was done, and as one that failed', (tool, args, title, outcome) => {
  expect(toolStepTitle(tool, args)).toBe(title)
  expect(toolOutcomeText(tool, args, 'exit 1')).toBe(outcome)
})

// The intent shows only when the result tells of no missing permission, refusal or silence; those
// cases name the action instead.
test.each([
  ['[approval_required] спросите', 'Нужно разрешение: прочитать a.txt'],
  ['[policy_denied]', 'Нужно разрешение: прочитать a.txt'],
  ['Пользователь отказал', 'Отклонено: прочитать a.txt'],
  ['Пользователь не ответил', 'Нет ответа на запрос: прочитать a.txt'],
  [undefined, 'Не получилось: «Проверяю сборку»'],
])('a call that failed with %s says why', (result, outcome) => {
  const args = { path: 'a.txt', intent: ' Проверяю\n сборку...' }
  expect(toolOutcomeText('read_file', args, result)).toBe(outcome)
  expect(toolIntent(args)).toBe('Проверяю сборку')
})

test('only a text about an unreachable device counts as one', () => {
  expect(['Устройство пользователя недоступно', 'x device_offline', 'устройства отключены'].map(isDeviceOfflineError)).toEqual([true, true, true])
  expect(['устройство выключено', '', undefined].map(isDeviceOfflineError)).toEqual([false, false, false])
  // The refusal has to open the text, so a single leading space is enough to miss it.
  expect(isUserRefusal(' Пользователь отказал')).toBe(false)
})

// A blank `diff` falls back to the arguments, and a missing path leaves out the header. A `diff`
// field keeps its final line break, while a result that is itself a diff is trimmed. Tools that
// don't write yield nothing, even if their result looks like a diff.
test.each([
  ['edit_file', { path: 'a.txt', oldString: 'x\n', newString: 'y' }, undefined, '--- a/a.txt\n+++ b/a.txt\n-x\n+y'],
  ['edit_file', { newString: 'y\n\nz' }, '{"diff":" "}', '+y\n+\n+z'],
  ['write_file', { path: 'a.txt', content: 'x' }, '{"diff":"@@ 1\\n"}', '@@ 1\n'],
  ['write_file', { path: 'a.txt', content: 'x' }, ' diff --git a b\n', 'diff --git a b'],
  ['write_file', { path: 'a.txt', content: '' }, 'null', undefined],
  ['read_file', { path: 'a.txt' }, '--- a', undefined],
])('%s of %o that answered %s shows what changed', (tool, args, result, diff) => {
  expect(toolDiffText(tool, args, result)).toBe(diff)
})
