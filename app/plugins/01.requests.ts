/*
 * Replaces the page's `fetch`, so that calls made through it pass `signRequest` first with the
 * service addresses and client headers.
 */
import { signRequest } from '~/utils/service/signed-request'

export default defineNuxtPlugin(() => {
  const { veskDomain, appTarget, appVersion, apiUrl, chatUrl } = useRuntimeConfig().public
  const signature = {
    services: [apiUrl, chatUrl],
    headers: { 'X-Vesk-Domain': veskDomain, 'X-Vesk-Client': `${appTarget}/${appVersion}` },
    page: location.href,
  }

  // Taken before the swap, or the replacement would call itself.
  const browserFetch = window.fetch.bind(window)
  window.fetch = (input, init) => browserFetch(...signRequest(input, init, signature))
})
