/*
 * Paints made-up landscapes pixel by pixel and packs them as PNG files. A hash of the name picks
 * the palette, the sun's place and the shape of four ridges; then each pixel takes the colour of
 * the nearest hill that covers it, or of the sky with the sun's glow. Finished pictures stay in
 * memory for later calls.
 */
import { crc32, deflateSync } from 'node:zlib'

type Color = [red: number, green: number, blue: number]

interface Palette { top: Color; horizon: Color; sun: Color; near: Color; far: Color }

const PALETTES: Palette[] = [
  { top: [38, 48, 96], horizon: [250, 168, 120], sun: [255, 236, 200], near: [24, 26, 48], far: [150, 104, 130] },
  { top: [92, 160, 214], horizon: [232, 240, 238], sun: [255, 252, 232], near: [34, 74, 62], far: [134, 170, 178] },
  { top: [16, 22, 44], horizon: [70, 110, 140], sun: [232, 238, 250], near: [8, 12, 24], far: [44, 66, 92] },
  { top: [240, 178, 160], horizon: [252, 226, 190], sun: [255, 250, 240], near: [112, 58, 74], far: [216, 146, 140] },
]

/**
 * Calls with the same arguments share one Buffer, so changing it would change the picture for all
 * of them.
 */
const painted = new Map<string, Buffer>()

/** Hills before a low sun: another landscape for every name, always the same for one. */
export function paintLandscape(name: string, width = 768, height = 768, options: { withoutSky?: boolean } = {}): Buffer {
  const key = JSON.stringify([name, width, height, options])
  const picture = painted.get(key) ?? paint(name, width, height, options)
  painted.set(key, picture)
  return picture
}

function paint(name: string, width: number, height: number, { withoutSky = false }: { withoutSky?: boolean }): Buffer {
  const seed = [...name].reduce((hash, letter) => Math.imul(hash ^ letter.codePointAt(0)!, 16_777_619) >>> 0, 2_166_136_261)
  const { top, horizon, sun, near, far } = PALETTES[seed % PALETTES.length]!
  // Runs from 0 to 999/159, about 6.28: one full turn of a sine.
  const phase = ((seed >>> 12) % 1000) / 159
  const sunX = 0.25 + ((seed >>> 8) % 50) / 100
  const ridges = [0, 1, 2, 3].map((layer) => ({
    color: mix(far, near, layer / 3),
    at: (x: number) => 0.52 + layer * 0.11 + 0.05 * Math.sin(x * (4 + layer * 1.7) + phase * (layer + 1)) + 0.018 * Math.sin(x * (17 + layer * 5) + phase * 3) + 0.006 * Math.sin(x * 53 + layer),
  }))
  const edges = Array.from({ length: width }, (_, column) => ridges.map(({ at }) => at(column / width)))
  const rows = Buffer.alloc(height * (1 + width * 4))
  for (let row = 0, at = 0; row < height; row++) {
    at += 1
    const y = row / height
    const sky = mix(top, horizon, Math.min(1, y / 0.6))
    for (let column = 0; column < width; column++, at += 4) {
      // Ridges go from far to near, and y grows downwards. With edges at 0.52, 0.63, 0.74 and
      // 0.85, a y of 0.7 lies below the first two, so ridge 1 wins; above all edges the index is
      // -1 and the pixel is sky.
      const ridge = ridges[edges[column]!.findLastIndex((edge) => y > edge)]
      // The pixel's bytes stay zero, which is transparent; the loop still moves on by four.
      if (!ridge && withoutSky) continue
      // A distance of 1 leaves hills without glow. In the sky it is measured in picture heights,
      // so the sun stays round on a wide picture.
      const distance = ridge ? 1 : Math.hypot((column / width - sunX) * (width / height), y - 0.4)
      const glow = distance < 0.06 ? 1 : Math.max(0, 0.55 - distance)
      const [red, green, blue] = ridge?.color ?? sky
      rows[at] = red + (sun[0] - red) * glow
      rows[at + 1] = green + (sun[1] - green) * glow
      rows[at + 2] = blue + (sun[2] - blue) * glow
      rows[at + 3] = 255
    }
  }
  return encodePng(width, height, rows)
}

function mix(from: Color, to: Color, share: number): Color {
  return from.map((value, index) => Math.round(value + (to[index]! - value) * share)) as Color
}

/** `rows` holds four bytes a pixel, each row after a filter byte. */
function encodePng(width: number, height: number, rows: Buffer): Buffer {
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  // Eight bits a channel, colour with alpha, then the standard compression and filtering, and no
  // interlacing.
  header.set([8, 6, 0, 0, 0], 8)
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  return Buffer.concat([signature, pngChunk('IHDR', header), pngChunk('IDAT', deflateSync(rows, { level: 4 })), pngChunk('IEND', Buffer.alloc(0))])
}

function pngChunk(type: string, data: Buffer): Buffer {
  const length = Buffer.alloc(4)
  length.writeUInt32BE(data.length)
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const check = Buffer.alloc(4)
  // The checksum covers type and data but not the length.
  check.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, check])
}
