import type { Page } from '@playwright/test'

/** Every screen that `npm run screens` takes a picture of. */
export interface Screen {
  /** Names the picture's file. */
  name: string
  path: string
  /** What a user does first, for a state that no address leads to. */
  prepare?: (page: Page) => Promise<void>
}

export const screens: Screen[] = [
  { name: 'chat-new', path: '/' },
  { name: 'chat-answered', path: '/', prepare: (page) => ask(page, 'Привет! Что ты умеешь?') },
]

async function ask(page: Page, question: string) {
  await page.getByRole('textbox').first().fill(question)
  await page.keyboard.press('Enter')
  await page.waitForTimeout(3000)
}
