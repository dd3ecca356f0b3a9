import { imitateOrb, keepPhases } from '~/composables/look/orbMemory'
import { motionSettings } from '~/composables/kit/springs'
import type { Point } from '~/utils/look/art/svg'
import { flightPose } from '~/utils/look/orb/flight'

export type FlightTarget = () => Element | null | undefined

export interface Flight extends Promise<void> {
  /** Sends the copy to another target from where it is now. */
  redirect(target: FlightTarget, duration?: number): void
}

/** Flies a copy of the element to a target that may move on the way. Resolves when it has landed. */
export function flyClone(element: HTMLElement, target: FlightTarget, duration = 680): Flight {
  const box = element.getBoundingClientRect()
  if (motionSettings.reduced || box.width === 0) return Object.assign(Promise.resolve(), { redirect() {} })

  const copy = fixedCopy(element, box, 60)
  copy.style.transformOrigin = 'center'

  const origin = centreOf(box)
  let now = { centre: origin, size: 1 }
  // A target that has gone is still flown to where it was last seen.
  let targetBox = box
  let leg = { from: now, start: performance.now(), duration: duration / motionSettings.timeScale, target }

  const landed = new Promise<void>((resolve) => {
    function step(time: number) {
      const share = Math.min(1, Math.max(0, (time - leg.start) / leg.duration))
      const place = leg.target()
      targetBox = boxOf(place) ?? targetBox
      imitateOrb(copy, place ?? element)
      const pose = flightPose(leg.from, { centre: centreOf(targetBox), size: targetBox.width / box.width }, share)
      now = pose
      copy.style.transform = `translate(${pose.centre[0] - origin[0]}px, ${pose.centre[1] - origin[1]}px) scale(${pose.scaleX}, ${pose.scaleY})`
      if (share < 1) return requestAnimationFrame(step)
      copy.remove()
      resolve()
    }
    requestAnimationFrame(step)
  })

  return Object.assign(landed, {
    redirect(next: FlightTarget, nextDuration = duration) {
      leg = { from: now, start: performance.now(), duration: nextDuration / motionSettings.timeScale, target: next }
    },
  })
}

/** Puts a copy over the page, exactly where the element is. */
export function fixedCopy(element: HTMLElement, { left, top, width, height }: DOMRect, layer: number): HTMLElement {
  const copy = element.cloneNode(true) as HTMLElement
  Object.assign(copy.style, {
    position: 'fixed', left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px`,
    margin: '0', zIndex: String(layer), pointerEvents: 'none', opacity: '1', visibility: 'visible',
  })
  // It is no second orb: nobody should find it by its marks.
  delete copy.dataset.orb
  delete copy.dataset.homeOrb
  document.body.append(copy)
  keepPhases(copy, element)
  return copy
}

function boxOf(element: Element | null | undefined): DOMRect | undefined {
  const box = element?.isConnected ? element.getBoundingClientRect() : undefined
  return box?.width ? box : undefined
}

function centreOf({ left, top, width, height }: DOMRect): Point {
  return [left + width / 2, top + height / 2]
}
