import { i18n } from './app/utils/shell/i18n-settings'
import { version } from './package.json'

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
    },
  },

  css: ['~/assets/main.css'],
  ui: { fonts: false },
  icon: { provider: 'none', clientBundle: { scan: true, sizeLimitKb: 512 } },
  i18n,

  spaLoadingTemplate: 'spa-loading-template.html',
  devtools: { enabled: false },
  telemetry: false,
  typescript: { strict: true },
  nitro: { preset: 'static' },
})
