const RANDOM_UUID = /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/i

/** Ids of chats are random UUIDs (version 4). */
export function isUuid(text: unknown): boolean {
  return typeof text === 'string' && RANDOM_UUID.test(text)
}
