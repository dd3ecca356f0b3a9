/**
 * Computes the contrast ratio of two `oklch()` colours. Each string becomes gamma-encoded sRGB
 * with alpha, translucent colours are laid over what is beneath them, and the two luminances are
 * compared. The blending has to come before the luminance, because it works on the encoded values:
 * half-clear white on black gives channels of 0.5 but a luminance of only about 0.21.
 */
type Colour = [red: number, green: number, blue: number, alpha: number]

/** How well one `oklch()` colour reads on another, as WCAG counts it; a clear ground lies on the base. */
export function contrast(ink: string, ground: string, base = ground): number {
  const under = over(screenColour(ground), screenColour(base))
  // Sorting puts the lighter one first, so the ratio is at least 1 whichever colour is the ink;
  // black on white gives 1.05 / 0.05 = 21.
  const [light, dark] = [luminance(over(screenColour(ink), under)), luminance(under)].toSorted((one, other) => other - one)
  return (light! + 0.05) / (dark! + 0.05)
}

/** As the screen mixes it: with the curve of sRGB. */
function screenColour(colour: string): Colour {
  // Reads bare numbers in order and ignores units, so lightness must be a fraction and hue in
  // degrees. A missing alpha counts as 1.
  const [lightness, chroma, hue, alpha = 1] = colour.match(/[\d.-]+/g)!.map(Number) as Colour
  const [a, b] = [chroma * Math.cos((hue * Math.PI) / 180), chroma * Math.sin((hue * Math.PI) / 180)]
  const l = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3
  const m = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3
  const s = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3
  const curved = (value: number) => {
    // Some `oklch()` colours lie outside sRGB; their channels are clipped to the range from 0 to
    // 1.
    const clipped = Math.min(1, Math.max(0, value))
    return clipped <= 0.0031308 ? 12.92 * clipped : 1.055 * clipped ** (1 / 2.4) - 0.055
  }
  return [
    curved(4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s),
    curved(-1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s),
    curved(-0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s),
    alpha,
  ]
}

function over([red, green, blue, alpha]: Colour, under: Colour): Colour {
  // The result is opaque, and the alpha of `under` is not read, so `under` has to be opaque
  // already.
  return [red, green, blue].map((channel, index) => channel * alpha + under[index]! * (1 - alpha)).concat(1) as Colour
}

function luminance(colour: Colour): number {
  const [red, green, blue] = colour.map((value) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)) as Colour
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}
