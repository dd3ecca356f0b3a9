// Lets plain Node run the interface's modules: `~/…` is `app/…`, `~~/…` the project, both without an ending.
import { registerHooks } from 'node:module'

const root = new URL('../', import.meta.url)

registerHooks({
  resolve(specifier, context, next) {
    const path = specifier.startsWith('~~/') ? specifier.slice(3) : specifier.startsWith('~/') ? `app/${specifier.slice(2)}` : undefined
    if (path === undefined) return next(specifier, context)
    return next(new URL(/\.\w+$/.test(path) ? path : `${path}.ts`, root).href, context)
  },
})
