// The quick half of `npm test`: no build, no browser. Arguments choose unit tests.
import { checkTypes, lint, report, runUnitTests } from './checks.ts'

report(await Promise.all([checkTypes(), lint(), runUnitTests(process.argv.slice(2))]))
