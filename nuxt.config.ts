import { useNuxt } from 'nuxt/kit'
import { i18n } from './app/utils/shell/i18n-settings'
import { createCookieStore } from './app/utils/shell/cookie-store'
import { version } from './package.json'
import { noteFirstScreen } from './scripts/first-screen'

// Before all else in the page: the router and the texts already read cookies when they start.
const cookieScript = `(() => {
  const cookies = (${createCookieStore})(location.protocol, localStorage, sessionStorage, Date.now)
  if (cookies) Object.defineProperty(document, 'cookie', { get: cookies.read, set: cookies.write })
})()`

export default defineNuxtConfig({
  compatibilityDate: '2026-12-01',
  ssr: false,
  modules: ['@pinia/nuxt', '@nuxtjs/i18n', '@nuxt/ui'],

  // Only Vue's and Nuxt's own functions are imported by themselves; ours are imported by path.
  imports: { scan: false },
  components: { dirs: [] },

  // Written into the shell page. A build for a service names its addresses as NUXT_PUBLIC_API_URL and so on.
  runtimeConfig: {
    public: {
      veskDomain: '',
      apiUrl: '',
      storageUrl: '',
      externalUrl: '',
      chatUrl: '',
      webUrl: '',
      reverbKey: '',
      reverbHost: '',
      reverbPort: '443',
      reverbScheme: 'https',
      reverbPath: '/ws',
      appVersion: version,
      appTarget: process.env.VESK_TARGET ?? 'linux',
      codeBridgeEnabled: true,
      chatSearchEnabled: true,
      balanceEnabled: true,
      agentApiUrl: '',
      agentApiDocsUrl: '',
      downloadsUrl: '',
      codeReleaseChannel: 'prod',
      // An outside page where a person answers; without one the interface offers no support link.
      supportUrl: '',
    },
  },

  app: {
    head: {
      charset: 'utf-8',
      viewport: 'width=device-width,initial-scale=1',
      title: 'Vesk Ai',
      htmlAttrs: { lang: 'ru' },
      link: [{ key: 'icon', rel: 'icon', href: '/favicon.ico' }],
      script: [{ innerHTML: cookieScript, tagPriority: 'critical' }],
    },
  },

  hooks: {
    // The kit would have every file of its base library served by itself: a development page asked for a thousand.
    'modules:done': () => {
      const { build } = useNuxt().options
      build.transpile = build.transpile.filter((name) => name !== 'reka-ui')
    },
    'build:manifest': noteFirstScreen,
    // Pages for developers are part of a build only on demand.
    'pages:extend': (pages) => {
      if (process.env.VESK_DEV_PAGES) return
      pages.splice(0, pages.length, ...pages.filter(({ path }) => !path.startsWith('/dev/')))
    },
  },

  // `npm run dev` signs a first visit in.
  $development: { app: { head: { script: [{ innerHTML: process.env.VESK_DEV_SIGN_IN ?? '' }] } } },

  css: ['~/assets/main.css'],
  ui: { fonts: false, colorMode: false },
  // Records name icons, too, not only templates.
  icon: { provider: 'none', clientBundle: { scan: { globInclude: ['**/*.{vue,ts}'] }, sizeLimitKb: 512 } },
  i18n,

  experimental: {
    // No redirect rules to fetch, and the error page decides itself when an update makes it reload.
    appManifest: false, emitRouteChunkError: 'manual',
    // The browser's own store knows nothing of cookies on the app's scheme.
    cookieStore: false,
  },
  spaLoadingTemplate: 'spa-loading-template.html',
  devtools: { enabled: false },
  telemetry: false,
  typescript: { strict: true },
  nitro: { preset: 'static' },
})
