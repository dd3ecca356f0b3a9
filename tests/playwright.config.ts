import { defineConfig } from '@playwright/test'
import { chromiumPath } from '../dev/chromium.ts'

export default defineConfig({
  testDir: '.',
  testMatch: '*.test.ts',
  outputDir: '../.cache/journeys',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  // Where nobody watches, a machine that stumbled gets another chance; the report names such tests.
  retries: process.env.CI ? 2 : 0,
  workers: 4,
  // A busy machine shows things late. That costs nothing where they come at once.
  timeout: 180_000,
  expect: { timeout: 20_000 },
  reporter: [['list'], ['json']],
  use: {
    locale: 'ru-RU',
    timezoneId: 'Europe/Moscow',
    viewport: { width: 1280, height: 800 },
    // Its microphone says beep, and nobody has to allow it.
    launchOptions: { executablePath: chromiumPath(), args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'] },
  },
})
