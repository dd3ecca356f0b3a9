// A picture of every screen, wide and on a phone: in every look in Russian, in the classic design and the default theme also in English.
// Arguments pick pictures by parts of their names: `npm run screens toasts glass`.
import './app-modules.mjs'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { chromiumPath } from '../dev/chromium.ts'
import { profile } from '../dev/service/areas/account.ts'
import { startService } from '../dev/service/index.ts'
import { type Screen, screens } from '../tests/screens.ts'
import { offerNextDesign } from '../tests/support/interface.ts'
import { buildIfStale } from './build.ts'
import { root } from './checks.ts'

/**
 * `look` is `classic` or a theme and its appearance joined by a slash.
 */
interface Variant { screen: Screen; look: string; locale: 'ru' | 'en'; size: 'wide' | 'phone' }

const SIZES = { wide: { width: 1280, height: 800 }, phone: { width: 320, height: 693 } }
/** Without snow and lights. */
const PLAIN_DAY = '2026-10-01T12:00'

/**
 * Imported here and not above, because static imports are resolved before any module runs, and the
 * hooks for `~/` must be registered first.
 */
const { THEMES } = await import('../app/utils/look/themes.ts')
const folder = join(root, '.cache', 'screens')
const looks = ['classic', ...THEMES.flatMap(({ id, appearances }) => appearances.map((appearance) => `${id}/${appearance.id}`))]
/**
 * Each screen and look gives four variants, two languages by two sizes. The filters then drop
 * English for most themes and keep names that contain every argument.
 */
const variants = screens.flatMap((screen) => looks.flatMap((look) => (['ru', 'en'] as const).flatMap((locale) => (['wide', 'phone'] as const).map((size) => ({ screen, look, locale, size })))))
  .filter(({ look, locale }) => locale === 'ru' || look === 'classic' || look.startsWith('vesk'))
  .filter((variant) => process.argv.slice(2).every((part) => nameOf(variant).includes(part)))

process.env.VESK_DEV_PAGES = '1'
await buildIfStale()
const browser = await chromium.launch({ executablePath: chromiumPath() })

/**
 * Four workers empty one list. `pop` runs without a pause, so no two of them get the same variant.
 */
const workers = Array.from({ length: 4 }, async () => {
  for (let variant = variants.pop(); variant; variant = variants.pop()) await picture(variant)
})
await Promise.all(workers)
await browser.close()
console.log(`The pictures are in ${folder}`)

/**
 * Serves as file name too, so the slash in a look has to go.
 */
function nameOf({ screen, look, locale, size }: Variant): string {
  return `${screen.name}-${look.replace('/', '-')}-${locale}-${size}`
}

/**
 * Each picture has its own service and browser context, so nothing one screen changes shows up in
 * another. `await using` closes the service on the way out.
 */
async function picture(variant: Variant) {
  const { screen, look, locale, size } = variant
  const [theme, appearance] = look.split('/') as [string, string?]
  await using service = await startService({ pace: 0 })
  const context = await browser.newContext({ viewport: SIZES[size], locale: locale === 'ru' ? 'ru-RU' : 'en-US', baseURL: service.url })
  // Runs before the page's own scripts, so the look and the shifted day are in storage when the
  // app first reads them. The shift is the distance from now to `PLAIN_DAY`, negative once that
  // day is past. For `classic` the appearance is undefined and `JSON.stringify` leaves it out.
  await context.addInitScript(([chosen, day]) => {
    localStorage.setItem('vesk:look', chosen)
    localStorage.setItem('vesk:season-shift', String(Date.parse(day) - Date.now()))
  }, [JSON.stringify({ theme, appearance: { [theme]: appearance }, v: 2 }), PLAIN_DAY] as const)
  profile(service).locale = locale
  const page = await context.newPage()
  try {
    await page.goto(screen.path, { waitUntil: 'networkidle' })
    await page.locator('#vesk-splash').waitFor({ state: 'detached' })
    if (look === 'classic') await offerNextDesign(page, false)
    await screen.prepare?.(page)
    await page.screenshot({ path: join(folder, `${nameOf(variant)}.png`) })
  } catch (error) {
    // A screen that fails costs only its own picture: the worker goes on, and the exit code tells
    // of it at the end.
    console.error(`${nameOf(variant)}: ${(error as Error).message.split('\n', 1)[0]}`)
    process.exitCode = 1
  }
  await context.close()
}
