/*
 * Throws short-lived dots out from the middle of an element. The box is measured once and the dots
 * are fixed to the window, so they don't follow an element that moves. Each one removes itself
 * when its animation ends.
 */
import { motionSettings } from '~/composables/kit/springs'

const COLOURS = ['var(--glow-a)', 'var(--glow-b)', 'var(--glow-c)', 'var(--accent)']

export interface SparkleOptions { colors?: string[]; count?: number; radius?: number }

/** Small sparks fly out from the element's centre. */
export function burstSparkles(element: Element, { colors = COLOURS, count = 10, radius = 24 }: SparkleOptions = {}): void {
  const { left, top, width, height } = element.getBoundingClientRect()
  // An element without width or off the page has no centre to start from.
  if (motionSettings.reduced || !element.isConnected || width === 0) return

  for (let index = 0; index < count; index++) {
    const size = 3.5 + Math.random() * 3
    const spark = document.createElement('span')
    spark.ariaHidden = 'true'
    spark.style.cssText = `position:fixed;z-index:100;pointer-events:none;border-radius:50%;width:${size}px;height:${size}px;`
      + `left:${left + width / 2 - size / 2}px;top:${top + height / 2 - size / 2}px;background:${colors[index % colors.length]}`
    document.body.append(spark)

    // Even steps around the circle plus up to 0.6 radians of chance: with six sparks, one every 60
    // degrees, shifted by up to 34.
    const angle = (index / count) * 2 * Math.PI + Math.random() * 0.6
    const distance = radius * (0.65 + Math.random() * 0.7)
    const flight = spark.animate(
      [{ transform: 'none', opacity: 1 }, { transform: `translate(${Math.cos(angle) * distance}px,${Math.sin(angle) * distance}px) scale(0)`, opacity: 0 }],
      { duration: (480 + Math.random() * 240) / motionSettings.timeScale, easing: 'cubic-bezier(0.2, 0.8, 0.3, 1)', fill: 'forwards' },
    )
    // A cancelled animation rejects; the catch keeps that quiet and the spark still goes.
    flight.finished.catch(() => {}).finally(() => spark.remove())
  }
}
