/*
 * Gathers neighbouring pictures of an answer into one images block, changing the given list and
 * its last block in place. Parts have to arrive in their order, since only the last block is
 * looked at: anything else in between starts a new group.
 */
import type { ImageGeneratingPart, ImagePart, ToolUsingPart } from '~/utils/chat/records'
import type { FeedBlock, FeedImagesBlock } from '~/utils/feed/records'
import type { MediaAspect } from '~/utils/files/aspect'
import { feedImageSrc } from '~/utils/files/image-address'

/** Width by height. */
export const ASPECT_RATIOS: Record<MediaAspect, number> = { square: 1, vertical: 3 / 4, horizontal: 4 / 3 }

/** Pictures that follow each other stand together; one that is still being made holds its place. */
export function addToImagesBlock(blocks: FeedBlock[], part: ImagePart | ImageGeneratingPart | ToolUsingPart, index: number): void {
  const last = blocks.at(-1)
  // The id comes from the part that opened the group and stays as more pictures join.
  const block: FeedImagesBlock = last?.kind === 'images' ? last : { kind: 'images', id: `i:${index}`, prompt: '', count: 0, aspect: 1, items: [], status: 'done' }
  if (block !== last) blocks.push(block)
  if (part.type === 'image') addImage(block, part)
  else {
    // Holds a place without an item: one finished picture followed by one in the making gives
    // count 2 with a single item.
    block.count++
    block.status = 'generating'
    if (part.type === 'image_generating' && part.image_aspect) block.aspect = ASPECT_RATIOS[part.image_aspect]
  }
}

function addImage(block: FeedImagesBlock, { image, image_aspect: aspect, image_prompt: prompt }: ImagePart) {
  const { width, height, url: full, id: fileId, name } = image
  // A missing or zero size becomes 1, so a ratio taken from the item never divides by zero.
  block.items.push({ url: feedImageSrc(image), width: width || 1, height: height || 1, full, fileId, name })
  // A finished picture may fill a place already counted, so the count rises only when the items
  // outnumber it.
  block.count = Math.max(block.count, block.items.length)
  // A named aspect beats the measured one; with neither, the block keeps what it had, 1 at first.
  if (aspect) block.aspect = ASPECT_RATIOS[aspect]
  else if (width && height) block.aspect = width / height
  if (prompt) block.prompt = prompt
}
