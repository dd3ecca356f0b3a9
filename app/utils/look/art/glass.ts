/*
 * Makes the light and dark glass looks from CSS gradients alone, without drawings. Each look pairs
 * a still background of coloured glows with CSS that frosts surfaces, popups and the sidebar, then
 * adds something that moves: drifting clouds by day, twinkling stars by night. The moving layers
 * are pseudo-elements at z-index -1 that let the pointer through. Their selectors use `&`, so the
 * CSS has to be nested inside a rule that supplies the parent.
 */
import type { LookLayer } from '~/utils/look/art/layers'
import type { Point } from '~/utils/look/art/svg'

/**
 * `blur` is in pixels and `sheen` holds the alphas of the white gradient from top to bottom.
 * `nested` and `popup` are percentages of the canvas colour, the rest being transparent.
 */
interface Pane { blur: number; sheen: [number, number, number]; nested: number; popup: number }

const SURFACE = ':is(.bg-surface,[class*="bg-surface/"])'
const POPUP = ':is([role="menu"],[role="listbox"],.menu,[data-toast],[role="dialog"],[data-glass-popup])'
const SIDEBAR = '.sidebar[data-skeleton]'
/**
 * These are left out of the layer below because an absolutely placed layer inside a scrolling box
 * would scroll away with the content.
 */
const SCROLLING = ':is([class*="overflow-auto"],[class*="overflow-y-"],[class*="overflow-x-"],[data-scroller])'
/** These blur on a layer under their content: a blurring element would hold its popups inside. */
const POSITIONED = `${SURFACE}:is(.relative,.sticky):not(${POPUP},${SCROLLING})`

export const GLASS_LIGHT = { art: sky(82), css: frostedGlass({ blur: 22, sheen: [0.55, 0.12, 0.28], nested: 93, popup: 80 }) + clouds() }
export const GLASS_DARK = { art: starlitSky(58), css: frostedGlass({ blur: 26, sheen: [0.16, 0.03, 0.08], nested: 93, popup: 80 }) + stars() }

function sky(strength: number): LookLayer {
  const glow = (token: string, place: string) => `radial-gradient(${place},color-mix(in oklch,var(--${token}) ${strength}%,transparent),transparent 72%)`
  return {
    image: [
      glow('glow-b', '62% 58% at 12% 6%'), glow('glow-c', '56% 60% at 90% 14%'),
      glow('glow-a', '70% 62% at 78% 96%'), glow('glow-d', '58% 56% at 8% 92%'),
    ].join(','),
    size: '100% 100%',
    repeat: 'no-repeat',
  }
}

/** A dozen still stars before the glow. */
function starlitSky(strength: number): LookLayer {
  const places: Point[] = [[8, 14], [19, 46], [27, 8], [38, 30], [46, 72], [55, 12], [63, 52], [71, 24], [79, 80], [86, 40], [93, 10], [33, 88]]
  const { image } = sky(strength)
  // The first image lies on top, so the stars come before the glow. The single size and repeat
  // hold for every image in the list.
  return { image: `${dots(places, '1px')},${image}`, size: '100% 100%', repeat: 'no-repeat' }
}

function dots(places: Point[], radius: string): string {
  return places.map(([x, y]) => `radial-gradient(circle ${radius} at ${x}% ${y}%,rgb(255 255 255/0.85) 40%,transparent)`).join(',')
}

function stars(): string {
  // Different periods and negative delays start the layers at different points of their cycles, so
  // that the stars do not twinkle in step.
  const layers: [selector: string, period: number, delay: number, places: Point[]][] = [
    ['&::before', 4.3, 0, [[12, 28], [31, 12], [48, 44], [67, 8], [82, 56], [94, 30], [22, 74]]],
    ['&::after', 6.1, -2.4, [[6, 58], [25, 34], [42, 18], [58, 66], [74, 38], [89, 16], [51, 90]]],
    ['body::after', 7.7, -4.2, [[16, 8], [36, 60], [54, 28], [70, 84], [80, 12], [96, 68], [4, 88]]],
  ]
  return layers.map(([selector, period, delay, places]) => `${selector}{content:"";position:fixed;inset:0;z-index:-1;pointer-events:none;`
    + `background:${dots(places, '1.6px')};will-change:opacity;animation:star-twinkle ${period}s ease-in-out ${delay}s infinite alternate}`).join('')
}

/** Each layer is two windows wide and shows the same clouds twice. No cloud crosses its edge, so its way has no seam. */
function clouds(): string {
  // Each cloud is a centre and two radii, in percent of one window. To stay off the seam, x minus
  // and plus the first radius must lie within 0 and 100: the first cloud reaches from 3 to 37.
  const layers: [selector: string, period: number, opacity: number, clouds: [Point, Point][]][] = [
    ['&::after', 240, 0.5, [[[20, 26], [17, 9]], [[27, 22], [11, 10]], [[66, 60], [20, 10]], [[74, 56], [12, 12]], [[46, 88], [16, 7]]]],
    ['body::after', 150, 0.62, [[[14, 70], [13, 7]], [[19, 66], [8, 8]], [[52, 16], [15, 7]], [[58, 12], [9, 8]], [[84, 38], [12, 6]]]],
  ]
  return layers.map(([selector, period, opacity, places]) => {
    const ellipses = places.map(([[x, y], [width, height]]) => `radial-gradient(${width}% ${height}% at ${x}% ${y}%,rgb(255 255 255/0.9),rgb(255 255 255/0.55) 45%,transparent)`)
    // The right inset is `auto` so that the width of 200vw counts. The background repeats every
    // 100vw, so the layer looks the same after moving by one window.
    return `${selector}{content:"";position:fixed;inset:0 auto 0 0;width:200vw;z-index:-1;pointer-events:none;opacity:${opacity};`
      + `background:${ellipses.join(',')};background-size:100vw 100%;will-change:transform;animation:cloud-drift ${period}s linear infinite}`
  }).join('')
}

function frostedGlass({ blur, sheen: [top, middle, bottom], nested, popup }: Pane): string {
  // The factor scales the look's own blur: popups with 2.2 get about 48px in the light look and
  // 57px in the dark one.
  const blurred = (factor: number, saturation: number) => backdrop(`blur(${blur * factor}px) saturate(${saturation})`)
  const canvas = (percent: number) => `background-color:color-mix(in oklch,var(--canvas) ${percent}%,transparent)`
  // The popup rule weighs as much as the first rule and wins by coming later, so keep that order.
  // `isolation` gives a positioned surface its own stacking context; without it the `::before` at
  // z-index -1 could slip behind the surface's own background. The nested rule outweighs the popup
  // rule, so a surface inside another keeps the denser canvas.
  return [
    `:is(${SURFACE},${POPUP},${SIDEBAR}){background-image:linear-gradient(155deg,rgb(255 255 255/${top}),rgb(255 255 255/${middle}) 42%,rgb(255 255 255/${bottom}));${blurred(1, 1.9)}}`,
    `${POSITIONED}{isolation:isolate;${backdrop('none')}}`,
    `${POSITIONED}::before{content:"";position:absolute;inset:0;z-index:-1;border-radius:inherit;${blurred(1, 1.9)}}`,
    `${SURFACE} ${SURFACE}:not(.relative,.sticky){${canvas(nested)}}`,
    `:is(${SURFACE}.absolute,${POPUP}){${canvas(popup)};${blurred(2.2, 2.1)}}`,
    // An element that fades in from nothing blurs nothing until it has arrived.
    ':is(.rise-in,[class*="animate-[rise-in_"]){animation-name:rise-in-solid}',
    ':is(.tile-in,.stagger-in>*){animation-name:tile-in-solid}',
  ].join('')
}

function backdrop(filter: string): string {
  return `-webkit-backdrop-filter:${filter};backdrop-filter:${filter}`
}
