/** Assistants of other sites are open to everybody. */
export default defineNuxtRouteMiddleware(() => {})
