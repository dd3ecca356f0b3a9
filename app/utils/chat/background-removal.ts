import type { ImagePart, MessagePart } from '~/utils/chat/records'

/** The id of the image that a background removal works on. */
export function removalTarget(input: Record<string, unknown> | null | undefined): number | undefined {
  const image = input?.image
  const id = typeof image === 'number' ? image : typeof image === 'string' ? Number.parseInt(image, 10) : Number.NaN
  return Number.isFinite(id) && id > 0 ? id : undefined
}

/** The latest image with this id. */
export function findImage(parts: MessagePart[], id: number | undefined): ImagePart | undefined {
  return id === undefined ? undefined : parts.findLast((part): part is ImagePart => part.type === 'image' && part.image.id === id)
}

/** Gives an image the picture that the removal made of it. */
export function replaceImage(target: ImagePart, source: ImagePart, keepPrevious: boolean): void {
  if (keepPrevious && target.image.url !== source.image.url) target.image_previous_url = target.image.url
  target.image = source.image
  target.image_background_removed = true
  target.image_aspect ??= source.image_aspect
  delete target.image_removing_background
}

/** Lets every removal in a finished list change its image in place, instead of standing beside it. */
export function applyBackgroundRemovals(parts: MessagePart[]): MessagePart[] {
  const result: MessagePart[] = []
  for (let index = 0; index < parts.length; index++) {
    const part = parts[index]!
    const next = parts[index + 1]
    if (part.type === 'tool_using' && part.tool_using === 'remove_background') {
      const target = findImage(result, removalTarget(part.tool_input))
      if (target) {
        target.image_removing_background = true
        part.image_target = target.image.id
      }
    }
    if (part.type === 'tool_call' && part.tool_call.ui_name === 'remove_background' && next?.type === 'image') {
      const target = findImage(result, removalTarget(part.tool_call.input))
      if (target) {
        replaceImage(target, next, false)
        index++
        continue
      }
    }
    result.push(part)
  }
  return result
}
