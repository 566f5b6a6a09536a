import type { Stop } from '@/platform/notifier'

/** Two taps that are so near to each other, in time and on the screen, are a double one. Phones do not count them. */
const doubleMs = 350
const reach = 24

const things = 'a, button, input, select, textarea, [role]'

/** A label and its field are one: a click on the one becomes a click on the other. */
const thingAt = (target: Element): Element => target.closest('label')?.control ?? target.closest(things) ?? target

let isSecond = false

/**
 * Whether the click that is handled now is the second one of a double tap on the same thing: a switch would be as before,
 * and what costs something would be bought twice.
 */
export const isSecondTap = (): boolean => isSecond

/**
 * Many people tap twice. When the first tap has brought something else under their finger, such as "Cancel" where "Export"
 * was, the second one is not meant for that.
 */
export function watchSecondTaps(): Stop {
  let last = { thing: null as Element | null, x: 0, y: 0, at: Number.NEGATIVE_INFINITY }
  const click = (event: MouseEvent) => {
    isSecond = false
    // Keys and screen readers press things without a place.
    if (!event.detail) return
    const { clientX: x, clientY: y, timeStamp: at, target } = event
    const thing = thingAt(target as Element)
    const isNear = at - last.at < doubleMs && Math.hypot(x - last.x, y - last.y) < reach
    if (event.detail > 1 || (isNear && (event as PointerEvent).pointerType !== 'mouse')) {
      isSecond = true
      // Once it is handled, there may be keys.
      setTimeout(() => (isSecond = false))
      if (thing !== last.thing) {
        event.preventDefault()
        event.stopPropagation()
        return
      }
    }
    last = { thing, x, y, at }
  }
  window.addEventListener('click', click, true)
  return () => window.removeEventListener('click', click, true)
}
