/**
 * Settings for the i18n module, with Russian as default and fallback. Each name here stands for
 * one JSON file per locale, so a new one needs a file under both `ru` and `en`.
 */
export const CATALOGS = ['common', 'home', 'composer', 'sidebar', 'settings', 'auth', 'feed', 'cards', 'panel', 'gallery', 'editor', 'pages', 'desktop'] as const

// The Linux texts come last: their keys replace the same ones of `desktop`.
const isLinuxBuild = (process.env.VESK_TARGET ?? 'linux') === 'linux'
/**
 * An unset `VESK_TARGET` counts as Linux too.
 */
const namespaces = isLinuxBuild ? [...CATALOGS, 'desktop-linux'] : CATALOGS
/**
 * Keeps the order of the names, on which the replacing of keys depends: on Linux
 * `ru/desktop-linux.json` comes last.
 */
const files = (locale: string) => namespaces.map((name) => `${locale}/${name}.json`)

export const i18n = {
  strategy: 'no_prefix' as const,
  defaultLocale: 'ru' as const,
  restructureDir: 'app',
  langDir: 'locales',
  vueI18n: 'i18n.config.ts',
  // The build compiles the catalogs.
  bundle: { dropMessageCompiler: true },
  locales: [
    { code: 'ru' as const, language: 'ru-RU', name: 'Русский', files: files('ru') },
    { code: 'en' as const, language: 'en-US', name: 'English', files: files('en') },
  ],
  detectBrowserLanguage: {
    useCookie: true, cookieKey: 'vesk_locale', cookieSecure: true, cookieCrossOrigin: false,
    fallbackLocale: 'ru', redirectOn: 'root' as const,
  },
}
