import { russianPluralRule } from './utils/shell/plural'

export default {
  legacy: false,
  fallbackLocale: 'ru',
  missingWarn: false,
  fallbackWarn: false,
  pluralRules: { ru: russianPluralRule },
}
