/*
 * Defines the shapes of the browser calls' parameters and results as zod schemas, with a type
 * inferred from each. Field limits are part of the schemas, and two refinements make the caller
 * choose between an element and numbers. Actions refer to elements by the refs that a snapshot
 * names, and scrolling extends the common action result. The functions at the end are plain checks
 * on strings and numbers: one for click targets, the others for telling local hosts and addresses
 * from the rest.
 */
import { z } from 'zod'
import { coordinate, count, pageSelector, pageUrl, sha256 } from './fields.ts'

/** The budget of a `browser_open` call: the device may first have to install its browser. */
export const BROWSER_OPEN_TIMEOUT_MS = 5 * 60_000

/**
 * Signed, so that a scroll can go either way on its axis. Fractions are refused.
 */
const distance = z.int().min(-100_000).max(100_000)

/** A page size in CSS pixels. */
export const BrowserViewport = z.object({
  width: z.int().min(320).max(3840),
  height: z.int().min(240).max(2160),
})
/**
 * The type shares the schema's name, which TypeScript allows because types and values have
 * separate namespaces: one import gives both. The pairs below work the same way, so a change to a
 * schema changes its type.
 */
export type BrowserViewport = z.infer<typeof BrowserViewport>

/** An element that the page snapshot has named. */
export const BrowserRef = z.string().regex(/^e\d{1,6}$/)
export type BrowserRef = z.infer<typeof BrowserRef>

export const BrowserOpenParams = z.object({
  url: pageUrl,
  viewport: BrowserViewport.optional(),
  waitMs: count.max(30_000).optional(),
})
export type BrowserOpenParams = z.infer<typeof BrowserOpenParams>
/**
 * `status` may be null but must be present, whereas `error` may be left out. The other fields are
 * required even when the page did not load.
 */
export const BrowserOpenResult = z.object({
  url: z.string(),
  title: z.string(),
  status: z.int().nullable(),
  viewport: BrowserViewport,
  consoleErrors: count,
  failedRequests: count,
  browser: z.string(),
  /** Why the page did not load: an answer for the model, no failed call. */
  error: z.string().optional(),
})
export type BrowserOpenResult = z.infer<typeof BrowserOpenResult>

/**
 * Nothing here rules out `fullPage` together with `selector`: both pass the check.
 */
export const BrowserScreenshotParams = z.object({
  fullPage: z.boolean().optional(),
  selector: pageSelector.optional(),
})
export type BrowserScreenshotParams = z.infer<typeof BrowserScreenshotParams>
/** The picture travels as `blob.chunk` frames ahead of the result. */
export const BrowserScreenshotResult = z.object({
  url: z.string(),
  mime: z.literal('image/png'),
  size: count,
  sha256,
  width: count,
  height: count,
})
export type BrowserScreenshotResult = z.infer<typeof BrowserScreenshotResult>

export const BrowserConsoleEntry = z.object({
  seq: count,
  level: z.enum(['debug', 'log', 'info', 'warning', 'error', 'exception']),
  text: z.string(),
  location: z.string().optional(),
})
export type BrowserConsoleEntry = z.infer<typeof BrowserConsoleEntry>
export const BrowserConsoleParams = z.object({
  since: count.optional(),
  errorsOnly: z.boolean().optional(),
})
export type BrowserConsoleParams = z.infer<typeof BrowserConsoleParams>
/**
 * `next` and `dropped` are required even when `entries` is empty.
 */
export const BrowserConsoleResult = z.object({
  url: z.string(),
  entries: z.array(BrowserConsoleEntry),
  next: count,
  dropped: count,
})
export type BrowserConsoleResult = z.infer<typeof BrowserConsoleResult>

/**
 * `status` is null rather than absent when there is none, while `error` and `type` are simply left
 * out.
 */
export const BrowserNetworkEntry = z.object({
  seq: count,
  method: z.string(),
  url: z.string(),
  status: z.int().nullable(),
  error: z.string().optional(),
  type: z.string().optional(),
})
export type BrowserNetworkEntry = z.infer<typeof BrowserNetworkEntry>
export const BrowserNetworkParams = z.object({
  since: count.optional(),
  all: z.boolean().optional(),
})
export type BrowserNetworkParams = z.infer<typeof BrowserNetworkParams>
export const BrowserNetworkResult = z.object({
  url: z.string(),
  entries: z.array(BrowserNetworkEntry),
  next: count,
  dropped: count,
})
export type BrowserNetworkResult = z.infer<typeof BrowserNetworkResult>

/**
 * Still needs an object: `undefined` fails, and unknown keys are stripped.
 */
export const BrowserCloseParams = z.object({})
export type BrowserCloseParams = z.infer<typeof BrowserCloseParams>
export const BrowserCloseResult = z.object({ closed: z.boolean() })
export type BrowserCloseResult = z.infer<typeof BrowserCloseResult>

export const BrowserSnapshotParams = z.object({ selector: pageSelector.optional() })
export type BrowserSnapshotParams = z.infer<typeof BrowserSnapshotParams>
export const BrowserSnapshotResult = z.object({
  url: z.string(),
  title: z.string(),
  snapshot: z.string(),
  refs: count,
  truncated: z.boolean(),
})
export type BrowserSnapshotResult = z.infer<typeof BrowserSnapshotResult>

/**
 * `focused` must be given, as null if there is nothing to name, and `opened` as an empty array.
 */
export const BrowserActionChanges = z.object({
  urlChanged: z.boolean(),
  newInteractive: count,
  /** Dialogs, menus and lists; the refs in their `lines` are good for further actions. */
  opened: z.array(z.object({
    role: z.string(),
    name: z.string(),
    lines: z.array(z.string()),
    more: z.boolean(),
  })),
  focused: z.object({ role: z.string(), name: z.string() }).nullable(),
})
export type BrowserActionChanges = z.infer<typeof BrowserActionChanges>
export const BrowserActionResult = z.object({
  url: z.string(),
  title: z.string(),
  navigated: z.boolean(),
  consoleErrors: count,
  failedRequests: count,
  changes: BrowserActionChanges.optional(),
  summary: z.string().optional(),
})
export type BrowserActionResult = z.infer<typeof BrowserActionResult>

/**
 * `{ ref: 'e5' }` and `{ x: 10, y: 20 }` pass. A lone `x`, a ref with a coordinate, or neither
 * fails. `button` and `double` play no part in that choice.
 */
export const BrowserClickParams = z.object({
  ref: BrowserRef.optional(),
  x: coordinate.optional(),
  y: coordinate.optional(),
  button: z.enum(['left', 'right', 'middle']).optional(),
  double: z.boolean().optional(),
}).refine(({ ref, x, y }) => isElementOrPoint(ref, x, y), 'Нужен либо ref, либо пара x и y')
export type BrowserClickParams = z.infer<typeof BrowserClickParams>

/**
 * Unlike a click, typing needs a ref. The text may be empty, since only its upper length is
 * limited.
 */
export const BrowserTypeParams = z.object({
  ref: BrowserRef,
  text: z.string().max(10_000),
  append: z.boolean().optional(),
  submit: z.boolean().optional(),
})
export type BrowserTypeParams = z.infer<typeof BrowserTypeParams>

/** `key` is a key or a chord, such as `Enter` or `Control+A`. */
export const BrowserPressParams = z.object({
  key: z.string().min(1).max(64),
  ref: BrowserRef.optional(),
})
export type BrowserPressParams = z.infer<typeof BrowserPressParams>

/**
 * The two sides must differ: a ref without distances passes, and so does `dy` alone, because one
 * axis is enough. Both kinds together or none at all fail. A distance of 0 counts as given.
 */
export const BrowserScrollParams = z.object({
  ref: BrowserRef.optional(),
  dx: distance.optional(),
  dy: distance.optional(),
}).refine(({ ref, dx, dy }) => (ref === undefined) !== (dx === undefined && dy === undefined), 'Нужен либо ref, либо dx/dy')
export type BrowserScrollParams = z.infer<typeof BrowserScrollParams>
/**
 * Carries every field of an action result as well. The positions must be whole numbers, so a
 * fractional one has to be rounded before it is sent.
 */
export const BrowserScrollResult = BrowserActionResult.extend({ scrollX: z.int(), scrollY: z.int() })
export type BrowserScrollResult = z.infer<typeof BrowserScrollResult>

export const BrowserEvalParams = z.object({ expression: z.string().min(1).max(20_000) })
export type BrowserEvalParams = z.infer<typeof BrowserEvalParams>
/**
 * `value` and `type` are required even when `error` is set.
 */
export const BrowserEvalResult = z.object({
  url: z.string(),
  /** As JSON text. */
  value: z.string(),
  type: z.string(),
  error: z.string().optional(),
  truncated: z.boolean(),
})
export type BrowserEvalResult = z.infer<typeof BrowserEvalResult>

/** Either the element alone, or both coordinates. */
export function isElementOrPoint(ref?: string, x?: number, y?: number): boolean {
  // Compares with `undefined` rather than by truthiness, because 0 is a valid coordinate.
  return ref === undefined ? x !== undefined && y !== undefined : x === undefined && y === undefined
}

/** Whether a host name means this very computer. */
export function isLoopbackHostname(host: string): boolean {
  return /(^|\.)localhost$/i.test(host.replace(/\.$/, ''))
}

/** Whether an IP address belongs to this computer or a private network. */
export function isLocalAddress(ip: string): boolean {
  const groups = /^(\d{1,3})\.(\d{1,3})\.\d{1,3}\.\d{1,3}$/.exec(ip)
  // The first two numbers are enough, as none of the ranges depends on the last two.
  if (groups) return isLocalIPv4(Number(groups[1]), Number(groups[2]))

  // IPv6 addresses stand in brackets in URLs, so these are taken off before comparing.
  const address = ip.toLowerCase().replace(/^\[|\]$/g, '')
  // Text that is neither dotted IPv4 nor has a colon, such as a host name, ends here: false
  // doesn't mean that it was a public address.
  if (!address.includes(':')) return false
  const mapped = /^::ffff:([\d.]+)$/.exec(address)
  if (mapped) return isLocalAddress(mapped[1]!)
  // Unique local and link-local networks.
  return address === '::1' || address === '::' || /^(f[cd]..|fe[89ab].):/.test(address)
}

/**
 * Besides the private networks this covers loopback, link-local and the shared range from 100.64
 * to 100.127. Both ends of a range belong to it: 172.31 is local, 172.32 is not.
 */
function isLocalIPv4(first: number, second: number): boolean {
  return [0, 10, 127].includes(first)
    || (first === 172 && second >= 16 && second <= 31)
    || (first === 192 && second === 168)
    || (first === 169 && second === 254)
    || (first === 100 && second >= 64 && second <= 127)
}
