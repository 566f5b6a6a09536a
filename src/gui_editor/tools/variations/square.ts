import type { Borders, Placement } from '@/engine/vision/visionEngine'
import { clamp } from '@/platform/numbers'

/** The square as large and where it may be: never beyond the photo. */
export function withinPhoto(box: Placement, width: number, height: number): Placement {
  const longer = Math.max(width, height)
  const side = Math.min(box.width, Math.min(width, height) / longer)
  const [wide, high] = [(side * longer) / width / 2, (side * longer) / height / 2]
  return { x: clamp(box.x, wide, 1 - wide), y: clamp(box.y, high, 1 - high), width: side, height: side, angle: 0 }
}

/** What is cut off the photo's sides to leave the square. */
export function partOf(box: Placement, width: number, height: number): Borders {
  const longer = Math.max(width, height)
  const [wide, high] = [(box.width * longer) / width / 2, (box.height * longer) / height / 2]
  return {
    top: -(box.y - high),
    right: -(1 - box.x - wide),
    bottom: -(1 - box.y - high),
    left: -(box.x - wide),
  }
}
