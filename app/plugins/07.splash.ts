import { flyOrbFromSplash } from '~/composables/look/orbArrival'

/** The splash fades as soon as the first page stands. */
export default defineNuxtPlugin((nuxtApp) => {
  nuxtApp.hooks.hookOnce('app:suspense:resolve', () => {
    const splash = document.getElementById('vesk-splash')
    if (!splash) return
    const remove = () => splash.remove()
    flyOrbFromSplash(splash)
    splash.classList.add('is-done')
    splash.addEventListener('transitionend', remove, { once: true })
    setTimeout(remove, 400)
  })
})
