import { useEventListener } from '@vueuse/core'
import { useTimers } from '~/composables/kit/useTimers'

/** Some browsers don't tell that a drag has ended elsewhere. */
const SILENCE = 1000

/**
 * Files from outside that are dragged over an area. `listeners` belong on the area; `isOver` holds until the files have left it.
 * Smaller areas within come first, and what is dragged from one place of the page to another is no file.
 */
export function useFileDrag(drop: (files: File[]) => void, isOpen = () => true) {
  const { after, stopAll } = useTimers()
  const isOver = ref(false)
  /** Each piece of the page under the pointer is entered and left by itself. */
  let depth = 0
  let isInner = false
  useEventListener(document, 'dragstart', () => { isInner = true }, { capture: true })
  useEventListener(document, 'dragend', () => { isInner = false }, { capture: true })

  function takes(event: DragEvent): boolean {
    if (event.defaultPrevented || isInner || !isOpen() || !event.dataTransfer?.types.includes('Files')) return false
    event.preventDefault()
    return true
  }

  function end() {
    stopAll()
    depth = 0
    isOver.value = false
  }

  const listeners = {
    dragenter(event: DragEvent) {
      if (!takes(event)) return
      depth++
      isOver.value = true
    },
    dragover(event: DragEvent) {
      if (!takes(event)) return
      event.dataTransfer!.dropEffect = 'copy'
      isOver.value = true
      stopAll()
      after(SILENCE, end)
    },
    dragleave() {
      if (--depth <= 0) end()
    },
    drop(event: DragEvent) {
      if (!takes(event)) return
      end()
      drop(filesIn(event.dataTransfer!))
    },
  }
  return { isOver, listeners }
}

/** A folder looks like a file, but can't be read as one. */
function filesIn({ items }: DataTransfer): File[] {
  return [...items].flatMap((item) => (item.webkitGetAsEntry?.()?.isDirectory ? [] : item.getAsFile() ?? []))
}
