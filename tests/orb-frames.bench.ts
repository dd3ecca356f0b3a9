// What forty orbs on one page cost: script runs once in a frame for all of them, and not at all when they rest.
import { chromium, type Page } from '@playwright/test'
import { chromiumPath } from '../dev/chromium.ts'
import { startService } from '../dev/service/index.ts'
import { buildIfStale } from '../scripts/build.ts'

await buildIfStale()
const service = await startService({ signedIn: true })
const browser = await chromium.launch({ executablePath: chromiumPath() })
const page = await browser.newPage({ viewport: { width: 1280, height: 2600 } })
await page.addInitScript(countFrames)
await page.goto(`${service.url}/dev/orbs?replies=40&season=2026-07-01`)
await page.getByText('Ответ 40').waitFor()

await page.getByRole('button').click()
await page.waitForTimeout(2000)
const working = await measure(page, 3000)
await page.getByRole('button').click()
// On a busy machine coming to rest takes longer; staying there must not.
for (let second = 0; second < 60 && (await measure(page, 1000)).frames; second++);
const resting = await measure(page, 5000)
// A blink is over in no time: what counts is what never ends.
const endless = await page.evaluate(() => document.getAnimations().filter(({ effect, playState }) => playState === 'running' && effect?.getTiming().iterations === Infinity).length)
await browser.close()
await service.close()

console.log(`working: ${working.frames} frames in 3 s, ${working.calls / working.frames} calls in each, ${(working.time / working.frames).toFixed(2)} ms of script`)
console.log(`resting: ${resting.frames} frames in 5 s, ${endless} animations`)
if (working.calls !== working.frames || resting.frames || endless) {
  console.error('Expected one call in a frame, and nothing that moves at rest')
  process.exitCode = 1
}

interface Count { frames: number; calls: number; time: number }

async function measure(target: Page, milliseconds: number): Promise<Count> {
  await target.evaluate(() => Object.assign(window, { counted: { frames: 0, calls: 0, time: 0 } }))
  await target.waitForTimeout(milliseconds)
  return await target.evaluate(() => (window as unknown as { counted: Count }).counted)
}

function countFrames() {
  const counted = window as unknown as { counted: Count }
  counted.counted = { frames: 0, calls: 0, time: 0 }
  const ask = window.requestAnimationFrame.bind(window)
  let last = 0
  window.requestAnimationFrame = (callback) => ask((frameTime) => {
    const start = performance.now()
    callback(frameTime)
    const { counted: count } = counted
    count.calls++
    count.time += performance.now() - start
    if (frameTime !== last) count.frames++
    last = frameTime
  })
}
