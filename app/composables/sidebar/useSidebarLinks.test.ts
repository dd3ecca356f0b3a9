// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { useUserState } from '~/composables/service/useUserState'
import { useSidebarLinks } from '~/composables/sidebar/useSidebarLinks'
import { defaultDomain } from '~/utils/service/domain'
import { mountComposable } from '~~/tests/nuxt/mount'
import { answerRequests } from '~~/tests/nuxt/requests'
import { openRoute, resetNuxt } from '~~/tests/nuxt/state'

beforeEach(() => {
  // Each case starts from a fresh user state, onto which its own fields are then laid.
  resetNuxt({ apiUrl: 'https://api.example' })
  answerRequests({})
  useDomainConfig().value = defaultDomain('https://help.example')
})

// The expected keys also fix the order of the links. The user has pricing_page set but gets no
// pricing, which is for visitors and guests. Without apps the works go. Among personas tasks,
// works and gallery go too, while the showcase and support stay.
test.each([
  ['a visitor', 'index', { view_mode: true, pricing_page: true }, 'gallery showcase articles pricing support'],
  ['a user', 'index', { id: 1, view_mode: false, pricing_page: true }, 'tasks works gallery showcase support'],
  ['a user without apps', 'chat-uuid', { id: 1, view_mode: false, apps_enabled: false }, 'tasks gallery showcase support'],
  ['a user among personas', 'personas-id', { id: 1, view_mode: false }, 'showcase support'],
])('%s on %s is led to what is there for them', (_who, name, user, keys) => {
  Object.assign(useUserState().value, user)
  // The route is set before mounting, since its name decides which links are left out.
  openRoute({ name })
  expect(mountComposable(useSidebarLinks).value.map(({ key }) => key).join(' ')).toBe(keys)
})
