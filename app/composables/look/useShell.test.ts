/*
 * Checks the design that frames a route, with the next design available or not: 'devices' stays
 * classic even where it is available, while 'personas' gets the next one even where it is not.
 */
import { expect, test } from 'vitest'
import { useDomainConfig } from '~/composables/service/useDomainConfig'
import { useShell } from '~/composables/look/useShell'
import { defaultDomain } from '~/utils/service/domain'
import { openRoute, resetNuxt } from '~~/tests/nuxt/state'

test.each([
  ['index', true, 'next'], ['tasks', true, 'next'], ['login', true, 'next'], ['devices', true, 'classic'],
  ['index', false, 'classic'], ['personas', false, 'next'],
])('route %s, next design available: %s → %s', (name, available, shell) => {
  resetNuxt()
  const domain = defaultDomain('')
  domain.design.available = available
  useDomainConfig().value = domain
  openRoute({ name })
  expect(useShell().shell.value).toBe(shell)
})
