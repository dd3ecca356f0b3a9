/*
 * Checks the message catalogs as files and as a user sees them. The first tests flatten each
 * catalog to dotted keys, then compare the two languages, the keys named in the source and the
 * Linux replacements. The last group builds a real translator for a target and reads finished
 * texts from it. Faults are gathered into arrays and compared with an empty one, so that one run
 * reports them all.
 */
import { globSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { createParser } from '@intlify/message-compiler'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { createI18n } from 'vue-i18n'
import options from '../i18n.config'
import { CATALOGS } from '../utils/shell/i18n-settings'

type Messages = { [key: string]: string | Messages }
type Locale = 'ru' | 'en'

const LOCALES: Locale[] = ['ru', 'en']
/**
 * How many forms a counted message needs: Russian tells 1, 2 and 5 apart, English only one from
 * many.
 */
const FORMS = { ru: 3, en: 2 }
// Russian shortens the counted word here, and the short word has one form.
const SHORTENED_IN_RUSSIAN = ['editor.assistant.prompt.chars', 'gallery.fields.count']

const readCatalog = (file: string) => JSON.parse(readFileSync(new URL(file, import.meta.url), 'utf8')) as Messages

describe.each([...CATALOGS, 'desktop-linux'])('%s', (namespace) => {
  const [russian, english] = LOCALES.map((locale) => readCatalog(`${locale}/${namespace}.json`))

  test('holds the texts of its own namespace, in both languages', () => {
    expect(Object.keys(russian!)).toEqual([namespace === 'desktop-linux' ? 'desktop' : namespace])
    // Arrays are compared by position, so the keys must also stand in the same order in both
    // files.
    expect([...flatten(english!).keys()]).toEqual([...flatten(russian!).keys()])
  })

  test('every message can be read, and asks for the same values in both languages', () => {
    const faults: string[] = []
    const englishTexts = flatten(english!)
    for (const [key, russianText] of flatten(russian!)) {
      // A key without an English text is read as an empty string, which `describeMessage` reports
      // as having no text.
      const [ru, en] = [describeMessage(russianText), describeMessage(englishTexts.get(key) ?? '')]
      faults.push(...ru.errors.map((error) => `${key} (ru): ${error}`), ...en.errors.map((error) => `${key} (en): ${error}`))
      if (ru.placeholders.join() !== en.placeholders.join()) faults.push(`${key}: {${ru.placeholders}} in Russian, {${en.placeholders}} in English`)
      // Plural forms in one language are enough to demand them in both: three Russian forms beside
      // a single English one are a fault.
      const isPlural = ru.forms > 1 || en.forms > 1
      const russianForms = SHORTENED_IN_RUSSIAN.includes(key) ? 1 : FORMS.ru
      if (isPlural && (ru.forms !== russianForms || en.forms !== FORMS.en)) faults.push(`${key}: ${ru.forms} Russian and ${en.forms} English forms`)
    }
    expect(faults).toEqual([])
  })
})

test('every key that the interface asks for has a text', () => {
  const known = new Set(CATALOGS.flatMap((namespace) => [...flatten(readCatalog(`ru/${namespace}.json`)).keys()]))
  // Finds only whole literal keys in plain quotes, as in `t('home.title')` or
  // `keypath="home.title"`. A key put together at run time isn't matched, so this test says
  // nothing about it.
  const asked = new RegExp(`(?:\\bt\\(\\s*|keypath=)['"]((?:${CATALOGS.join('|')})\\.[\\w.]+)['"]`, 'g')
  // The address ends in a slash, so a relative file name can be appended to it directly.
  const app = fileURLToPath(new URL('..', import.meta.url))
  const missing = globSync('**/*.{ts,vue}', { cwd: app }).flatMap((file) =>
    [...readFileSync(app + file, 'utf8').matchAll(asked)].filter(([, key]) => !known.has(key!)).map(([, key]) => `${file}: ${key}`))
  expect(missing).toEqual([])
})

test('every Linux text replaces one of the desktop texts', () => {
  const desktopKeys = [...flatten(readCatalog('ru/desktop.json')).keys()]
  const linuxKeys = [...flatten(readCatalog('ru/desktop-linux.json')).keys()]
  // Desktop texts without a Linux counterpart are fine; a Linux key unknown to the desktop catalog
  // fails.
  expect(desktopKeys).toEqual(expect.arrayContaining(linuxKeys))
})

describe('as a user reads them', () => {
  afterEach(() => { vi.unstubAllEnvs() })

  test.each<[string, Locale, string, number, string]>([
    ['linux', 'ru', 'home.group.count', 1, '1 чат'],
    ['linux', 'ru', 'home.group.count', 22, '22 чата'],
    ['linux', 'en', 'home.group.count', 0, '0 chats'],
    ['linux', 'ru', 'composer.permission.batch', 21, 'Решение применится ко всем 21 запросу.'],
    ['linux', 'ru', 'desktop.files.showInFolder', 1, 'Показать в папке'],
    ['mac', 'ru', 'desktop.files.showInFolder', 1, 'Показать в Finder'],
    ['linux', 'en', 'feed.steps.lessThanSecond', 1, '<1s'],
    ['linux', 'ru', 'cards.games.series.played', 1, '1 партия'],
    ['linux', 'ru', 'cards.games.series.played', 3, '3 партии'],
    ['linux', 'ru', 'cards.games.series.played', 11, '11 партий'],
    ['linux', 'ru', 'cards.games.series.played', 122, '122 партии'],
    ['linux', 'en', 'cards.games.series.played', 0, '0 games'],
    ['linux', 'ru', 'cards.games.lines.check.0', 1, 'Шах!'],
    ['linux', 'en', 'gallery.fields.count', 2, '2 photos'],
    ['linux', 'ru', 'settings.appearance.caption.variants', 21, '21 оформление'],
    ['linux', 'ru', 'settings.sessions.confirmOthers', 21, 'Выйти на 21 устройстве?'],
    ['linux', 'ru', 'settings.sessions.confirmOthers', 11, 'Выйти на 11 устройствах?'],
  ])('%s, %s: %s for %i is "%s"', async (target, locale, key, count, text) => {
    // The number picks the form and also fills the count: 3 and 122 share a form, while 11 takes
    // another.
    const { t } = await translator(target, locale)
    expect(t(key, count)).toBe(text)
  })
})

/**
 * Joins nested names with dots and keeps file order: `{ home: { group: { count: 'x' } } }` gives
 * `home.group.count` with the text `x`.
 */
function flatten(messages: Messages, path = ''): Map<string, string> {
  return new Map(Object.entries(messages).flatMap(([name, message]) =>
    typeof message === 'string' ? [[path + name, message] as const] : [...flatten(message, `${path}${name}.`)]))
}

/**
 * Parses a message without throwing, since `onError` collects the syntax errors. A plural message
 * has `cases`; any other counts as one form. Placeholder names are made unique and sorted, so a
 * different word order in the two languages is no fault.
 */
function describeMessage(text: string) {
  const errors: string[] = text.trim() ? [] : ['has no text']
  const { body } = createParser({ onError: (error) => errors.push(error.message) }).parse(text)
  const forms = 'cases' in body ? body.cases : [body]
  const parts = forms.flatMap((form) => form.items)
  // A named placeholder carries its key as a string, a link to another message carries a node.
  if (parts.some((part) => 'key' in part && typeof part.key !== 'string')) errors.push("links to another message: write {'@'}")
  const names = parts.flatMap((part) => ('key' in part && typeof part.key === 'string' ? [part.key] : []))
  return { errors, forms: forms.length, placeholders: [...new Set(names)].sort() }
}

/** The texts of one build, merged in the order in which the interface loads them. */
async function translator(target: string, locale: Locale) {
  // The target must be set and the module cache dropped before the import; otherwise the settings
  // already loaded above would be reused.
  vi.stubEnv('VESK_TARGET', target)
  vi.resetModules()
  const { i18n } = await import('../utils/shell/i18n-settings')
  const { global } = createI18n({ legacy: false, locale, pluralRules: options.pluralRules })
  for (const { code, files } of i18n.locales) {
    // A later file replaces equal keys of an earlier one, so the order of `files` decides which
    // text wins.
    for (const file of files) global.mergeLocaleMessage(code, readCatalog(`${code}/${file.split('/').at(-1)}`))
  }
  return global
}
