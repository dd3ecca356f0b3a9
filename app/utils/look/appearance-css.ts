import { layerDeclarations } from '~/utils/look/art/layers'
import type { LookAppearance } from '~/utils/look/themes'
import { type LookTokens, tokensToCssVars } from '~/utils/look/tokens'

const FLOATING_SIDEBAR = '.sidebar[data-skeleton]{top:0.75rem;bottom:0.75rem;left:0.75rem;width:260px;height:auto;padding-top:52px;padding-bottom:0;border-radius:26px;'
  + 'background-color:var(--surface);box-shadow:0 0 0 1px var(--line),0 18px 50px -24px rgb(var(--shadow-rgb)/0.3)}'

/**
 * The whole look of one appearance as a style sheet for the next design.
 * The splash reads colours out of this text: the tokens come first, without blanks.
 */
export function appearanceCss({ font, heading, css, sidebar, art, overlay }: LookAppearance, tokens: LookTokens): string {
  const declarations = Object.entries(tokensToCssVars(tokens)).map(([name, value]) => `${name}:${value}`).join(';')
  const rules = [
    `&[data-theme]{${declarations}}`,
    font && `body{font-family:${font} !important}`,
    heading && `h1,.md h1,.md h2,.md h3{font-family:${heading} !important}`,
    css,
    sidebar === 'card' && FLOATING_SIDEBAR,
    art && `body::before{content:"";position:fixed;inset:0;z-index:-1;pointer-events:none;${layerDeclarations(art)}}`,
    overlay && `body::after{content:"";position:fixed;inset:0;z-index:90;pointer-events:none;${layerDeclarations(overlay)}}`,
  ]
  return `:root:root[data-design="next"]{${rules.filter(Boolean).join('')}}`
}
