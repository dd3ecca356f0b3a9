/*
 * Checks the cut after fifty lines: `a` takes the first, so 49 of the comment's sixty lines stay
 * before it and 11 follow.
 */
import { expect, test } from 'vitest'
import { inLineGroups } from './line-groups'

test('a comment over a cut stays a comment on both sides', () => {
  const lines = (count: number) => 'x\n'.repeat(count)
  expect(inLineGroups(`a\n<span class="c">${lines(60)}</span>&lt;`)).toEqual([
    `a\n<span class="c">${lines(49)}</span>`,
    `<span class="c">${lines(11)}</span>&lt;`,
  ])
})
