// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { useBrandNaming } from '~/composables/assistants/useBrandNaming'
import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { defaultDomain } from '~/utils/service/domain'
import { resetNuxt } from '~~/tests/nuxt/state'

const branded = ref<string | null>(null)
// Vitest lifts this call above the imports. That works because `branded` is read only when
// `useBranding` is called, not when the mock is set up.
vi.mock('~/composables/assistants/useBranding', () => ({ useBranding: () => ({ title: branded }) }))

beforeEach(() => {
  resetNuxt()
  // This ref belongs to the test file, so a title set by one test would otherwise last into the
  // next.
  branded.value = null
})

/**
 * Makes the app run on a domain other than the main one, under the given title.
 */
function onDomain(title: string) {
  const domain = defaultDomain('')
  useDomainConfig().value = { ...domain, app: { ...domain.app, title, is_main: false } }
}

test('without a domain the app goes by its own name', () => {
  const { main, name, who, mascot } = useBrandNaming()
  expect([main.value, name.value, who.value, mascot.value.of]).toEqual([true, 'vesk', 'home.brand.vesk', 'home.brand.veskOf'])
  branded.value = 'Бренд'
  // The name follows a brand title that comes later, without a new call.
  expect(name.value).toBe('Бренд')
})

// 24 letters are the longest title that the disclaimer takes; from 25 on it uses a general word,
// while `who` keeps the full title.
test.each([[24, 'x'.repeat(24)], [25, 'home.brand.assistant']])('a title of %i letters stands in the disclaimer as %s', (length, disclaimer) => {
  onDomain('x'.repeat(length))
  const naming = useBrandNaming()
  expect([naming.disclaimer.value, naming.who.value, naming.defaultTheme.value]).toEqual([disclaimer, 'x'.repeat(length), 'home.brand.standardTheme'])
})
