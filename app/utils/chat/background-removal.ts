import type { ImagePart, MessagePart, ToolCallPart, ToolUsingPart } from '~/utils/chat/records'

/** The id of the image that a background removal works on. */
export function removalTarget(input: Record<string, unknown> | null | undefined): number | undefined {
  const image = input?.image
  const id = typeof image === 'number' ? image : typeof image === 'string' ? Number.parseInt(image, 10) : Number.NaN
  return Number.isFinite(id) && id > 0 ? id : undefined
}

/** The latest image with this id. */
export function findImage(parts: MessagePart[], id: number | undefined): number {
  return id === undefined ? -1 : parts.findLastIndex((part) => part.type === 'image' && part.image.id === id)
}

/** The target with the picture that the removal made. */
export function replaceImage(target: ImagePart, source: ImagePart, keepPrevious: boolean): ImagePart {
  const { image_removing_background: _, ...kept } = target
  const previous = keepPrevious && target.image.url !== source.image.url ? target.image.url : undefined
  const aspect = target.image_aspect ?? source.image_aspect
  return { ...kept, image: source.image, image_background_removed: true, ...(aspect && { image_aspect: aspect }), ...(previous && { image_previous_url: previous }) }
}

/** Lets every removal in a finished list change its image in place, instead of standing beside it. */
export function applyBackgroundRemovals(parts: MessagePart[]): MessagePart[] {
  const result: MessagePart[] = []
  for (let index = 0; index < parts.length; index++) {
    const part = parts[index]!
    const next = parts[index + 1]
    const call = isRemoval(part) ? part : undefined
    const targetId = call && removalTarget(call.type === 'tool_using' ? call.tool_input : call.tool_call.input)
    const at = findImage(result, targetId)
    const target = result[at] as ImagePart | undefined
    if (call?.type === 'tool_using' && target) {
      result[at] = { ...target, image_removing_background: true }
      result.push({ ...call, image_target: targetId })
    } else if (call?.type === 'tool_call' && target && next?.type === 'image') {
      result[at] = replaceImage(target, next, false)
      index++
    } else {
      result.push(part)
    }
  }
  return result
}

function isRemoval(part: MessagePart): part is ToolUsingPart | ToolCallPart {
  return (part.type === 'tool_using' && part.tool_using === 'remove_background') || (part.type === 'tool_call' && part.tool_call.ui_name === 'remove_background')
}
