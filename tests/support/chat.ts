/*
 * Holds a chat from two sides: through the text box of the page, and by a direct request to the
 * service, as another device of the user would. `openChat` stores the chat before the page goes to
 * its address, and returns the id that `askFromElsewhere` needs.
 */
import type { Page } from '@playwright/test'
import { type Chat, chats, makeChat } from '../../dev/service/areas/chats.ts'
import type { Service } from '../../dev/service/index.ts'
import { text } from '../../dev/service/turns.ts'
import { expect } from './journey.ts'

/** An empty chat, open in the page. */
export async function openChat(page: Page, service: Service, given: Partial<Chat> = {}): Promise<string> {
  const chat = makeChat(service, given)
  chats(service).push(chat)
  await page.goto(`/chat/${chat.id}`)
  await expect(page.getByRole('textbox')).toBeVisible()
  return chat.id
}

/**
 * Returns right after the key press; waiting for the answer is left to the caller.
 */
export async function ask(page: Page, question: string) {
  await page.getByRole('textbox').fill(question)
  await page.keyboard.press('Enter')
}

export async function askFromElsewhere(service: Service, chat: string, question: string) {
  await fetch(`${service.endpoints.host.chatUrl}/chats/${chat}/messages`, {
    method: 'POST', headers: { 'Authorization': `Bearer ${service.userToken}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ input: [text(question)] }),
  })
}

export function questions(page: Page) {
  return page.locator('[data-role=user]')
}

export function answers(page: Page) {
  return page.locator('[data-role=assistant]')
}
