/**
 * Sorts media into three shapes, from a given word or from width and height.
 */
export type MediaAspect = 'square' | 'vertical' | 'horizontal'

export function normalizeMediaAspect(value: unknown): MediaAspect | undefined {
  return value === 'square' || value === 'vertical' || value === 'horizontal' ? value : undefined
}

export function aspectFromSize(width?: number | null, height?: number | null): MediaAspect | undefined {
  if (!width || !height || width < 0 || height < 0) return undefined
  // Near squares pass as square: 1100 × 1000 gives 1.1, while 1200 × 1000 is horizontal.
  const ratio = width / height
  if (ratio > 1.15) return 'horizontal'
  return ratio < 0.87 ? 'vertical' : 'square'
}
