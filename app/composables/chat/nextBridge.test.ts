// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { createApp, h } from 'vue'
import { createNextBridge, NEXT_BRIDGE_KEY, type NextBridge, setNextBridgeSlot } from '~/composables/chat/nextBridge'

function openScreen(bridge: NextBridge | null, session: NextBridge['session']) {
  // The slot has to be set inside `setup`, since both injecting the bridge and registering
  // `onUnmounted` need a current component.
  const app = createApp({ setup: () => { setNextBridgeSlot('session', session); return () => h('i') } })
  if (bridge) app.provide(NEXT_BRIDGE_KEY, bridge)
  app.mount(document.createElement('div'))
  return app
}

test('a screen that goes leaves the slot to the one that has taken it', () => {
  const bridge = createNextBridge()
  // Empty objects will do, because slots are compared by identity alone.
  const [first, second] = [{}, {}] as NextBridge['session'][]
  const old = openScreen(bridge, first!)
  const next = openScreen(bridge, second!)
  // The old screen finds a value other than its own in the slot and leaves it.
  old.unmount()
  expect(bridge.session).toBe(second)
  next.unmount()
  expect(bridge.session).toBeNull()
  // Without a provided bridge, mounting and unmounting must simply pass.
  openScreen(null, first!).unmount()
})
