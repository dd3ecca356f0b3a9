/*
 * Decides what a reply shows once its request was refused. showSendFailure settles the reply
 * first, then gives it either an empty invitation (402 for a guest or somebody who may subscribe)
 * or a retryable danger text. sendErrorText finds that text: the service's own message where it
 * fits, else a sentence from the table below, picked by status and error code and translated under
 * the same key.
 */
import type { ChatMessage } from '~/utils/chat/records'
import { settleReply } from '~/utils/chat/reply'
import { translated, type Translate } from '~/utils/kit/translate'

/** Why the service didn't take a request; status 0 when it didn't answer at all. */
export interface SendFailure { status: number; error?: string; message?: string; reason?: string; traceId?: string }

export interface Account {
  isGuest: boolean
  /** Pays for themselves and has no plan yet. */
  maySubscribe: boolean
  hasOrganization: boolean
}

/** Turns an unanswered reply into what the user can do about it. */
export function showSendFailure(reply: ChatMessage, failure: SendFailure, account: Account, time: string, translate?: Translate): void {
  settleReply(reply, time)
  const isUnpaid = failure.status === 402
  if (isUnpaid && (account.isGuest || account.maySubscribe)) {
    // A guest gets 'auth' even when maySubscribe is set as well.
    Object.assign(reply, { variant: account.isGuest ? 'auth' : 'subscribe', content: [] })
    return
  }
  Object.assign(reply, { variant: 'danger', retryable: true, content: [{ type: 'text', text: sendErrorText(failure, translate) }] })
  // The seat is checked before the organisation, so a member with reason 'license_seat' gets
  // 'seat' and not 'organization'.
  if (isUnpaid) reply.limit = isSeatUnavailableError(failure) ? 'seat' : account.hasOrganization ? 'organization' : 'topup'
  if (failure.traceId) reply.traceId = failure.traceId
}

const RUSSIAN = {
  licenseLimit: 'Ваш лимит расходов на период лицензии исчерпан. Обратитесь к администратору организации',
  licenseSeat: 'Для вас не хватило места по лицензии организации. Обратитесь к администратору организации',
  noBalance: 'Недостаточно баланса для отправки сообщения',
  tooLarge: 'Сообщение слишком большое. Сократите текст или уберите часть файлов',
  tooManyRequests: 'Слишком много запросов. Подождите немного и попробуйте ещё раз',
  maintenance: 'Идёт обновление сервиса — сообщение не отправлено. Оно останется в поле ввода, отправьте его, когда обновление закончится',
  unavailable: 'Сервис временно недоступен. Попробуйте ещё раз',
  sendFailed: 'Не удалось отправить сообщение. Попробуйте ещё раз',
}

export function sendErrorText(failure: SendFailure, translate?: Translate): string {
  const { status, message } = failure
  // A 422 with a message shows that message as it is; 402, 413 and 429 get a fixed sentence even
  // when the service sent one. An empty message falls through too.
  if (status >= 400 && status < 500 && status !== 402 && status !== 413 && status !== 429 && message) return message
  const key = errorKey(failure)
  return translated(`common.errors.${key}`, RUSSIAN[key], translate)
}

function errorKey(failure: SendFailure): keyof typeof RUSSIAN {
  const { status } = failure
  if (status === 402) return isSeatLimitError(failure) ? 'licenseLimit' : isSeatUnavailableError(failure) ? 'licenseSeat' : 'noBalance'
  if (status === 413) return 'tooLarge'
  if (status === 429) return 'tooManyRequests'
  // Has to come before the last line, which would call a 503 for maintenance 'unavailable'.
  if (isMaintenance(failure)) return 'maintenance'
  // Status 0 and a 4xx without a message end up as 'sendFailed'.
  return status >= 500 ? 'unavailable' : 'sendFailed'
}

export function isMaintenance({ status, error }: SendFailure): boolean {
  return status === 503 && error === 'maintenance'
}

/** The organisation's spending limit is used up. */
export function isSeatLimitError({ error, message }: Partial<SendFailure>): boolean {
  return error === 'license_limit_exceeded' || message === 'License limit exceeded'
}

/** The organisation has no free seat. */
export function isSeatUnavailableError({ error, reason }: Partial<SendFailure>): boolean {
  return error === 'license_seat_unavailable' || reason === 'license_seat'
}

/**
 * Gives the spending limit sentence where no request has failed, by way of a made-up 402.
 */
export function seatLimitMessage(translate?: Translate): string {
  return sendErrorText({ status: 402, error: 'license_limit_exceeded' }, translate)
}
