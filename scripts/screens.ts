// A picture of every screen, in both languages and designs, wide and narrow. An argument picks screens by name.
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { chromiumPath } from '../dev/chromium.ts'
import { profile } from '../dev/service/areas/account.ts'
import { startService } from '../dev/service/index.ts'
import { type Screen, screens } from '../tests/screens.ts'
import { buildIfStale } from './build.ts'
import { root } from './checks.ts'

const SIZES = { wide: { width: 1280, height: 800 }, narrow: { width: 390, height: 844 } }
const folder = join(root, '.cache', 'screens')
const picked = screens.filter(({ name }) => name.includes(process.argv[2] ?? ''))

await buildIfStale()
const browser = await chromium.launch({ executablePath: chromiumPath() })
const variants = picked.flatMap((screen) => ['next', 'classic'].flatMap((design) =>
  (['ru', 'en'] as const).flatMap((locale) => Object.keys(SIZES).map((size) => ({ screen, design, locale, size: size as keyof typeof SIZES })))))

const workers = Array.from({ length: 4 }, async () => {
  for (let variant = variants.pop(); variant; variant = variants.pop()) await picture(variant)
})
await Promise.all(workers)
await browser.close()
console.log(`The pictures are in ${folder}`)

async function picture({ screen, design, locale, size }: { screen: Screen; design: string; locale: 'ru' | 'en'; size: keyof typeof SIZES }) {
  await using service = await startService({ pace: 0 })
  const context = await browser.newContext({ viewport: SIZES[size], locale: locale === 'ru' ? 'ru-RU' : 'en-US', baseURL: service.url })
  profile(service).locale = locale
  const page = await context.newPage()
  const file = join(folder, `${screen.name}-${design}-${locale}-${size}.png`)
  try {
    await page.goto(screen.path, { waitUntil: 'networkidle' })
    await page.locator('#vesk-splash').waitFor({ state: 'detached' })
    if (design === 'classic') await page.evaluate(leaveNextDesign)
    await screen.prepare?.(page)
    await page.screenshot({ path: file })
  } catch (error) {
    console.error(`${file}: ${(error as Error).message}`)
    process.exitCode = 1
  }
  await context.close()
}

/** As on a domain that has only the classic design. */
function leaveNextDesign() {
  const { payload } = (window as unknown as { useNuxtApp: () => { payload: { state: { $sdomainConfig: { design: { available: boolean } } } } } }).useNuxtApp()
  payload.state.$sdomainConfig.design.available = false
}
