/*
 * Freezes the clock at chosen moments and reads the first ten characters of an id back as a
 * base-32 number.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ALPHABET, ulid } from './ids.ts'

afterEach(() => { vi.useRealTimers() })

test.each([0, 31, 32, Date.UTC(2026, 11, 31)])('an id made at %i says so', (now) => {
  vi.useFakeTimers({ now })
  const id = ulid()
  expect(id).toMatch(new RegExp(`^[${ALPHABET}]{26}$`))
  expect(Array.from(id.slice(0, 10)).reduce((time, digit) => time * 32 + ALPHABET.indexOf(digit), 0)).toBe(now)
})
