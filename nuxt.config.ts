import { i18n } from './app/utils/shell/i18n-settings'

export default defineNuxtConfig({
  compatibilityDate: '2026-12-01',
  ssr: false,
  modules: ['@pinia/nuxt', '@nuxtjs/i18n', '@nuxt/ui'],

  // Only Vue's and Nuxt's own functions are imported by themselves; ours are imported by path.
  imports: { scan: false },
  components: { dirs: [] },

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
