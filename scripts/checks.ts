/*
 * Runs the project's tools as child processes and brings their results into one shape, which the
 * calling scripts collect and print. Types, lint and build are judged by exit code alone; the two
 * test runs also write a JSON report, which is read once and deleted. A failing tool gives a value
 * and not a rejection, so checks can run side by side and still all reach the final report, which
 * ends the process.
 */
import { spawn } from 'node:child_process'
import { readFile, rm } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

/** What tells a script to end; the last comes when whoever started it is gone. */
export const ENDINGS = ['SIGINT', 'SIGTERM', 'SIGHUP', 'disconnect']

/**
 * A check counts as passed when `failed` is 0; `output` is printed only for the others. Tests
 * named in `retried` are already counted in `passed`.
 */
export interface Outcome { name: string; passed: number; failed: number; output: string; /** Passed only when tried again. */ retried?: string[] }

/** Types and lint count as one check each: they pass or fail as a whole. */
export async function checkTypes(): Promise<Outcome> {
  // Has to finish first: it writes the `.nuxt/tsconfig.app.json` that `vue-tsc` reads below.
  const prepared = await run('nuxt', ['prepare'])
  if (prepared.code !== 0) return asOne('types', prepared)
  const [app, node] = await Promise.all([
    run('vue-tsc', ['--noEmit', '-p', '.nuxt/tsconfig.app.json']),
    run('tsc', ['-p', 'tsconfig.node.json']),
  ])
  // The first code that isn't 0 wins: 0 and 2 give 2, so one failing half fails the whole, and the
  // output of both is kept.
  return asOne('types', { code: app.code || node.code, output: app.output + node.output })
}

export async function lint(): Promise<Outcome> {
  return asOne('lint', await run('oxlint', []))
}

export async function runUnitTests(filters: string[] = []): Promise<Outcome> {
  // The process id keeps two runs at the same time from overwriting each other's report.
  const report = `.cache/unit-${process.pid}.json`
  const result = await run('vitest', ['run', '--reporter=default', '--reporter=json', `--outputFile.json=${report}`, ...filters])
  const counts = await readReport<UnitReport>(report)
  // A test file that breaks while loading has a failed suite but no failed test, so 0 tests and 1
  // suite give 1. The larger number is taken, not the sum, because a failed test also fails its
  // suite. Without a readable report it counts as one failure.
  const failed = counts ? Math.max(counts.numFailedTests, counts.numFailedTestSuites) : 1
  // An error outside the tests can end the run with a bad exit code though no test failed;
  // `Math.max` then still makes it 1.
  return { name: 'unit tests', passed: counts?.numPassedTests ?? 0, failed: result.code === 0 ? failed : Math.max(failed, 1), output: result.output, retried: retriedUnitTests(counts) }
}

export async function runJourneys(filters: string[] = []): Promise<Outcome> {
  const report = `.cache/journeys-${process.pid}.json`
  const result = await run('playwright', ['test', '-c', 'tests/playwright.config.ts', ...filters], { PLAYWRIGHT_JSON_OUTPUT_FILE: report })
  const journeys = await readReport<JourneyReport>(report)
  const stats = journeys?.stats
  const failed = stats ? stats.unexpected : 1
  // Flaky journeys passed in the end, so 40 expected and 2 flaky give 42 passed; their titles go
  // into `retried`.
  return { name: 'journeys', passed: (stats?.expected ?? 0) + (stats?.flaky ?? 0), failed: result.code === 0 ? failed : Math.max(failed, 1), output: result.output, retried: retriedJourneys(journeys?.suites) }
}

export async function buildInterface(env: Record<string, string> = {}): Promise<Outcome> {
  return asOne('build', await run('nuxt', ['build'], env))
}

export function report(outcomes: Outcome[]): never {
  for (const { name, failed, output } of outcomes) if (failed) console.log(`\n── ${name}\n${output.trim()}`)
  console.log()
  // The count is shown only above 1, so checks that pass or fail as a whole stand without a
  // number.
  for (const { name, passed, failed } of outcomes) console.log(`${failed ? '✗' : '✓'} ${name}${passed + failed > 1 ? ` (${passed + failed})` : ''}`)
  for (const name of outcomes.flatMap(({ retried }) => retried ?? [])) console.log(`! passed only when tried again: ${name}`)
  const sum = (key: 'passed' | 'failed') => outcomes.reduce((total, outcome) => total + outcome[key], 0)
  console.log(`\n${sum('passed')} passed, ${sum('failed')} failed`)
  process.exit(sum('failed') ? 1 : 0)
}

interface UnitReport {
  numPassedTests: number; numFailedTests: number; numFailedTestSuites: number
  testResults: { assertionResults: { fullName: string; status: string; failureMessages: string[] }[] }[]
}

interface JourneyReport { stats: { expected: number; unexpected: number; flaky: number }; suites: JourneySuite[] }
interface JourneySuite { suites?: JourneySuite[]; specs: { title: string; tests: { status: string }[] }[] }

/**
 * A passed test that still carries failure messages failed in an earlier attempt.
 */
function retriedUnitTests(report?: UnitReport): string[] {
  return (report?.testResults ?? []).flatMap(({ assertionResults }) => assertionResults)
    .filter(({ status, failureMessages }) => status === 'passed' && failureMessages.length).map(({ fullName }) => fullName)
}

/**
 * Suites nest to any depth; one without inner suites passes `undefined`, which the default turns
 * into an empty list and so ends the recursion.
 */
function retriedJourneys(suites: JourneySuite[] = []): string[] {
  return suites.flatMap(({ suites: inner, specs }) => [
    ...specs.filter(({ tests }) => tests.some(({ status }) => status === 'flaky')).map(({ title }) => title),
    ...retriedJourneys(inner),
  ])
}

function asOne(name: string, { code, output }: { code: number; output: string }): Outcome {
  return { name, passed: code ? 0 : 1, failed: code ? 1 : 0, output }
}

/**
 * A missing or broken report gives `undefined`, which the callers count as a failure. The file is
 * removed in either case.
 */
async function readReport<T>(path: string): Promise<T | undefined> {
  try {
    return JSON.parse(await readFile(new URL(`../${path}`, import.meta.url), 'utf8')) as T
  } catch {
    return undefined
  } finally {
    await rm(new URL(`../${path}`, import.meta.url), { force: true })
  }
}

/** Once we are told to end, so is the program, and nothing follows it. */
function run(program: string, args: string[], env: Record<string, string> = {}): Promise<{ code: number; output: string }> {
  // Doesn't reject: a program that can't be started resolves with code 1 and the reason as its
  // output.
  return new Promise((resolve) => {
    const child = spawn(program, args, { cwd: root, env: { ...process.env, NO_COLOR: '1', ...env }, stdio: ['ignore', 'pipe', 'pipe'] })
    let isEnding = false
    const end = () => {
      isEnding = true
      // Nuxt would finish its build first.
      child.kill('SIGKILL')
    }
    for (const event of ENDINGS) process.on(event, end)
    // Both streams share one list, which keeps the pieces in order of arrival. They are decoded
    // only once joined, since a character of several bytes may be split between two pieces.
    const pieces: Buffer[] = []
    child.stdout.on('data', (piece) => pieces.push(piece))
    child.stderr.on('data', (piece) => pieces.push(piece))
    child.on('error', (error) => resolve({ code: 1, output: `${program}: ${error.message}` }))
    child.on('close', (code) => {
      if (isEnding) process.exit(1)
      for (const event of ENDINGS) process.off(event, end)
      // The code is `null` when a signal ended the program, and that counts as a failure.
      resolve({ code: code ?? 1, output: Buffer.concat(pieces).toString() })
    })
  })
}
