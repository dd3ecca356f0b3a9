/*
 * Plays 200 kills from a printed seed, which SEED can repeat, and exits with 1 on faults or if
 * nothing was restored.
 */
import { randomInt } from 'node:crypto'
import { playKills } from './kills.fixture.ts'

const seed = Number(process.env.SEED) || randomInt(2 ** 31)
console.log(`SEED=${seed}`)
const { restored, faults } = await playKills(200, seed)
console.log(`200 kills, ${restored} folders put back`)
for (const fault of faults) console.error(fault)
process.exit(faults.length || !restored ? 1 : 0)
