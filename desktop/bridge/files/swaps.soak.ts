import { randomInt } from 'node:crypto'
import { playSwaps } from './swaps.fixture.ts'

const seed = Number(process.env.SEED) || randomInt(2 ** 31)
console.log(`SEED=${seed}`)
const { answered, faults } = await playSwaps(100_000, seed)
console.log(`100,000 calls, ${answered} answered`)
for (const fault of faults) console.error(fault)
process.exit(faults.length || !answered ? 1 : 0)
