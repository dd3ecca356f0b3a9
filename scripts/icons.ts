// `node scripts/icons.ts` draws the icons anew from their SVG sources.
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { chromiumPath } from '../dev/chromium.ts'
import { root } from './checks.ts'

const ICONS = [
  { source: 'icon.svg', name: 'icon.png', size: 512 },
  { source: 'tray.svg', name: 'trayTemplate.png', size: 22 },
  { source: 'tray.svg', name: 'trayTemplate@2x.png', size: 44 },
]

const browser = await chromium.launch({ executablePath: chromiumPath() })
for (const { source, name, size } of ICONS) {
  // The screenshot covers just the viewport, so its size becomes the size of the PNG in pixels.
  const page = await browser.newPage({ viewport: { width: size, height: size } })
  const svg = await readFile(join(root, 'assets', source), 'utf8')
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${svg}`)
  // Without `omitBackground` the transparent parts would turn white.
  await writeFile(join(root, 'assets', name), await page.screenshot({ omitBackground: true }))
  await page.close()
}
await browser.close()
