/**
 * Sets the default ceilings for sizes, counts and times, built from a few units: 2 * MINUTE is
 * 120,000 ms. Some values depend on each other: 3 MiB of blob bytes become 4 MiB in Base64, which
 * still fits a frame of 8 MiB.
 */
const KIB = 1024
const MIB = 1024 * KIB
const SECOND = 1000
const MINUTE = 60 * SECOND

/** Sizes in bytes (in characters where the name ends in `Chars`), times in ms. */
export const DEFAULT_LIMITS = {
  maxFrameBytes: 8 * MIB,
  maxFileBytes: MIB,
  maxFileLines: 2000,
  maxImportBytes: 100 * MIB,
  blobChunkBytes: 3 * MIB,
  maxSearchMatches: 200,
  maxDirEntries: 1000,
  maxCommandOutputBytes: 64 * KIB,
  defaultToolTimeoutMs: 30 * SECOND,
  commandTimeoutMs: 2 * MINUTE,
  maxCommandTimeoutMs: 30 * MINUTE,
  maxJobs: 8,
  jobOutputBufferBytes: MIB,
  jobOutputChunkBytes: 64 * KIB,
  jobIdleTtlMs: 30 * MINUTE,
  jobStartWaitMs: SECOND,
  maxBrowserPages: 4,
  browserIdleTtlMs: 30 * MINUTE,
  browserLogEntries: 500,
  browserEntryChars: 2000,
  browserChunkEntries: 100,
  maxScreenshotBytes: 15 * MIB,
  browserSnapshotChars: 40_000,
  browserEvalChars: 16_000,
  browserEvalTimeoutMs: 10 * SECOND,
  browserBodyChars: 64_000,
  browserPostDataChars: 16_000,
  browserReadChars: 20_000,
  maxTabSaveBytes: 25 * MIB,
  maxConcurrentCalls: 4,
  maxDevicesPerUser: 5,
  maxBrowsersPerUser: 5,
  heartbeatIntervalMs: 20 * SECOND,
  heartbeatTimeoutMs: MINUTE,
}

/**
 * The fields are plain numbers, not literals, so other values fit too, but none may be missing.
 */
export type Limits = typeof DEFAULT_LIMITS
