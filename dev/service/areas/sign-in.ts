/*
 * Signs a user in by two steps: the first remembers an e-mail or phone number under a step id, the
 * second takes that id with a code and issues a token. The token joins the set from `tokens`, and
 * signing out deletes it from there.
 */
import { randomUUID } from 'node:crypto'
import { tokenOf, tokens } from '../access.ts'
import { type Area, found, kept, refuse } from '../area.ts'
import { profile } from './account.ts'

/** What was asked to sign in, by step id. Any code of digits is right but this one. */
const WRONG_CODE = '0000'
/**
 * Entries are not removed here, so `size + 1` in step one is a fresh id each time.
 */
const steps = kept(() => new Map<number, string>())

export default {
  open: {
    'POST /auth/two-steps/step-one': ({ service, body }) => {
      const identifier = body<{ identifier?: string }>().identifier?.trim() ?? ''
      // A phone number needs a digit and at least nine more digits, spaces, brackets or hyphens,
      // after an optional plus.
      if (!/^(\S+@\S+\.\S+|\+?\d[\d ()-]{9,})$/.test(identifier)) refuse(422, 'Проверьте адрес', { errors: { identifier: ['Введите e-mail или номер телефона.'] } })
      const id = steps(service).size + 1
      steps(service).set(id, identifier)
      return { id, is_registration: identifier !== profile(service).email, identifier }
    },
    'GET /auth/registration-documents': () => ({
      data: [{ id: 1, title: 'Принимаю {условия использования}', urls: ['https://docs.example/terms'], is_required: true }, { id: 2, title: 'Хочу получать новости', urls: [], is_required: false }],
    }),
    'POST /auth/two-steps/step-two/:step': ({ service, params, body }) => {
      const identifier = found(steps(service).get(Number(params.step)), 'Код устарел')
      const { code } = body<{ code: string }>()
      if (!/^\d{4,8}$/.test(code) || code === WRONG_CODE) refuse(422, 'Неверный код', { errors: { code: ['Неверный код.'] } })
      // A phone number leaves the profile's e-mail as it is.
      if (identifier.includes('@')) profile(service).email = identifier
      // The number before the bar can repeat after a sign-out; the UUID keeps tokens distinct.
      const token = `${tokens(service).size + 1}|${randomUUID()}`
      tokens(service).add(token)
      return { token }
    },
  },
  user: {
    'DELETE /auth/token': ({ service, headers }) => { tokens(service).delete(tokenOf(headers)) },
  },
} satisfies Area
