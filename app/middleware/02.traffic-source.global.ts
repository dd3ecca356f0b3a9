import { useRefCode } from '~/composables/account/useRefCode'

/** Remembers the code of a link that brought the user here. */
export default defineNuxtRouteMiddleware((to, from) => {
  const code = useRefCode()
  const next = [to, from].map(({ query }) => query.ref?.toString()).find((ref) => ref && ref !== code.value)
  if (next) code.value = next
})
