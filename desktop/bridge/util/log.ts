import { inspect } from 'node:util'
import { redactText } from '../../../code-protocol/redaction.ts'

/** Failures of tools and programs quote what they worked on, so the log gets them without their secrets. */
export function logFailure(message: string, ...facts: unknown[]): void {
  console.error(redactText([message, ...facts.map(describe)].join(' ')).value)
}

/** As plain text: between escaped quotes and line ends a secret would not be seen. */
function describe(fact: unknown): string {
  if (!(fact instanceof Error)) return typeof fact === 'string' ? fact : inspect(fact)
  const text = fact.stack ?? String(fact)
  return fact.cause === undefined ? text : `${text}\n[cause] ${describe(fact.cause)}`
}
