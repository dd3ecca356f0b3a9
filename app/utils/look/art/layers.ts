import { svgImage } from '~/utils/look/art/svg'

const PREVIEW_SCALE = 0.3

/** A background over the whole window. */
export interface LookLayer { image: string; size?: string; position?: string; repeat?: string }

export function layerDeclarations({ image, size = 'auto', position = '0 0', repeat = 'repeat' }: LookLayer): string {
  return `background-image:${image};background-size:${size};background-position:${position};background-repeat:${repeat}`
}

/** Several layers in one, the first on top. */
export function joinLayers(layers: LookLayer[]): LookLayer {
  return {
    image: layers.map(({ image }) => image).join(','),
    size: layers.map(({ size = 'auto' }) => size).join(','),
    position: layers.map(({ position = '0 0' }) => position).join(','),
    repeat: layers.map(({ repeat = 'repeat' }) => repeat).join(','),
  }
}

/**
 * A branch that grows from the lower left corner of its drawing, shown in the two right corners of the window:
 * mirrored at the bottom, turned round at the top.
 */
export function cornerBranches(branch: string, width: number, height: number, bottom: string, top: string): LookLayer[] {
  const size = `${width}px ${height}px`
  return [
    { image: svgImage(width, height, `<g transform='translate(${width} 0) scale(-1 1)'>${branch}</g>`), size, position: bottom, repeat: 'no-repeat' },
    { image: svgImage(width, height, `<g transform='rotate(180 ${width / 2} ${height / 2})'>${branch}</g>`), size, position: top, repeat: 'no-repeat' },
  ]
}

/** In windows where the branches reach under the text they step back. */
export const PALE_BRANCHES = '@media (max-width:1200px){body::before{opacity:0.4}}'

/** The layer at the size of a preview. */
export function shrinkLayer({ image, size = 'auto', position = '0 0', repeat = 'repeat' }: LookLayer) {
  const shrink = (text: string) => text.replace(/-?\d*\.?\d+px/g, (length) => `${(Number.parseFloat(length) * PREVIEW_SCALE).toFixed(1)}px`)
  return { backgroundImage: shrink(image), backgroundSize: shrink(size), backgroundPosition: shrink(position), backgroundRepeat: repeat }
}
