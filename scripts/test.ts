// All that has to hold. Names pick unit tests and journeys by their path, and leave the rest out.
import { globSync } from 'node:fs'
import { build, buildIfStale } from './build.ts'
import { checkTypes, lint, type Outcome, report, root, runJourneys, runUnitTests } from './checks.ts'
import { weighFirstScreen } from './first-screen.ts'

const names = process.argv.slice(2)
report(await (names.length ? testSome() : testAll()))

async function testAll(): Promise<Outcome[]> {
  // `nuxt prepare` and `nuxt build` write the same folder, so the build waits for the types.
  const outcomes = await Promise.all([checkTypes(), lint(), runUnitTests()])
  const built = await build()
  return built.failed ? [...outcomes, built] : [...outcomes, built, weighFirstScreen(), await runJourneys()]
}

async function testSome(): Promise<Outcome[]> {
  const journeys = globSync('tests/*.test.ts', { cwd: root }).filter((path) => names.some((name) => path.includes(name)))
  const units = await runUnitTests([...names, ...(journeys.length ? ['--passWithNoTests'] : [])])
  if (!journeys.length) return [units]
  const built = await buildIfStale(() => console.log('Building the interface…'))
  const outcomes = built ? [units, built] : [units]
  return built?.failed ? outcomes : [...outcomes, await runJourneys(journeys)]
}
