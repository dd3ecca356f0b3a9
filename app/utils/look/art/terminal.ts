/*
 * Holds the terminal look as plain constants: a monospace font stack, a background that darkens
 * one pixel row in three, and a soft glow round the text.
 */
import type { LookLayer } from '~/utils/look/art/layers'

export const TERMINAL_FONT = 'ui-monospace, "JetBrains Mono", "SF Mono", Menlo, Consolas, monospace'

/** Lines of an old screen, darker towards its edges. */
export const SCANLINES: LookLayer = {
  image: 'repeating-linear-gradient(transparent 0 2px,rgb(0 0 0/0.22) 2px 3px),radial-gradient(ellipse at center,transparent 55%,rgb(0 0 0/0.5))',
  size: '100% 100%',
}

export const TERMINAL_CSS = 'body{text-shadow:0 0 6px color-mix(in oklch,var(--ink) 38%,transparent)}'
