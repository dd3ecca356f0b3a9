import { logFailure } from './bridge/util/log.ts'

/** Ours to mend, but no reason to take the user's work away: whatever nobody took care of is logged, and the app goes on. */
export function surviveFailures(): void {
  for (const event of ['uncaughtException', 'unhandledRejection']) {
    process.on(event, (failure: unknown) => logFailure('[vesk] необработанный сбой', failure))
  }
  // The terminal that the app was started from may close. To log that would fail again, without end.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
}
