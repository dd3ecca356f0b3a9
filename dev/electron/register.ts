// `node --import …/register.ts main.js`: whoever asks for `electron` gets the stand-in.
import { registerHooks } from 'node:module'
import { settings } from './settings.ts'

registerHooks({
  resolve(specifier, context, nextResolve) {
    if (specifier !== 'electron') return nextResolve(specifier, context)
    return { url: new URL('index.ts', import.meta.url).href, shortCircuit: true }
  },
})

Object.defineProperty(process, 'platform', { value: settings.platform })
await import('./controls.ts')
