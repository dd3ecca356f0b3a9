/*
 * Follows chats from question to finished answer in the browser, and once in the app window,
 * against a service whose replies the tests write. A test queues a script with `answerNextWith`,
 * sends a question with `ask`, and compares the page with the turns that the service holds.
 * Scripts often wait on a promise that the test resolves, so the order of events does not hang on
 * timing. Tests that push news or ask from another device first wait until the page listens.
 */
import type { Page } from '@playwright/test'
import { profile } from '../dev/service/areas/account.ts'
import { chatOf, chats, makeChat } from '../dev/service/areas/chats.ts'
import { answerNextWith } from '../dev/service/areas/conversation.ts'
import type { Service } from '../dev/service/index.ts'
import { newTurn, text, textOf } from '../dev/service/turns.ts'
import { followTo } from './support/interface.ts'
import { expect, test } from './support/journey.ts'

test('a question is answered word by word in the browser', async ({ page, service }) => {
  await page.goto('/')
  await askAndRead(page, service)
})

test('a question is answered word by word in the app window', async ({ window, service }) => {
  await askAndRead(window.page, service)
})

test('after a reply the chat list is asked for at once, and again when the service has settled', async ({ page, service }) => {
  await openChat(page, service)
  // The requests of the opening page must be over, or they would be counted as the reply's.
  await page.waitForLoadState('networkidle')
  const before = service.asked('GET /chats').length
  answerNextWith(service, async (reply) => { await reply.say('Два слова.') })
  await ask(page, 'Коротко')
  await expect(answers(page)).toHaveText(['Два слова.'])
  await expect.poll(() => service.asked('GET /chats').length - before).toBe(2)
  // The last two requests are the two that came after the reply, as the poll above has counted
  // them.
  const [first, second] = service.asked('GET /chats').slice(-2).map(({ at }) => at)
  // More than 2.3 seconds apart: the second request is a planned later look, not a double of the
  // first.
  expect(second! - first!).toBeGreaterThan(2300)
})

test('a reply that needs a permission waits, and goes on in the same place', async ({ page, service }) => {
  await openChat(page, service)
  answerNextWith(service, async (reply) => {
    await reply.say('Нужен файл. ')
    // The decisions come back under the ids that were asked about, hence `call`. The script stays
    // here until someone decides.
    const { call } = await reply.ask([{ id: 'call', tool: 'write_file', target: 'план.md', mode: 'edit' }])
    await reply.say(`Ответ: ${call}.`)
  })
  await ask(page, 'Запиши план')
  await expect(page.getByText('write_file · план.md')).toBeVisible()

  // The question outlives the page.
  await page.reload()
  await page.getByRole('button', { name: 'Разрешить один раз' }).click()
  // `action` is what the button for a single permission sends as its decision, and the script
  // writes it into the answer.
  await expect(answers(page)).toHaveText([/^Нужен файл\.\s*Ответ: action\.$/])
  // The decision goes out once, although the page was loaded anew while the question stood.
  expect(service.asked('POST /chats/:id/resume')).toHaveLength(1)
})

test('a permission given in one window lets the reply go on in the other', async ({ page, context, service }) => {
  const chat = await openChat(page, service)
  const other = await context.newPage()
  await other.goto(`/chat/${chat}`)
  await expect.poll(() => service.listeners(`chat.${chat}`)).toBe(2)
  answerNextWith(service, async (reply) => {
    await reply.ask([{ id: 'call', tool: 'write_file', target: 'план.md', mode: 'edit' }])
    await reply.say('Записано.')
  })
  await ask(page, 'Запиши план')
  // The question was asked from `page` but is answered in `other`, so each window has to hear of
  // what happened in the other.
  await other.getByRole('button', { name: 'Разрешить один раз' }).click()
  for (const window of [page, other]) {
    await expect(answers(window)).toContainText(['Записано.'])
    await expect(window.getByText('write_file · план.md')).toBeHidden()
  }
})

test('a text added to a running reply is offered until the service takes it', async ({ page, service }) => {
  await openChat(page, service)
  const pause = Promise.withResolvers<void>()
  answerNextWith(service, async (reply) => {
    await reply.say('Пишу… ')
    await pause.promise
    await reply.takeInjected()
  })
  await ask(page, 'Начинай')
  await expect(page.getByText('Пишу…')).toBeVisible()
  // Two refusals, then the service takes the text, which makes three requests in all.
  service.reply('POST /chats/:id/inject', 409, {}, {}, 2)
  await ask(page, 'И покороче')
  await expect.poll(() => service.asked('POST /chats/:id/inject').length).toBe(3)
  const [first, second, third] = service.asked('POST /chats/:id/inject').map(({ at }) => at)
  // The pause between attempts grows, from about 0.7 to about 2 seconds. The bounds lie a little
  // lower to leave room for inexact timers.
  expect(second! - first!).toBeGreaterThanOrEqual(690)
  expect(third! - second!).toBeGreaterThanOrEqual(1990)

  // The note stands from the moment the service has accepted the text until the reply takes it in
  // with `takeInjected`.
  await expect(page.getByText('Ассистент учтёт это на следующем шаге')).toBeVisible()
  pause.resolve()
  await expect(page.getByText('Ассистент учтёт это на следующем шаге')).toBeHidden()
  await expect(answers(page)).toContainText(['И покороче'])
})

test('a text that found no place in the reply becomes the next question', async ({ page, service }) => {
  await openChat(page, service)
  const pause = Promise.withResolvers<void>()
  answerNextWith(service, async (reply) => {
    await reply.say('Первый ответ.')
    await pause.promise
  })
  answerNextWith(service, async (reply) => { await reply.say('Второй ответ.') })
  await ask(page, 'Начинай')
  await expect(page.getByText('Первый ответ.')).toBeVisible()
  // Four refusals keep the text out of the reply until it has ended; the page then has to send it
  // as a question of its own.
  service.reply('POST /chats/:id/inject', 409, {}, {}, 4)
  await ask(page, 'А ещё?')
  // The reply may end only after the text was offered once, or this would be an ordinary second
  // question.
  await service.whenAsked('POST /chats/:id/inject')
  pause.resolve()
  await expect(answers(page)).toHaveText(['Первый ответ.', 'Второй ответ.'])
  await expect(page.locator('[data-role=user]')).toHaveText(['Начинай', 'А ещё?'])
})

test('a stop that the service does not hear is told, and the reply goes on', async ({ page, service }) => {
  await openChat(page, service)
  const pause = Promise.withResolvers<void>()
  answerNextWith(service, async (reply) => {
    await reply.say('Начало, ')
    await pause.promise
    await reply.say('продолжение')
    // Keeps the reply running, so that the second stop has something to end.
    await new Promise(() => {})
  })
  await ask(page, 'Рассказывай')
  await expect(page.getByText('Начало,')).toBeVisible()
  // Only the first stop is refused; the one further down goes through.
  service.reply('POST /chats/:id/stop', 500)
  await page.getByRole('button', { name: 'Остановить' }).click()
  await expect(page.getByText('Не удалось остановить ответ')).toBeVisible()
  // The text that follows shows that the page went on reading after the stop had failed.
  pause.resolve()
  await expect(page.getByText('продолжение')).toBeVisible()

  await page.getByRole('button', { name: 'Остановить' }).click()
  await expect(answers(page)).toHaveText([/продолжение \[ответ остановлен пользователем\]$/])
})

test('the English interface speaks no Russian, also when things go wrong', async ({ page, service }) => {
  // Set before the chat is opened, so the page gets the language with its first look at the
  // profile.
  profile(service).locale = 'en'
  await openChat(page, service)
  answerNextWith(service, async (reply) => {
    await reply.say('Well,')
    await new Promise(() => {})
  })
  await ask(page, 'Tell me')
  await expect(page.getByText('Well,')).toBeVisible()
  service.reply('POST /chats/:id/stop', 500)
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await expect(page.getByText('Couldn\'t stop the reply')).toBeVisible()
  service.push('system', 'system.status', { updating: true, message: null, started_at: null, min_versions: null })
  // While a reply is running the update is only announced. The page gives way to the break once
  // the reply has been stopped below.
  await expect(page.getByText('An update is coming')).toBeVisible()
  // `ё` is named apart because it lies outside the range from `а` to `я`.
  await expect(page.locator('body')).not.toContainText(/[а-яё]/i)

  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await expect(page).toHaveTitle('Vesk Ai — a short break')
  await expect(page.getByRole('main')).not.toContainText(/[а-яё]/i)
})

test('a turn that another device starts appears here', async ({ page, service }) => {
  const chat = await openChat(page, service)
  await expect.poll(() => service.listeners(`chat.${chat}`)).toBe(1)
  answerNextWith(service, (reply) => reply.say('Ответ на вопрос с телефона.'))
  await askFromElsewhere(service, chat, 'С телефона')
  await expect(page.getByText('С телефона', { exact: true })).toBeVisible()
  // The turn was never sent from this page, so all of its text has to come by way of the service's
  // news.
  await expectWhole(page, service, chat)
})

test('a link to an old turn loads back to it and marks the words', async ({ page, service }) => {
  const chat = makeChat(service)
  // Fifty turns are more than the page loads at once, so turn 3 is not there at first. Only its
  // answer has the words that the link looks for.
  for (let id = 1; id <= 50; id++) {
    const answer = `${'Строка\n'.repeat(8)}${id === 3 ? 'Новогодняя ЁЛКА' : 'Ответ'} ${id}`
    chat.turns.push({ ...newTurn(id, [text(`Вопрос ${id}`)], new Date(0).toISOString()), status: 'completed', output: [text(answer)] })
  }
  chats(service).push(chat)
  await page.goto(`/chat/${chat.id}?turn=3&in=answer&hl=елка`)
  await expect(page.locator('[data-turn-id="3"][data-turn-part=answer]')).toBeInViewport({ timeout: 20_000 })
  // The address loses its query, so loading the page again does not jump to the old turn once
  // more.
  await expect(page).toHaveURL(`/chat/${chat.id}`)
  // The link says `елка` and the mark covers `ЁЛКА`: the search minds neither case nor the dots of
  // `ё`.
  expect(await page.evaluate(() => [...CSS.highlights.get('chat-search-hit') ?? []].map(String))).toEqual(['ЁЛКА'])
  // Older turns come in steps of twenty, from 31 and then from 11. The second step reaches turn 3,
  // and nothing more is asked for.
  expect(service.asked('GET /chats/:id/turns').map(({ query }) => query.from_id)).toEqual(['31', '11'])
})

test('a chat that is deleted elsewhere leaves the screen', async ({ page, service }) => {
  const chat = await openChat(page, service)
  await expect.poll(() => service.listeners('user.1')).toBe(1)
  service.push('user.1', 'chat.deleted', { chat })
  await expect(page).toHaveURL('/')
})

test('a chat that was deleted unheard does not stay open from its kept copy', async ({ page, service }) => {
  const chat = await openChat(page, service)
  await followTo(page, '/')
  await expect(page.locator('[data-orb], .orb').first()).toBeVisible()
  // Taken straight out of the service's list without a push, so the page can't know and still
  // holds its copy.
  chats(service).splice(chats(service).findIndex(({ id }) => id === chat), 1)
  // Waited for from before the click, so that a quick request is not missed.
  const opened = service.whenAsked('POST /chats/:id/read')
  await followTo(page, `/chat/${chat}`)
  await opened
  await expect(page).toHaveURL('/')
})

test.describe('news while the tab was hidden', () => {
  test.use({ now: '2026-02-03T10:00:00' })

  test('the lists are asked for again after half a minute, not before', async ({ page, service }) => {
    await openChat(page, service)
    await expect.poll(() => service.listeners('user.1')).toBe(1)
    await page.waitForLoadState('networkidle')
    const before = service.asked('GET /chats').length
    // Two absences of just under 30 seconds: each counts for itself, and they don't add up to one
    // long enough.
    await hideFor(page, 29_000)
    await hideFor(page, 29_999)
    // The pinned works were not asked for on opening, so any request for them shows that the lists
    // were fetched again.
    expect(service.asked('GET /works/pinned')).toHaveLength(0)
    // Exactly 30 seconds is already enough.
    await hideFor(page, 30_000)
    await expect.poll(() => service.asked('GET /works/pinned').length).toBe(1)
    expect(service.asked('GET /chats')).toHaveLength(before + 1)
  })
})

// ── However a reply breaks off, it ends as the service has it ─────────────

const LONG = 'Слово за словом 🙂, строка за строкой.\n'.repeat(12)

/**
 * Each entry harms the page or the connection while the reply is paused halfway. The names become
 * test titles, and the first is also compared in the loop below, so it has to be changed in both
 * places.
 */
const breaks: Record<string, (page: Page, service: Service, chat: string) => Promise<void>> = {
  'the connection drops': async () => {},
  'the page is loaded anew': async (page) => { await page.reload() },
  'another chat is opened meanwhile': async (page, service, chat) => {
    const other = makeChat(service)
    chats(service).push(other)
    await followTo(page, `/chat/${other.id}`)
    // The other chat is empty, so no answers on the screen means that the first chat has really
    // been left.
    await expect(answers(page)).toHaveCount(0)
    await followTo(page, `/chat/${chat}`)
  },
  'the service restarts': async (_, service) => {
    await service.goAway()
    await service.comeBack()
  },
}

for (const [name, breakIt] of Object.entries(breaks)) {
  test(`a reply is whole although ${name}`, async ({ page, service }) => {
    const chat = await openChat(page, service)
    const pause = Promise.withResolvers<void>()
    answerNextWith(service, async (reply) => {
      await reply.say(LONG)
      await pause.promise
      await reply.say(LONG)
    })
    // The cut has to be set before the question is sent, which is why the entry in `breaks` for
    // this case does nothing.
    if (name === 'the connection drops') service.cut('POST /chats/:id/messages', 1500)
    await ask(page, 'Расскажи подробно')
    // The break comes only after part of the reply is on the page, so there is something to lose
    // or to double.
    await expect(answers(page)).toContainText(['Слово за словом'])
    await breakIt(page, service, chat)
    // The second half is written after the break, so the page must both keep what it had and pick
    // up the rest.
    pause.resolve()
    await expectWhole(page, service, chat)
  })
}

// ── Help ──────────────────────────────────────────────────────────────────

async function askAndRead(page: Page, service: Service) {
  const pause = Promise.withResolvers<void>()
  answerNextWith(service, async (reply) => {
    await reply.say('Здравствуйте! Я уже ')
    await pause.promise
    await reply.say('думаю над вопросом.')
  })
  await ask(page, 'Что взять с собой в поход?')
  await expect(page.getByText('Что взять с собой в поход?')).toBeVisible()
  await expect(page.getByText('Здравствуйте! Я уже')).toBeVisible()
  // The second half must not be there yet, otherwise the reply would have been shown in one piece
  // and not as it is written.
  await expect(page.getByText('думаю над вопросом.')).toBeHidden()
  pause.resolve()
  await expect(page.getByText('думаю над вопросом.')).toBeVisible()
}

/**
 * Puts an empty chat straight into the service and opens it, and gives its id. `makeChat` alone
 * does not list it, hence the push. A visible message box does not yet mean that the page is
 * listening for news.
 */
async function openChat(page: Page, service: Service): Promise<string> {
  const chat = makeChat(service)
  chats(service).push(chat)
  await page.goto(`/chat/${chat.id}`)
  await expect(page.getByRole('textbox')).toBeVisible()
  return chat.id
}

/**
 * Plays an absence of exactly the given length without waiting for it. The clock is fixed before
 * hiding and moved before showing, so the time that the test itself takes does not count; 29,999
 * ms stays just below the limit.
 */
async function hideFor(page: Page, milliseconds: number) {
  const turn = (state: string) => page.evaluate((visibility) => {
    // Must be configurable, since the same property is defined again for each later change.
    Object.defineProperty(document, 'visibilityState', { value: visibility, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }, state)
  const now = await page.evaluate(() => Date.now())
  await page.clock.setFixedTime(now)
  await turn('hidden')
  await page.clock.setFixedTime(now + milliseconds)
  await turn('visible')
}

/**
 * While a reply is running the same steps add the text to that reply instead of asking a new
 * question.
 */
async function ask(page: Page, question: string) {
  await page.getByRole('textbox').fill(question)
  await page.keyboard.press('Enter')
}

function answers(page: Page) {
  return page.locator('[data-role=assistant]')
}

/**
 * Goes to the service directly with the user's token, as another device would, so the page learns
 * of the question only from the service.
 */
async function askFromElsewhere(service: Service, chat: string, question: string) {
  await fetch(`${service.endpoints.host.chatUrl}/chats/${chat}/messages`, {
    method: 'POST', headers: { 'Authorization': `Bearer ${service.userToken}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ input: [text(question)] }),
  })
}

/** Once the reply is over, each shows once and letter for letter. */
async function expectWhole(page: Page, service: Service, chat: string) {
  // Waits for the service first: the list must hold one completed turn, so a question that was
  // asked twice fails here.
  await expect.poll(() => chatOf(service, chat).turns.map(({ status }) => status)).toEqual(['completed'])
  const whole = asOneLine(textOf(chatOf(service, chat).turns[0]!.output))
  // An answer may be set in several blocks, so their texts are joined, and white space is evened
  // out on both sides before comparing.
  await expect.poll(async () => asOneLine((await answers(page).locator('.md').allInnerTexts()).join(' ')), { timeout: 20_000 }).toBe(whole)
  // Equal text is not enough: an extra answer without text would not show in the comparison.
  await expect(answers(page)).toHaveCount(1)
}

/** How a text without marks reads once it is set. */
function asOneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}
