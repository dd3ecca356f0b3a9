import { inspect } from 'node:util'
import { redactText } from '../../../code-protocol/redaction.ts'

/** Failures of tools and programs quote what they worked on, so the log gets them without their secrets. */
export function logFailure(message: string, ...facts: unknown[]): void {
  const text = [message, ...facts.map((fact) => (typeof fact === 'string' ? fact : inspect(fact)))].join(' ')
  console.error(redactText(text).value)
}
