import { randomInt } from 'node:crypto'
import { playSwaps } from './swaps.fixture.ts'

const seed = Number(process.env.SEED) || randomInt(2 ** 31)
console.log(`SEED=${seed}`)
let isFaulty = false
for (let round = 1; round <= 10; round++) {
  const { answered, faults } = await playSwaps(10_000, seed + round)
  console.log(`${round}0,000 calls, of the last ${answered} answered`)
  for (const fault of faults) console.error(fault)
  isFaulty ||= faults.length > 0 || !answered
}
process.exit(isFaulty ? 1 : 0)
