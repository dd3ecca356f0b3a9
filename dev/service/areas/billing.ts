/*
 * Answers what the account pays for: its subscription, past payments, balance packages and the
 * paywall. Only the subscription is remembered and can change; the rest is fixed data or reckoned
 * anew for each call. Dates are counted from the clock of the service, so they stay in proportion
 * when that clock is set differently.
 */
import { type Area, kept } from '../area.ts'

/**
 * In milliseconds, to be added to getTime().
 */
const DAY = 86_400_000

/** The paid plan of the account; null without one. */
export const subscription = kept((service) => ({
  id: 7, package_name: 'Плюс', price: 990, period: 1, expires_at: new Date(service.now().getTime() + 19 * DAY).toISOString(),
  is_recurring: true, renews_automatically: true, auto_renew: true, renewal_pending: false, renewal_failed: false, can_renew: false, managed: false, sponsored: false,
  card: { pan: '220070******4321', exp_date: '1128' },
}))

/**
 * Defaults for a plan on the paywall. They are spread first, so an item overrides what it names:
 * the yearly plan sets its own badge and highlight, the monthly one keeps null and false.
 */
const plan = { badge: null as string | null, note: null as string | null, is_recurring: true, highlighted: false }
/**
 * The same object answers the signed-in and the public route, so both show the same offer. The
 * default_plan_id has to match the plan_id of one of the items.
 */
const paywall = {
  format: 'blocks',
  design: {
    theme: { accent: '#2563eb', background: 'gradient' },
    blocks: [
      { type: 'hero', title: 'Vesk Плюс', subtitle: 'Больше ответов, картинок и видео', image_url: null },
      { type: 'features', title: 'Что внутри', items: [{ icon: 'i-lucide-sparkles', text: 'Умные модели без дневного лимита' }, { icon: 'i-lucide-image', text: 'Картинки и видео' }] },
      {
        type: 'plans', button: 'Оформить', default_plan_id: 2,
        items: [{ ...plan, plan_id: 2, label: 'Месяц', price: 990, period: 1 }, { ...plan, plan_id: 3, label: 'Год', badge: 'Выгоднее', price: 8900, period: 12, highlighted: true }],
      },
      { type: 'faq', title: 'Вопросы', items: [{ question: 'Можно ли отменить?', answer: 'Да, в любой момент в настройках.' }] },
    ],
    footer_links: [{ title: 'Условия', url: 'https://docs.example/terms' }],
  },
}

export default {
  user: {
    'GET /paywall': () => ({ data: paywall }),
    'GET /subscription': ({ service }) => ({ data: subscription(service) }),
    'PUT /subscription/auto-renew': ({ service, body }) => {
      const { auto_renew: isOn } = body<{ auto_renew: boolean }>()
      // Both flags tell of renewal and are set together so that they agree; is_recurring stays as
      // it was. The changed record itself is the answer.
      return { data: Object.assign(subscription(service), { auto_renew: isOn, renews_automatically: isOn }) }
    },
    'GET /payments': ({ service }) => ({
      data: [{ id: 1, title: 'Плюс на месяц', amount: 990, status: 'paid', kind: 'subscription', created_at: new Date(service.now().getTime() - 11 * DAY).toISOString(), automatic: true, card_pan: '220070******4321' }],
    }),
    'GET /balance-packages': () => ({ data: [{ id: 1, name: '1 000 000 токенов', tokens: 1_000_000, price: 490 }, { id: 2, name: '5 000 000 токенов', tokens: 5_000_000, price: 1990 }] }),
  },
  public: { 'GET /paywall': () => ({ data: paywall }) },
} satisfies Area
