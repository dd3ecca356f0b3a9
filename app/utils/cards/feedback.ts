/** What can be wrong with an answer; the service reads the words, whatever the interface's language. */
export const FEEDBACK_REASONS = {
  facts: 'Ошибся в фактах',
  notAnswered: 'Не ответил на вопрос',
  offTopic: 'Не по делу',
  tooLong: 'Слишком длинно',
  formatting: 'Не то оформление',
  notDone: 'Не сделал, что просили',
}

export type FeedbackReason = keyof typeof FEEDBACK_REASONS

export const FEEDBACK_COMMENT_LIMIT = 5000

/** Reasons in the order in which they were picked, then the comment: all that is sent. */
export function feedbackText(reasons: FeedbackReason[], comment: string): string {
  return [reasons.map((reason) => FEEDBACK_REASONS[reason]).join(', '), comment.trim()].filter(Boolean).join('\n\n').slice(0, FEEDBACK_COMMENT_LIMIT)
}
