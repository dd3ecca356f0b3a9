import type { Page } from '@playwright/test'

/** Sets what the interface keeps under a shared key, for a state that a journey can't reach by itself. */
export async function setSharedState(page: Page, key: string, value: unknown): Promise<void> {
  await page.evaluate(([name, next]) => {
    const { payload } = (window as unknown as { useNuxtApp: () => { payload: { state: Record<string, unknown> } } }).useNuxtApp()
    payload.state[`$s${name}`] = next
  }, [key, value] as const)
}

/** Goes to another screen as a link does, without a reload. */
export async function follow(page: Page, path: string): Promise<void> {
  await page.evaluate((to) => (window as unknown as { useNuxtApp: () => { $router: { push: (path: string) => Promise<unknown> } } }).useNuxtApp().$router.push(to), path)
}

/** Whether the domain has the next design, or only the classic one. */
export async function offerNextDesign(page: Page, isOffered: boolean): Promise<void> {
  await page.evaluate((available) => {
    const { payload } = (window as unknown as { useNuxtApp: () => { payload: { state: { $sdomainConfig: { design: { available: boolean } } } } } }).useNuxtApp()
    payload.state.$sdomainConfig.design.available = available
  }, isOffered)
}

export interface TestToast { title: string; description?: string; color?: 'success' | 'error' | 'warning'; duration?: number; actions?: { label: string }[] }

/** Toasts as any screen shows them, through the kit's queue. */
export async function showToasts(page: Page, ...toasts: TestToast[]): Promise<void> {
  await setSharedState(page, 'toasts', toasts.map((toast, index) => ({ id: `test-${index}`, open: true, ...toast })))
}

/** Changes the page without loading it anew, as a link inside it does. */
export async function followTo(page: Page, path: string): Promise<void> {
  await page.evaluate((to) => {
    history.pushState({}, '', to)
    dispatchEvent(new PopStateEvent('popstate', { state: {} }))
  }, path)
}
