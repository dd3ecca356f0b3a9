/*
 * Collects the finished pictures, the videos and the files of an answer's blocks into one list of
 * downloads. Two counters run over all blocks, so that made-up names go on from block to block,
 * and duplicate names are settled at the end.
 */
import type { FeedAnswer, FeedBlock } from '~/utils/feed/records'
import { dedupeFileNames, type DownloadItem, downloadFileName } from '~/utils/files/download-items'

/** What can be saved of an answer besides its text, in reading order. */
export function turnDownloadItems({ blocks }: Pick<FeedAnswer, 'blocks'>): DownloadItem[] {
  let images = 0
  let videos = 0

  function itemsOf(block: FeedBlock): DownloadItem[] {
    if (block.kind === 'images' && block.status === 'done') {
      return block.items.map(({ url: thumb, full, fileId: id, name }) => {
        const url = full || thumb
        // Raised between key and name: the first picture has 0 in its key and `vesk-1` as its
        // fallback. Named pictures count too.
        const key = `${block.id}:${images++}`
        return { key, kind: 'image', name: downloadFileName(name, url, `vesk-${images}.jpg`), thumb, from: { url, id } }
      })
    }
    if (block.kind === 'video' && block.url) {
      const { id: key, url, name, fileId: id } = block
      return [{ key, kind: 'video', name: downloadFileName(name, url, `vesk-video-${++videos}.mp4`), video: url, from: { url, id } }]
    }
    if (block.kind !== 'file') return []
    const { id: key, name, doc, size, url, fileId: id, mime, content: text } = block
    return [{ key, kind: 'file', name, doc, ...(size > 0 && { size }), from: url ? { url, id, mime } : { text } }]
  }

  // Renames in place, but only items built here, not the blocks.
  return dedupeFileNames(blocks.flatMap(itemsOf))
}
