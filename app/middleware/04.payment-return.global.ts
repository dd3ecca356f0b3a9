import { takePaymentReturn } from '~/composables/account/paymentReturn'

/** Whoever comes back from a payment lands where they paid from. */
export default defineNuxtRouteMiddleware((to) => {
  if (to.path !== '/' || !to.query.payment) return
  const path = takePaymentReturn()
  if (!path || path === '/') return
  const { path: pathname, query, hash } = useRouter().resolve(path)
  return navigateTo({ path: pathname, query: { ...query, ...to.query }, hash }, { replace: true })
})
