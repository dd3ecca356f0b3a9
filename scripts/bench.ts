/*
 * Runs each `.bench.ts` file in turn through the shared runner.
 */
import { runEach } from './each.ts'

runEach('.bench.ts')
