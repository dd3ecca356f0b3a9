/*
 * Draws a field of round lights as a repeating SVG tile, and as an animated overlay of that tile.
 * Both use the same size and dots, so the bright copy covers the faint one exactly.
 */
import type { LookLayer } from '~/utils/look/art/layers'
import { type Point, svgImage } from '~/utils/look/art/svg'

/** Small lights in the dark, from their core outwards. */
export interface Lights { colours: [core: string, halo: string, edge: string]; width: number; height: number; dots: [at: Point, radius: number][] }

export function lightsLayer({ colours: [core, halo, edge], width, height, dots }: Lights, opacity: number): LookLayer {
  // The id cannot clash with that of another layer, as each data URL is a document of its own.
  const glow = `<radialGradient id='g'><stop stop-color='${core}'/><stop offset='.28' stop-color='${halo}' stop-opacity='.68'/><stop offset='1' stop-color='${edge}' stop-opacity='0'/></radialGradient>`
  const circles = dots.map(([[x, y], radius]) => `<circle cx='${x}' cy='${y}' r='${radius}' fill='url(#g)'/>`)
  return { image: svgImage(width, height, `${glow}<g opacity='${opacity}'>${circles.join('')}</g>`), size: `${width}px ${height}px` }
}

/** The same lights glowing up and fading, over the still ones. */
export function glowingLights(lights: Lights): string {
  const { image, size } = lightsLayer(lights, 0.85)
  // In wide windows the layer starts 290px from the left; the opposite background shift keeps
  // every dot where the still layer has it.
  return `&::before{content:"";position:fixed;inset:0;z-index:-1;pointer-events:none;background:${image} 0 0/${size};will-change:opacity;`
    + `animation:firefly-glow 3.4s ease-in-out infinite alternate}@media (min-width:1060px){&::before{left:290px;background-position:-290px 0}}`
}
