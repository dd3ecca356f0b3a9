import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import Unimport from 'unimport/unplugin'
import { defineConfig } from 'vitest/config'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

export default defineConfig({
  plugins: [
    vue(),
    // What Nuxt imports by itself in the interface, for its modules under test.
    Unimport.vite({ presets: ['vue'], dirs: [here('./tests/nuxt')], dts: false }),
  ],
  resolve: { alias: { '~~': here('.'), '~': here('./app') } },
  test: {
    include: ['{app,code-protocol,desktop,dev,scripts}/**/*.test.ts'],
    environment: 'node',
    // A busy machine is slow, not wrong.
    testTimeout: 30_000,
    retry: process.env.CI ? 2 : 0,
  },
})
