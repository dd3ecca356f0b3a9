import { buildInterface, checkTypes, lint, report, runJourneys, runUnitTests } from './checks.ts'
import { weighFirstScreen } from './first-screen.ts'

// `nuxt prepare` and `nuxt build` write the same folder, so the build waits for the types.
const [types, lints, units] = await Promise.all([checkTypes(), lint(), runUnitTests()])
// Some journeys open the pages for developers.
const build = await buildInterface({ VESK_DEV_PAGES: '1' })
const outcomes = [types, lints, units, build]
if (!build.failed) outcomes.push(weighFirstScreen(), await runJourneys())
report(outcomes)
