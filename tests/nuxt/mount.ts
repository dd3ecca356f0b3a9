import { onTestFinished } from 'vitest'
import { type App, createApp, h } from 'vue'

const mounted = new Set<App>()

/**
 * Runs a composable in a component's `setup` and gives what it gave. The component goes with the test, or before that by
 * `unmount`. `inside` runs in a child, which can inject what the composable provides.
 */
export function mountComposable<T>(composable: () => T, inside = () => {}): T {
  let result: T
  const app = createApp({
    setup() {
      result = composable()
      return () => h({ setup: () => { inside(); return () => null } })
    },
  })
  app.mount(document.createElement('div'))
  mounted.add(app)
  onTestFinished(unmount)
  return result!
}

/** Ends every component that the test has mounted, as when its user leaves the screen. */
export function unmount(): void {
  for (const app of mounted) app.unmount()
  mounted.clear()
}
