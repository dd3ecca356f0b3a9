import { z } from 'zod'
import {
  BrowserActionResult, BrowserClickParams, BrowserConsoleParams, BrowserEvalParams, BrowserNetworkEntry,
  BrowserNetworkParams, BrowserOpenResult, BrowserPressParams, BrowserRef, BrowserScreenshotParams,
  BrowserScrollParams, BrowserSnapshotParams, BrowserTypeParams, isElementOrPoint,
} from './browser.ts'
import { coordinate, count, pageSelector, pageUrl, sha256 } from './fields.ts'

// The tools of a linked browser with the extension. The desktop carries none of them out.

export const TAB_UPLOAD_MAX_BYTES = 25 * 1024 * 1024
export const TAB_DOWNLOAD_MAX_BYTES = 50 * 1024 * 1024

const waitMs = count.max(30_000).optional()
/** Why the assistant acts, in free text. */
const reason = z.string().max(2000).optional()

export const TabId = count
export type TabId = z.infer<typeof TabId>

export const TabInfo = z.object({
  tabId: TabId,
  url: z.string(),
  title: z.string(),
  active: z.boolean(),
  loading: z.boolean(),
})
export type TabInfo = z.infer<typeof TabInfo>

export const SensitiveAction = z.enum(['credentials', 'purchase', 'gov_submit'])
export type SensitiveAction = z.infer<typeof SensitiveAction>

/** A chat's access to the linked browser, apart from its folder policy. */
export const BrowserPolicy = z.enum(['read', 'act'])
export type BrowserPolicy = z.infer<typeof BrowserPolicy>

/** The highest browser access that an assistant allows. */
export const BrowserAccessMax = z.enum(['none', 'read', 'act'])
export type BrowserAccessMax = z.infer<typeof BrowserAccessMax>

export const TabListParams = z.object({})
export type TabListParams = z.infer<typeof TabListParams>
export const TabListResult = z.object({ tabs: z.array(TabInfo) })
export type TabListResult = z.infer<typeof TabListResult>

export const TabOpenParams = z.object({ url: pageUrl, waitMs })
export type TabOpenParams = z.infer<typeof TabOpenParams>
export const TabOpenResult = BrowserOpenResult.extend({ tabId: TabId })
export type TabOpenResult = z.infer<typeof TabOpenResult>

export const TabNavigateParams = z.object({
  tabId: TabId,
  url: pageUrl.optional(),
  action: z.enum(['back', 'forward', 'reload']).optional(),
  waitMs,
}).refine(({ url, action }) => (url === undefined) !== (action === undefined), 'Нужен либо url, либо action')
export type TabNavigateParams = z.infer<typeof TabNavigateParams>

export const TabCloseParams = z.object({ tabId: TabId })
export type TabCloseParams = z.infer<typeof TabCloseParams>
export const TabCloseResult = z.object({ closed: z.boolean(), alreadyClosed: z.boolean().optional() })
export type TabCloseResult = z.infer<typeof TabCloseResult>

export const TabSnapshotParams = BrowserSnapshotParams.extend({ tabId: TabId })
export type TabSnapshotParams = z.infer<typeof TabSnapshotParams>
export const TabScreenshotParams = BrowserScreenshotParams.extend({ tabId: TabId })
export type TabScreenshotParams = z.infer<typeof TabScreenshotParams>
export const TabConsoleParams = BrowserConsoleParams.extend({ tabId: TabId })
export type TabConsoleParams = z.infer<typeof TabConsoleParams>
export const TabNetworkParams = BrowserNetworkParams.extend({ tabId: TabId })
export type TabNetworkParams = z.infer<typeof TabNetworkParams>

// `safeExtend` keeps the rule about which fields go together.
export const TabScrollParams = BrowserScrollParams.safeExtend({ tabId: TabId })
export type TabScrollParams = z.infer<typeof TabScrollParams>
export const TabClickParams = BrowserClickParams.safeExtend({ tabId: TabId, reason })
export type TabClickParams = z.infer<typeof TabClickParams>

export const TabTypeParams = BrowserTypeParams.extend({ tabId: TabId, reason })
export type TabTypeParams = z.infer<typeof TabTypeParams>
export const TabPressParams = BrowserPressParams.extend({ tabId: TabId, reason })
export type TabPressParams = z.infer<typeof TabPressParams>

/** `values` are the options' values or their texts. */
export const TabSelectParams = z.object({
  tabId: TabId,
  ref: BrowserRef,
  values: z.array(z.string().max(1000)).min(1).max(50),
  reason,
})
export type TabSelectParams = z.infer<typeof TabSelectParams>

export const TabDragParams = z.object({
  tabId: TabId,
  from: BrowserRef,
  to: BrowserRef.optional(),
  toX: coordinate.optional(),
  toY: coordinate.optional(),
  reason,
}).refine(({ to, toX, toY }) => isElementOrPoint(to, toX, toY), 'Нужен либо to, либо пара toX и toY')
export type TabDragParams = z.infer<typeof TabDragParams>

/** With neither a ref nor a point, the focused element is meant. */
export const TabInspectParams = z.object({
  tabId: TabId,
  ref: BrowserRef.optional(),
  x: coordinate.optional(),
  y: coordinate.optional(),
})
export type TabInspectParams = z.infer<typeof TabInspectParams>
export const TabInspectResult = z.object({
  url: z.string(),
  title: z.string(),
  site: z.string().optional(),
  element: z.object({
    role: z.string(),
    name: z.string(),
    /** A password, a one-time code or card details. */
    sensitive: z.boolean(),
    state: z.array(z.string()).optional(),
    area: z.string().optional(),
  }).nullable(),
})
export type TabInspectResult = z.infer<typeof TabInspectResult>

export const TabRequestParams = z.object({ tabId: TabId, seq: count })
export type TabRequestParams = z.infer<typeof TabRequestParams>
export const TabRequestResult = z.object({
  url: z.string(),
  request: BrowserNetworkEntry.extend({
    mimeType: z.string().optional(),
    durationMs: count.optional(),
    encodedBytes: count.optional(),
    requestHeaders: z.record(z.string(), z.string()),
    responseHeaders: z.record(z.string(), z.string()),
    requestBody: z.string().optional(),
    responseBody: z.string().optional(),
    bodyTruncated: z.boolean().optional(),
    bodyUnavailable: z.string().optional(),
  }),
})
export type TabRequestResult = z.infer<typeof TabRequestResult>

export const TabReadParams = z.object({
  tabId: TabId,
  selector: pageSelector.optional(),
  offset: count.optional(),
})
export type TabReadParams = z.infer<typeof TabReadParams>
export const TabReadResult = z.object({
  url: z.string(),
  title: z.string(),
  text: z.string(),
  offset: count,
  next: count.nullable(),
  total: z.int(),
  root: z.string(),
})
export type TabReadResult = z.infer<typeof TabReadResult>

export const TabSaveParams = z.object({
  tabId: TabId,
  format: z.enum(['html', 'text', 'pdf', 'png']),
  selector: pageSelector.optional(),
})
export type TabSaveParams = z.infer<typeof TabSaveParams>
export const TabSaveResult = z.object({
  url: z.string(),
  name: z.string(),
  mime: z.string(),
  size: count,
  sha256: z.string(),
})
export type TabSaveResult = z.infer<typeof TabSaveResult>

export const TabUploadParams = z.object({
  tabId: TabId,
  ref: BrowserRef,
  name: z.string().min(1).max(255),
  mimeType: z.string().max(255).default(''),
  size: count.max(TAB_UPLOAD_MAX_BYTES),
  sha256,
  reason,
})
export type TabUploadParams = z.infer<typeof TabUploadParams>
export const TabUploadResult = BrowserActionResult.extend({
  method: z.enum(['input', 'drop']),
  /** What the field takes, when the file is not of it: the site is likely to refuse it. */
  acceptMismatch: z.string().optional(),
})
export type TabUploadResult = z.infer<typeof TabUploadResult>

export const TabDownloadParams = z.object({
  tabId: TabId,
  ref: BrowserRef,
  timeoutMs: z.int().min(1).max(120_000).optional(),
  reason,
})
export type TabDownloadParams = z.infer<typeof TabDownloadParams>
export const TabDownloadFile = z.object({
  url: z.string(),
  name: z.string(),
  mime: z.string(),
  size: count,
  sha256: z.string(),
  source: z.enum(['network', 'blob', 'data', 'refetch']),
})
export type TabDownloadFile = z.infer<typeof TabDownloadFile>
export const TabDownloadResult = BrowserActionResult.extend({
  downloaded: z.boolean(),
  file: TabDownloadFile.optional(),
  /** The browser's own download could not be stopped, so the user has the file too. */
  alsoSaved: z.boolean().optional(),
})
export type TabDownloadResult = z.infer<typeof TabDownloadResult>

/** `gone` turns the wait for a text or an element round. */
export const TabWaitParams = z.object({
  tabId: TabId,
  text: z.string().min(1).max(1000).optional(),
  selector: pageSelector.optional(),
  gone: z.boolean().optional(),
  url: pageUrl.optional(),
  networkIdle: z.boolean().optional(),
  timeoutMs: z.int().min(1).max(60_000).optional(),
}).refine(
  ({ text, selector, url, networkIdle }) => Boolean(text || selector || url || networkIdle),
  'Нужно хотя бы одно условие: text, selector, url или networkIdle',
)
export type TabWaitParams = z.infer<typeof TabWaitParams>
export const TabWaitResult = z.object({
  url: z.string(),
  title: z.string(),
  met: z.boolean(),
  waitedMs: count,
})
export type TabWaitResult = z.infer<typeof TabWaitResult>

export const TabEvalParams = BrowserEvalParams.extend({
  tabId: TabId,
  world: z.enum(['page', 'isolated']).optional(),
  reason,
})
export type TabEvalParams = z.infer<typeof TabEvalParams>
