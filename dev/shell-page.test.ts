/*
 * Runs the scripts of a stamped page against small fakes of the browser's objects, then looks at
 * the configuration and cookies they leave behind.
 */
import { expect, test } from 'vitest'
import { stampShellPage } from './shell-page.ts'

const built = '<html><body><script>window.__NUXT__={};window.__NUXT__.config={public:{apiUrl:"",appVersion:"1"}}</script></body></html>'

/**
 * The fakes live outside `visit`, so a second visit finds the storage that the first one left.
 */
function runScripts(html: string) {
  const cookies: string[] = []
  const storage = new Map<string, string>()
  const page = {
    window: {} as { __NUXT__?: { config: { public: Record<string, unknown> } } },
    document: { set cookie(text: string) { cookies.push(text) } },
    localStorage: { getItem: (key: string) => storage.get(key) ?? null, setItem: (key: string, value: string) => storage.set(key, value) },
  }
  const visit = () => {
    // The fakes' names become parameters of each script. The lazy match ends at the first closing
    // tag, as a browser's parser does, so a raw `</script>` inside a value would break the code.
    for (const [, code] of html.matchAll(/<script>(.*?)<\/script>/gs)) new Function(...Object.keys(page), code!)(...Object.values(page))
    return page.window.__NUXT__!.config.public
  }
  return { visit, cookies }
}

test('endpoints lie over the built configuration, and no value ends the script', () => {
  const { visit } = runScripts(stampShellPage(built, { apiUrl: 'http://127.0.0.1:1/api/user', note: '</script>' }))
  expect(visit()).toEqual({ apiUrl: 'http://127.0.0.1:1/api/user', appVersion: '1', note: '</script>' })
})

test('only the first visit is signed in', () => {
  const { visit, cookies } = runScripts(stampShellPage(built, {}, '1|abc'))
  visit()
  visit()
  // The second visit finds its mark in storage and sets no cookie; the bar in the token is
  // percent-encoded.
  expect(cookies).toEqual(['user_token=1%7Cabc; max-age=31536000; path=/'])
})
