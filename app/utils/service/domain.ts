/**
 * Describes what a domain shows and allows, and supplies the settings to use when no others are at
 * hand. The defaults depend on the support address alone: it is passed through, and support is
 * switched on only if it isn't empty.
 */
interface Counter { enabled: boolean; id: string | null }

/** Branding and feature switches of the service's domain. */
export interface DomainConfig {
  app: { title: string; image_url: string; favicon_url: string; is_main: boolean; sidebar_logo?: string }
  design: { available: boolean; default: 'next' | 'classic' }
  auth: { phone_enabled: boolean; social_enabled: boolean }
  sidebar: {
    enabled: boolean
    app_download_enabled: boolean
    catalog_enabled: boolean
    support_enabled: boolean
    support_url: string
  }
  articles: { enabled: boolean }
  /**
   * This and `access` are left out of the defaults, so a reader has to cope with their absence.
   */
  seo?: { indexing?: boolean }
  /** Who may ask something each day without paying. */
  access?: { guest?: boolean; free?: boolean }
  vk_pixel: Counter
  yandex_metrika: Counter
  gtm: Counter
}

export function defaultDomain(supportUrl: string): DomainConfig {
  // Spread into each counter below, so that changing one doesn't change the other two.
  const off = { enabled: false, id: null }
  return {
    app: { title: 'Vesk Ai', image_url: '/logo.png', favicon_url: '/favicon.ico', is_main: true },
    design: { available: true, default: 'next' },
    auth: { phone_enabled: true, social_enabled: true },
    sidebar: { enabled: true, app_download_enabled: false, catalog_enabled: true, support_enabled: Boolean(supportUrl), support_url: supportUrl },
    articles: { enabled: true },
    vk_pixel: { ...off }, yandex_metrika: { ...off }, gtm: { ...off },
  }
}
