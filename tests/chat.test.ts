import type { Page } from '@playwright/test'
import { answerNextWith } from '../dev/service/areas/conversation.ts'
import type { Service } from '../dev/service/index.ts'
import { expect, test } from './support/journey.ts'

async function askAndRead(page: Page, service: Service) {
  const pause = Promise.withResolvers<void>()
  answerNextWith(service, async (reply) => {
    await reply.say('Здравствуйте! Я уже ')
    await pause.promise
    await reply.say('думаю над вопросом.')
  })

  await page.getByRole('textbox').fill('Что взять с собой в поход?')
  await page.keyboard.press('Enter')

  await expect(page.getByText('Что взять с собой в поход?')).toBeVisible()
  await expect(page.getByText('Здравствуйте! Я уже')).toBeVisible()
  await expect(page.getByText('думаю над вопросом.')).toBeHidden()
  pause.resolve()
  await expect(page.getByText('Здравствуйте! Я уже думаю над вопросом.')).toBeVisible()
}

test('a question is answered word by word in the browser', async ({ page, service }) => {
  await page.goto('/')
  await askAndRead(page, service)
})

test('a question is answered word by word in the app window', async ({ window, service }) => {
  await askAndRead(window.page, service)
})
