/*
 * Hands the ending `.soak.ts` to `runEach`, which does the rest.
 */
import { runEach } from './each.ts'

runEach('.soak.ts')
