/*
 * Holds the neon look as two constants: a background of two corner glows, and CSS for glowing
 * headings, accents and a tilted grid.
 */
import type { LookLayer } from '~/utils/look/art/layers'

export const NEON_ART: LookLayer = {
  image: 'radial-gradient(60% 50% at 0% 0%,oklch(0.45 0.2 350 / 0.35),transparent 70%),radial-gradient(55% 50% at 100% 100%,oklch(0.5 0.15 210 / 0.3),transparent 70%)',
  size: '100% 100%',
  repeat: 'no-repeat',
}

/**
 * Used as a mask, where only alpha counts: the floor is solid at its near edge and gone at 95% of
 * its height, before the grid ends in a hard line.
 */
const FADE = 'linear-gradient(to top,#000 0%,rgb(0 0 0/0.6) 45%,transparent 95%)'

/** Glowing signs over a grid floor that runs to the horizon. */
export const NEON_CSS = [
  `h1{text-shadow:0 0 22px ${faint('accent', 70)},0 0 3px ${faint('accent', 45)}}`,
  `.bg-accent{box-shadow:0 0 18px -3px var(--accent)}`,
  `body::after{content:"";position:fixed;inset:38% -60% 0;z-index:-1;pointer-events:none;`,
  `background:linear-gradient(90deg,${faint('glow-b', 75)} 2px,transparent 2px) 50% 0/80px 60px,linear-gradient(${faint('accent', 80)} 2px,transparent 2px) 50% 0/80px 60px;`,
  `transform-origin:50% 100%;transform:perspective(620px) rotateX(60deg);-webkit-mask-image:${FADE};mask-image:${FADE}}`,
].join('')

/**
 * Mixing with `transparent` lowers the alpha and keeps the hue: 70 percent of an opaque accent has
 * an alpha of 0.7.
 */
function faint(token: string, percent: number): string {
  return `color-mix(in oklch,var(--${token}) ${percent}%,transparent)`
}
