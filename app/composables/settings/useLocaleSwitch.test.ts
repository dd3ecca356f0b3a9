// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { useLocaleSwitch } from '~/composables/settings/useLocaleSwitch'
import { buildApiOptions } from '~/composables/service/requestOptions'
import { useUserState } from '~/composables/service/useUserState'
import { answerRequests } from '~~/tests/nuxt/requests'
import { resetNuxt } from '~~/tests/nuxt/state'

// Columns: title, `view_mode`, the language to set, the requests expected. The page begins in
// Russian, so the last row asks for no change.
test.each([
  ['signed in, the choice is kept in the profile', false, 'en', ['PATCH /profile']],
  ['nobody signed in, it is the page\'s alone', true, 'en', []],
  ['the language that is spoken already changes nothing', false, 'ru', []],
] as const)('%s', async (_, view_mode, language, requests) => {
  resetNuxt()
  useUserState().value.view_mode = view_mode
  // Refused or not: the screen stays in the new language.
  const asked = answerRequests({})
  // Taken after `view_mode` is set, though `set` reads it only when called.
  const { locale, set } = useLocaleSwitch()
  await set(language)
  expect(locale.value).toBe(language)
  // In the first row the PATCH is refused, and `set` swallows that.
  expect(asked).toEqual(requests)
  // Headers are built per call, so the next request already names the new language.
  expect(buildApiOptions().headers!['Accept-Language']).toBe(language)
})
