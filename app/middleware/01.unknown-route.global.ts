/**
 * Sends an address that matches no route to the start page.
 */
export default defineNuxtRouteMiddleware((to) => {
  if (!to.matched.length) return navigateTo('/')
})
