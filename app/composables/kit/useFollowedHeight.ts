import { useResizeObserver } from '@vueuse/core'
import { Spring } from '~/composables/kit/springs'

/** Lets a frame grow and shrink with its content on a spring. */
export function useFollowedHeight(frame: Readonly<Ref<HTMLElement | null>>, content: Readonly<Ref<HTMLElement | null>>): void {
  const spring = new Spring(0, 'snappy', (height) => { if (frame.value) frame.value.style.height = `${height}px` }, 0.5)
  useResizeObserver(content, ([entry]) => {
    const height = entry!.borderBoxSize[0]!.blockSize
    if (spring.target) spring.to(height)
    else spring.jump(height)
  })
  onScopeDispose(() => spring.stop())
}
