import { isOwnPath } from '~/utils/kit/addresses'

const KEY = 'vesk:payment-return'
const VALID_FOR = 60 * 60 * 1000

/** Query keys of a payment in progress, or of the return from one. */
export const PAYMENT_QUERY_KEYS = ['payment', 'invoice', 'plan', 'renewal']

/** The page that the user pays from; the payment service always leads back to the start page. */
export function rememberPaymentReturn(path: string): void {
  try {
    sessionStorage.setItem(KEY, JSON.stringify({ path, at: Date.now() }))
  } catch { /* The user comes back to the start page. */ }
}

/** Hands the remembered path out once, if it is recent and leads to no other site. */
export function takePaymentReturn(): string | null {
  try {
    const text = sessionStorage.getItem(KEY)
    sessionStorage.removeItem(KEY)
    const { path, at } = JSON.parse(text ?? '{}') as { path?: unknown; at?: unknown }
    const isRecent = typeof at === 'number' && Date.now() - at < VALID_FOR
    return isRecent && isOwnPath(path) ? path : null
  } catch {
    return null
  }
}
