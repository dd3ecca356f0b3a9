import { localeLoaders } from '#build/i18n-options.mjs'

/** A catalog that can't be fetched costs its own texts, not those of the whole interface. */
export default defineNuxtPlugin({
  enforce: 'pre',
  setup() {
    for (const catalog of Object.values(localeLoaders).flat() as { load: () => Promise<object> }[]) {
      const { load } = catalog
      catalog.load = () => load().catch(() => ({}))
    }
  },
})
