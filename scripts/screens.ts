// A picture of every screen, wide and on a phone: in both languages and designs, and in Russian in every look.
// Arguments pick pictures by parts of their names: `npm run screens toasts glass`.
import './app-modules.mjs'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { chromiumPath } from '../dev/chromium.ts'
import { profile } from '../dev/service/areas/account.ts'
import { startService } from '../dev/service/index.ts'
import { type Screen, screens } from '../tests/screens.ts'
import { buildIfStale } from './build.ts'
import { root } from './checks.ts'

interface Variant { name: string; screen: Screen; design: string; theme?: string; appearance?: string; locale: 'ru' | 'en'; size: keyof typeof SIZES }

const SIZES = { wide: { width: 1280, height: 800 }, phone: { width: 320, height: 693 } }
/** Without snow and lights. */
const PLAIN_DAY = '2026-10-01T12:00'

const { THEMES } = await import('../app/utils/look/themes.ts')
const folder = join(root, '.cache', 'screens')
const designs = [
  { design: 'classic' },
  ...THEMES.flatMap(({ id, appearances }) => appearances.map((appearance) => ({ design: 'next', theme: id, appearance: appearance.id }))),
]
const variants: Variant[] = screens.flatMap((screen) => designs.flatMap((look) => (['ru', 'en'] as const).flatMap((locale) =>
  (['wide', 'phone'] as const).map((size) => ({ ...look, name: [screen.name, ...Object.values(look), locale, size].join('-'), screen, locale, size })))))
  .filter(({ theme, locale }) => locale === 'ru' || !theme || theme === 'vesk')
  .filter(({ name }) => process.argv.slice(2).every((part) => name.includes(part)))

process.env.VESK_DEV_PAGES = '1'
await buildIfStale()
const browser = await chromium.launch({ executablePath: chromiumPath() })

const workers = Array.from({ length: 4 }, async () => {
  for (let variant = variants.pop(); variant; variant = variants.pop()) await picture(variant)
})
await Promise.all(workers)
await browser.close()
console.log(`The pictures are in ${folder}`)

async function picture({ name, screen, design, theme, appearance, locale, size }: Variant) {
  await using service = await startService({ pace: 0 })
  const context = await browser.newContext({ viewport: SIZES[size], locale: locale === 'ru' ? 'ru-RU' : 'en-US', baseURL: service.url })
  await context.addInitScript(([look, day]) => {
    if (look) localStorage.setItem('vesk:look', look)
    localStorage.setItem('vesk:season-shift', String(Date.parse(day) - Date.now()))
  }, [theme && JSON.stringify({ theme, appearance: { [theme]: appearance }, v: 2 }), PLAIN_DAY] as const)
  profile(service).locale = locale
  const page = await context.newPage()
  try {
    await page.goto(screen.path, { waitUntil: 'networkidle' })
    await page.locator('#vesk-splash').waitFor({ state: 'detached' })
    if (design === 'classic') await page.evaluate(leaveNextDesign)
    await screen.prepare?.(page)
    await page.screenshot({ path: join(folder, `${name}.png`) })
  } catch (error) {
    console.error(`${name}: ${(error as Error).message}`)
    process.exitCode = 1
  }
  await context.close()
}

/** As on a domain that has only the classic design. */
function leaveNextDesign() {
  const { payload } = (window as unknown as { useNuxtApp: () => { payload: { state: { $sdomainConfig: { design: { available: boolean } } } } } }).useNuxtApp()
  payload.state.$sdomainConfig.design.available = false
}
