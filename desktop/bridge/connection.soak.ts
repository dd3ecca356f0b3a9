/*
 * Plays 200 cuts from a printed seed; it exits with 1 on a fault or if no result came.
 */
import { randomInt } from 'node:crypto'
import { playCuts } from './connection/cuts.fixture.ts'

const seed = Number(process.env.SEED) || randomInt(2 ** 31)
console.log(`SEED=${seed}`)
const { calls, results, faults } = await playCuts(200, seed)
console.log(`200 cuts, ${calls} calls, ${results} results`)
for (const fault of faults) console.error(fault)
process.exit(faults.length || !results ? 1 : 0)
