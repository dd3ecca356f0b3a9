/**
 * Writes endpoints into a built shell page, so that one build serves any address.
 * With `userToken` a first visit is signed in; who signs out stays signed out.
 */
export function stampShellPage(html: string, config: Record<string, unknown>, userToken?: string): string {
  const end = html.lastIndexOf('</body>')
  if (end < 0 || !html.includes('window.__NUXT__.config=')) throw new Error('This is not a built shell page')
  const scripts = [`Object.assign(window.__NUXT__.config.public,${inScript(config)})`]
  if (userToken) scripts.push(signInOnce(userToken))
  // Module scripts are deferred, so this runs before the interface reads its configuration.
  return `${html.slice(0, end)}<script>${scripts.join(';')}</script>${html.slice(end)}`
}

/** A script that gives the page the user's token, unless it did so before. */
export function signInOnce(token: string): string {
  const mark = inScript(`vesk:dev-signed-in:${token}`)
  const cookie = inScript(`user_token=${encodeURIComponent(token)}; max-age=31536000; path=/`)
  return `if(!localStorage.getItem(${mark})){localStorage.setItem(${mark},"1");document.cookie=${cookie}}`
}

function inScript(value: unknown): string {
  return JSON.stringify(value).replaceAll('<', String.raw`\u003c`)
}
