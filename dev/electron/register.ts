// `node --import …/register.ts main.js`: whoever asks for `electron` gets the stand-in.
import { registerHooks } from 'node:module'
import { settings } from './settings.ts'

const standIns = [
  { isAsked: (name: string) => name === 'electron', file: 'index.ts' },
  { isAsked: (name: string) => name.endsWith('/vesk-services.node'), file: 'services-add-on.ts' },
]

registerHooks({
  resolve(specifier, context, nextResolve) {
    // The first match wins, and `shortCircuit` tells Node that leaving out `nextResolve` is
    // intended.
    const found = standIns.find(({ isAsked }) => isAsked(specifier))
    return found ? { url: new URL(found.file, import.meta.url).href, shortCircuit: true } : nextResolve(specifier, context)
  },
})

Object.defineProperties(process, { platform: { value: settings.platform }, resourcesPath: { value: settings.appFolder } })
// A static import would be evaluated before the hooks and the process properties above are in
// place.
await import('./controls.ts')
