import { useResizeObserver } from '@vueuse/core'
import { Spring } from '~/composables/kit/springs'

/** Lets a frame grow and shrink with its one child on a spring. */
export function useFollowedHeight(frame: Readonly<Ref<HTMLElement | null>>): void {
  const spring = new Spring(0, 'snappy', (height) => { if (frame.value) frame.value.style.height = `${height}px` }, 0.5)
  useResizeObserver(() => frame.value?.firstElementChild as HTMLElement | undefined, ([entry]) => {
    const height = entry!.borderBoxSize[0]!.blockSize
    if (spring.target) spring.to(height)
    else spring.jump(height)
  })
  onScopeDispose(() => spring.stop())
}
