/*
 * Lets missing texts fall back to Russian silently and gives Russian its own plural rule.
 */
import { russianPluralRule } from './utils/kit/plural'

export default {
  legacy: false,
  fallbackLocale: 'ru',
  missingWarn: false,
  fallbackWarn: false,
  pluralRules: { ru: russianPluralRule },
}
