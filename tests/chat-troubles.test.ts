// Refusals, lost connections and second windows: no reply under another question, no message twice, no word lost.
import { profile } from '../dev/service/areas/account.ts'
import { chatOf } from '../dev/service/areas/chats.ts'
import { answerNextWith } from '../dev/service/areas/conversation.ts'
import { answers, ask, askFromElsewhere, openChat, questions } from './support/chat.ts'
import { follow } from './support/interface.ts'
import { expect, test } from './support/journey.ts'

// The permission is given only after the second message was refused, so the rest of the first
// reply arrives while a failed question stands below it. It must still land in the first answer.
test('a permission question stays with its reply while the next message is refused', async ({ page, service }) => {
  await openChat(page, service)
  answerNextWith(service, async (reply) => {
    await reply.say('Нужен файл. ')
    await reply.ask([{ id: 'call', tool: 'write_file', target: 'план.md', mode: 'edit' }])
    await reply.say('Записано.')
  })
  // Scripts are used in the order they were queued. The refused message uses none, so this one is
  // still there for the second try.
  answerNextWith(service, (reply) => reply.say('Второй ответ.'))
  await ask(page, 'Запиши план')
  await expect(page.getByText('write_file · план.md')).toBeVisible()
  service.reply('POST /chats/:id/messages', 429)
  await ask(page, 'И расскажи о нём')
  await expect(page.getByText('Слишком много запросов')).toBeVisible()

  await page.getByRole('button', { name: 'Разрешить один раз' }).click()
  await expect(answers(page)).toHaveText([/^Нужен файл\.\s*Записано\.$/, /^Слишком много запросов/])
  await page.getByRole('button', { name: 'Повторить' }).click()
  await expect(answers(page)).toHaveText([/^Нужен файл\.\s*Записано\.$/, 'Второй ответ.'])
})

// The service gets the message, but the page never hears so. Trying again must find the turn that
// exists instead of making a second one.
test('a message that arrived is not sent again, however early its author tries again', async ({ page, service }) => {
  const chat = await openChat(page, service)
  // News from the service comes ten seconds late, so the page can't learn from it in time that the
  // message arrived.
  service.lag = 10_000
  answerNextWith(service, (reply) => reply.say('Ответ.'))
  service.lose('POST /chats/:id/messages')
  // Whether it arrived can't be known yet, also not while its author tries again.
  service.reply('GET /chats/:id/turns', 502, {}, {}, 3)
  await ask(page, 'Дошло?')
  await expect(page.getByText('Сервис временно недоступен')).toBeVisible()
  await page.getByRole('button', { name: 'Повторить' }).click()
  await expect(answers(page)).toHaveText(['Ответ.'])
  // The service's own list is the proof: one answer on the page could still hide a second turn.
  await expect.poll(() => chatOf(service, chat).turns.length).toBe(1)
})

// The added text is still on its way when the reply it was meant for ends. It must become the next
// question, and neither get lost nor be asked twice.
test('a text added just as the reply ends is asked once', async ({ page, service }) => {
  const chat = await openChat(page, service)
  const pause = Promise.withResolvers<void>()
  answerNextWith(service, async (reply) => {
    await reply.say('Первый ответ.')
    await pause.promise
  })
  answerNextWith(service, (reply) => reply.say(`${'Слово '.repeat(200)}конец.`))
  await ask(page, 'Начинай')
  await expect(page.getByText('Первый ответ.')).toBeVisible()
  // The answer to the added text takes 700 ms and the reply ends after about 100, so the end falls
  // between sending and answer.
  service.slow('POST /chats/:id/inject', 700)
  await ask(page, 'А ещё?')
  await page.waitForTimeout(100)
  pause.resolve()
  await expect(answers(page)).toHaveText(['Первый ответ.', /^Слово .* конец\.$/])
  // Splitting by the text gives two pieces exactly when it occurs once; a second copy in the turns
  // would give three.
  expect(JSON.stringify(chatOf(service, chat).turns).split('А ещё?')).toHaveLength(2)
})

test('trying again asks the question that stands above, and the answer comes under it', async ({ page, service }) => {
  const chat = await openChat(page, service)
  service.reply('POST /chats/:id/messages', 429)
  await ask(page, 'Отклонённый вопрос')
  await expect(page.getByText('Слишком много запросов')).toBeVisible()

  answerNextWith(service, async (reply) => {
    await reply.say('Начало')
    // A promise that never settles keeps the reply open, so only the stop can end it.
    await new Promise(() => {})
  })
  // The answer quotes the question it was given, which shows that the refused question was sent
  // and not the one from the phone.
  answerNextWith(service, (reply) => reply.say(`Ответ на «${reply.question}».`))
  await askFromElsewhere(service, chat, 'С телефона')
  await expect(page.getByText('Начало')).toBeVisible()
  await page.getByRole('button', { name: 'Остановить', exact: true }).click()
  await expect(page.getByText('ответ остановлен пользователем')).toBeVisible()
  await page.getByRole('button', { name: 'Повторить' }).click()
  // The refused question was written first but stands second, because it enters the chat only when
  // it is tried again.
  await expect(questions(page)).toHaveText(['С телефона', 'Отклонённый вопрос'])
  await expect(answers(page)).toHaveText([/^Начало/, 'Ответ на «Отклонённый вопрос».'])
})

test('a window that only looks on shows each answer under its question, however late it hears of them', async ({ page, context, service }) => {
  const chat = await openChat(page, service)
  const other = await context.newPage()
  await other.goto(`/chat/${chat}`)
  // Both windows must be listening before anything is asked, or the second would miss the news
  // that this test is about.
  await expect.poll(() => service.listeners(`chat.${chat}`)).toBe(2)
  service.lag = 1000
  for (const [question, answer] of [['Раз?', 'Первый ответ.'], ['Два?', 'Второй ответ.'], ['Три?', 'Третий ответ.']] as const) {
    answerNextWith(service, (reply) => reply.say(answer))
    await ask(page, question)
    await expect(page.getByText(answer)).toBeVisible()
  }
  // Longer than the lag of 1000 ms, so the late news of the last turn has come in too. Checking
  // sooner could pass before late news puts an answer in the wrong place.
  await page.waitForTimeout(1500)
  for (const window of [page, other]) {
    await expect(questions(window)).toHaveText(['Раз?', 'Два?', 'Три?'])
    await expect(answers(window)).toHaveText(['Первый ответ.', 'Второй ответ.', 'Третий ответ.'])
  }
})

test('a window that was kept from listening at first hears of other devices all the same', async ({ page, service }) => {
  // Set before the page opens, since it asks for leave to listen while loading. Two refusals mean
  // that it has to try a third time.
  service.reply('POST /api/broadcasting/auth', 502, {}, {}, 2)
  const chat = await openChat(page, service)
  // A listener here proves that the page kept trying; without one the question from the phone
  // would go unheard.
  await expect.poll(() => service.listeners(`chat.${chat}`)).toBe(1)
  answerNextWith(service, (reply) => reply.say('Ответ на вопрос с телефона.'))
  await askFromElsewhere(service, chat, 'С телефона')
  await expect(answers(page)).toHaveText(['Ответ на вопрос с телефона.'])
})

test('a reply that is stopped on a dead connection shows all that was written', async ({ page, service }) => {
  await openChat(page, service)
  // Tells when the service has written everything, which on a stalled connection is not when the
  // page has received it.
  const isWritten = Promise.withResolvers<void>()
  answerNextWith(service, async (reply) => {
    await reply.say('Слово за словом. '.repeat(30))
    isWritten.resolve()
    await new Promise(() => {})
  })
  // The connection goes silent partway without closing, so at the stop the page has to get the
  // missing rest in another way.
  service.stall('POST /chats/:id/messages', 400)
  await ask(page, 'Рассказывай')
  await isWritten.promise
  await page.getByRole('button', { name: 'Остановить', exact: true }).click()
  // Anchored at both ends with a count of exactly 30, so a lost sentence fails as surely as a
  // doubled one.
  await expect(answers(page)).toHaveText([new RegExp(`^(Слово за словом\\. ?){30}\\s*\\[ответ остановлен пользователем\\]$`)])
})

test('once the network is back a broken reply goes on at once', async ({ page, service }) => {
  await openChat(page, service)
  const pause = Promise.withResolvers<void>()
  answerNextWith(service, async (reply) => {
    await reply.say('Начало, ')
    await pause.promise
    await reply.say('конец.')
  })
  await ask(page, 'Рассказывай')
  await expect(page.getByText('Начало,')).toBeVisible()
  await service.goAway()
  // Two attempts fail; the third would come ten seconds later.
  await page.waitForTimeout(9000)
  // The service has to be back before the `online` event, as the attempt that the event sets off
  // must succeed.
  await service.comeBack()
  pause.resolve()
  await page.evaluate(() => { dispatchEvent(new Event('online')) })
  // Three seconds is well short of the next planned attempt, so the reply can only be whole in
  // time if the event itself started one.
  await expect(answers(page)).toHaveText([/^Начало,\s*конец\.$/], { timeout: 3000 })
})

test('an answer shows although what sets it could not be fetched at first', async ({ page, service }) => {
  await openChat(page, service)
  // What the page needs to open must be loaded before the block below; only what it fetches later
  // for the answer is meant to fail.
  await page.waitForLoadState('networkidle')
  await page.route('**/_nuxt/**', (route) => route.abort())
  // Listened for before asking, and awaited before the block is lifted, so at least one file has
  // surely failed.
  const isMissing = page.waitForEvent('requestfailed')
  answerNextWith(service, (reply) => reply.say('Вот ответ.'))
  await ask(page, 'Покажи')
  await isMissing
  await page.unroute('**/_nuxt/**')
  await expect(answers(page)).toHaveText(['Вот ответ.'])
})

test('what was typed, opened and scrolled outlives a pause of the service', async ({ page, service }) => {
  const chat = await openChat(page, service)
  // Eighty paragraphs make the chat long enough to be scrolled to 300.
  answerNextWith(service, (reply) => reply.say('Строка.\n\n'.repeat(80)))
  await ask(page, 'Расскажи')
  // A reply that is still growing could move the view, so the scroll position is set only after
  // its end.
  await expect.poll(() => chatOf(service, chat).turns[0]?.status).toBe('completed')
  const scroller = page.locator('[data-scroller]')
  await scroller.evaluate((element) => { element.scrollTop = 300 })
  await page.getByRole('textbox').pressSequentially('Недописанное')

  service.push('system', 'system.status', { updating: true, message: null, started_at: null })
  await expect(page.getByRole('textbox')).toBeHidden()
  await expect(page.getByRole('heading')).toHaveText('Небольшая пауза')
  service.push('system', 'system.status', { updating: false, message: null, started_at: null })
  await expect(page.getByRole('textbox')).toHaveValue('Недописанное')
  // Exactly the old position: a page that was built anew would start at the top or the bottom.
  expect(await scroller.evaluate((element) => element.scrollTop)).toBe(300)
})

test('a form that stands open over the page outlives a pause, too', async ({ page, service }) => {
  await page.goto('/dev/kit')
  await page.getByRole('button', { name: 'Большое окно' }).click()
  const field = page.getByRole('dialog').getByRole('searchbox')
  await field.fill('кижи')
  // Without a listener the push would go nowhere and the pause would never show.
  await expect.poll(() => service.listeners('system')).toBe(1)
  service.push('system', 'system.status', { updating: true, message: null, started_at: null })
  await expect(field).toBeHidden()
  // This time no push ends the pause; the page asks the service itself and learns that it is
  // available.
  await page.getByRole('button', { name: 'Проверить сейчас' }).click()
  await expect(field).toHaveValue('кижи')
})

test('a question that failed is in the message box again after a reload', async ({ page, service }) => {
  await openChat(page, service)
  service.reply('POST /chats/:id/messages', 429)
  await ask(page, 'Важный вопрос')
  await expect(page.getByText('Слишком много запросов')).toBeVisible()
  await page.getByRole('textbox').pressSequentially('И ещё')
  await page.reload()
  // The failed question comes first and the newer draft after it, the order in which they were
  // written.
  await expect(page.getByRole('textbox')).toHaveValue(/^Важный вопрос\s*И ещё$/)
})

test('a message that an update turned away is in the message box once the update is over', async ({ page, service }) => {
  await openChat(page, service)
  // Unlike a 429, which leaves the question in the chat with a button to try again, this refusal
  // brings up the pause screen and gives the text back to the message box.
  service.reply('POST /chats/:id/messages', 503, { error: 'maintenance' })
  await ask(page, 'Важный вопрос')
  await expect(page.getByRole('textbox')).toBeHidden()
  await page.getByRole('button', { name: 'Проверить сейчас' }).click()
  await expect(page.getByRole('textbox')).toHaveValue('Важный вопрос')
  // Once it is back in the box the text has to be kept like any other draft, so a reload must not
  // lose it.
  await page.reload()
  await expect(page.getByRole('textbox')).toHaveValue('Важный вопрос')
})

// The two questions fail in different ways: the first stays in the chat, the second returns to the
// box. The reload brings both into the box, older one first, and neither twice.
test('failed questions are all in the message box again after a reload, each once', async ({ page, service }) => {
  await openChat(page, service)
  service.reply('POST /chats/:id/messages', 429)
  await ask(page, 'да')
  await expect(page.getByText('Слишком много запросов')).toBeVisible()
  service.reply('POST /chats/:id/messages', 503, { error: 'maintenance' })
  await ask(page, 'Когда же?')
  await page.getByRole('button', { name: 'Проверить сейчас' }).click()
  await expect(page.getByRole('textbox')).toHaveValue('Когда же?')
  await page.reload()
  await expect(page.getByRole('textbox')).toHaveValue(/^да\s*Когда же\?$/)
})

test('a message that is turned away after its author has left waits in its own chat', async ({ page, service }) => {
  const other = await openChat(page, service)
  const chat = await openChat(page, service)
  // `hold` keeps the request open and `reply` sets what it will be told. So the refusal comes at
  // the moment of `release`, when the window already shows the other chat.
  const refusal = service.hold('POST /chats/:id/messages')
  service.reply('POST /chats/:id/messages', 503, { error: 'maintenance' })
  await ask(page, 'Важный вопрос')
  await refusal.arrived
  await follow(page, `/chat/${other}`)
  await page.getByRole('textbox').pressSequentially('Другое')
  refusal.release()
  await page.getByRole('button', { name: 'Проверить сейчас' }).click()
  // The refused text must not mix with the draft of the chat that happens to be open.
  await expect(page.getByRole('textbox')).toHaveValue('Другое')
  await page.goto(`/chat/${chat}`)
  await expect(page.getByRole('textbox')).toHaveValue('Важный вопрос')
})

test('what one user has typed does not show to the next one', async ({ page, service }) => {
  await openChat(page, service)
  await page.getByRole('textbox').pressSequentially('Тайна')
  // This first reload shows that drafts are kept at all; without it the empty box below would
  // prove nothing.
  await page.reload()
  await expect(page.getByRole('textbox')).toHaveValue('Тайна')
  // The same tab, with its `sessionStorage` intact, now belongs to another user as far as the
  // service says.
  profile(service).id += 1
  await page.reload()
  await expect(page.getByRole('textbox')).toHaveValue('')
  // Hiding the draft is not enough: it must be gone from the storage, where the next user could
  // read it.
  expect(await page.evaluate(() => JSON.stringify(sessionStorage))).not.toContain('Тайна')
})

test('a question for which no chat could be made comes back beside what was typed meanwhile', async ({ page, service }) => {
  await page.goto('/')
  const refusal = service.hold('POST /chats')
  service.reply('POST /chats', 500)
  await ask(page, 'Первое')
  // The request has reached the service but has no answer yet, so the second text is typed while
  // the fate of the first is open.
  await refusal.arrived
  await page.getByRole('textbox').pressSequentially('Второе')
  refusal.release()
  await expect(page.getByRole('textbox')).toHaveValue(/^Первое\s*Второе$/)
})
