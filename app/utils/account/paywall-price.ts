/*
 * Formats rouble prices for the paywall; the language changes the grouping of digits and the
 * decimal sign, not the currency.
 */
import type { Translate } from '~/utils/kit/translate'

/** 990 → "990 ₽" */
export function paywallPrice(amount: number, language = 'ru'): string {
  return `${amount.toLocaleString(language === 'en' ? 'en-US' : 'ru-RU', { maximumFractionDigits: 2 })} ₽`
}

/** "990 ₽ в месяц"; `period` is in months. */
export function paywallPeriodPrice({ price: amount, period }: { price: number; period: number }, translate: Translate, language = 'ru'): string {
  const price = paywallPrice(amount, language)
  if (period === 1) return translate('pages.paywall.perMonth', { price })
  // `period` goes in twice: as the number to show and as the count for the plural form.
  return translate('pages.paywall.perPeriod', { price, period: translate('pages.paywall.months', { n: period }, period) })
}
