/*
 * Spreads 10,000 random histories over forked copies of itself, one per available core at a time,
 * and adds up their reports. The parent prints the seed from which all others follow.
 */
import { fork } from 'node:child_process'
import { randomInt } from 'node:crypto'
import { once } from 'node:events'
import { availableParallelism } from 'node:os'
import { playTurns } from './turns.fixture.ts'

const SEQUENCES = 10_000
const PORTION = 50

if (process.send) {
  const [sequences, seed] = process.argv.slice(2).map(Number) as [number, number]
  process.send(await playTurns(sequences, seed))
  process.disconnect()
} else {
  const seed = Number(process.env.SEED) || randomInt(2 ** 31)
  console.log(`SEED=${seed}`)
  let [next, restores, faults] = [0, 0, 0]
  await Promise.all(Array.from({ length: availableParallelism() }, async () => {
    while (next < SEQUENCES) {
      const first = seed + next
      // Raised before the first `await`, so no two loops take the same seeds.
      next += PORTION
      const part = fork(import.meta.filename, [String(PORTION), String(first)])
      // A child that dies without a report counts as one fault, under the first seed of its
      // portion.
      const ended = once(part, 'exit').then(([code, signal]) => [{ restores: 0, faults: [`SEED=${first}: ended with ${code ?? signal}`] }])
      const [report] = await Promise.race([once(part, 'message'), ended]) as [Awaited<ReturnType<typeof playTurns>>]
      restores += report.restores
      faults += report.faults.length
      for (const fault of report.faults) console.error(fault)
    }
  }))
  console.log(`${SEQUENCES} sequences, ${restores} restores, ${faults} faults`)
  process.exit(faults || !restores ? 1 : 0)
}
