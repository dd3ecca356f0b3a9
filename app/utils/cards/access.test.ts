/*
 * Checks the access card by its translation keys instead of real texts. Each case overrides a few
 * default facts, and `toMatchObject` compares the listed parts alone, so a case names just what it
 * is about. An `undefined` there demands that the option is missing.
 */
import { expect, test } from 'vitest'
import { accessCard, type AccessFacts } from './access'

/**
 * Cuts the card's own prefix and appends the values, so one minute left reads `waitHint minutes
 * 1`; the paywall's keys keep their full path.
 */
const translate = (key: string, named = {}) => [key.replace('cards.access.', ''), ...Object.values(named)].join(' ')
/**
 * 20:59:30 UTC is 23:59:30 in Moscow; seconds are ignored, so 1440 − 1439 = 1 minute is left.
 */
const open = (facts: Partial<AccessFacts>) => accessCard({
  kind: 'auth', isStopped: false, spendable: 0, now: new Date('2026-01-09T20:59:30Z'), language: 'ru', free: {}, contacts: '', renewal: null, offer: [], ...facts,
}, translate)

const plan = (id: number, price: number) => ({ plan_id: id, price, period: 1 })

// At 21:00 UTC it is 00:00 in Moscow, so the full 1440 minutes read as 24 hours 0 minutes. With
// two plans the default one gives the price of 500, though 990 comes first.
test.each<[string, Partial<AccessFacts>, object]>([
  ['a guest may sign in or wait for midnight in Moscow', { free: { guest: true } }, { title: 'title.free', text: 'notSent', main: { hint: 'signInHint' }, second: { hint: 'waitHint minutes 1' } }],
  ['a new day has just begun', { free: { guest: true }, now: new Date('2026-01-09T21:00:00Z') }, { second: { hint: 'waitHint hoursMinutes 24 0' } }],
  ['nothing comes free', { free: { free: true } }, { main: { hint: 'signInFree' }, second: undefined }],
  ['a plan with its price', { kind: 'subscribe', offer: [{ type: 'hero', title: ' Плюс ' }, { type: 'plans', items: [plan(1, 990)] }] }, { main: { title: 'Плюс', hint: 'noDailyLimit · pages.paywall.perMonth 990 ₽' } }],
  ['the usual one of several plans', { kind: 'subscribe', offer: [{ type: 'plans', default_plan_id: 2, items: [plan(1, 990), plan(2, 500)] }] }, { main: { title: 'subscription', hint: 'noDailyLimit · from pages.paywall.perMonth 500 ₽' } }],
  ['no plan is known', { kind: 'subscribe' }, { main: { hint: 'noDailyLimit' } }],
  ['a spent balance is filled up or renewed', { kind: 'topup', renewal: '2026-02-03T12:00:00' }, { main: { button: 'topUp' }, second: { hint: 'waitRenewalHint 3 февраля' } }],
  ['a member without a seat can only ask', { kind: 'seat', isStopped: true, contacts: ' Ольга ' }, { text: 'stoppedOrg', main: undefined, second: { hint: 'askAdminSeatHint', contacts: 'Ольга' }, action: { isEnabled: false, hint: 'continueHint' } }],
  ['a stopped reply goes on once it is paid for', { kind: 'topup', isStopped: true, spendable: 1 }, { text: 'stopped', action: { label: 'continue', isEnabled: true, hint: undefined } }],
])('%s', (_, facts, card) => {
  expect(open(facts)).toMatchObject(card)
})
