/*
 * Flies a coloured drop from a button's rectangle to the pill marked with the job's id, then
 * removes it. With reduced motion, or when no pill is found, it does nothing.
 */
import { motionSettings } from '~/composables/kit/springs'

const DURATION = 620

/** Shows where a download has gone: from the button that began it into its pill among the toasts. */
export async function flyToPill({ left, top, width, height }: DOMRect, job: number): Promise<void> {
  if (motionSettings.reduced) return
  // The pill of a job just added is not in the page until Vue has rendered it.
  await nextTick()
  await new Promise(requestAnimationFrame)
  const pill = document.querySelector(`[data-download-pill="${job}"]`)?.getBoundingClientRect()
  if (!pill) return

  const drop = document.createElement('div')
  Object.assign(drop.style, {
    position: 'fixed', left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px`,
    zIndex: '80', borderRadius: '99px', background: 'var(--accent)', pointerEvents: 'none',
  })
  document.body.append(drop)

  // Scaling keeps the centre in place, so distances run between centres: left 100, width 40 to
  // left 300, width 200 gives 280.
  const [dx, dy] = [pill.left + pill.width / 2 - left - width / 2, pill.top + pill.height / 2 - top - height / 2]
  const [sx, sy] = [pill.width / width, pill.height / height]
  const flight = drop.animate([
    { transform: 'none', opacity: 0.95 },
    { transform: `translate(${dx / 2}px, ${dy * 0.3}px) scale(${(sx + 1) / 2}, ${(sy + 1) / 2})`, opacity: 0.85 },
    { transform: `translate(${dx}px, ${dy}px) scale(${sx}, ${sy})`, opacity: 0 },
  ], { duration: DURATION / motionSettings.timeScale, easing: 'cubic-bezier(.22, 1, .36, 1)' })
  flight.onfinish = flight.oncancel = () => drop.remove()
}
