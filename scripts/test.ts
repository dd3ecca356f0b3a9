import { buildInterface, checkTypes, lint, report, runJourneys, runUnitTests } from './checks.ts'

// `nuxt prepare` and `nuxt build` write the same folder, so the build waits for the types.
const [types, lints, units] = await Promise.all([checkTypes(), lint(), runUnitTests()])
const build = await buildInterface()
const outcomes = [types, lints, units, build]
if (!build.failed) outcomes.push(await runJourneys())
report(outcomes)
