import type { FaceStudy } from '@server/generator/faces/study'
import { broaderBy } from '@server/generator/faces/swap/fit'
import { bentBy, type Head } from '@server/generator/faces/swap/head'
import { warpFrom } from '@server/generator/pixels/warp'
import { clamp, smoothStep } from '@/platform/numbers'

/** Beyond that a head would look squeezed above its shoulders. */
const mostNarrowed = 0.14
/** Half a head with its ears, and where the place behind it stays as it is, in shares of the face. */
const [half, still] = [0.5, 0.97]

/** A broad head made as narrow as the new face wants it, hair and ears included; what lies behind closes up. */
export function asNarrowAs(head: Head, from: FaceStudy): Head {
  const { picture, face } = head
  const by = clamp(1 - 1 / broaderBy(face, from), 0, mostNarrowed)
  if (by < 0.01) return head
  const { width, height } = picture
  const { centre, size, right, down } = face
  const warp = warpFrom(width, height, Math.max(2, Math.round(size / 60)), (x, y) => {
    const [dx, dy] = [(x - centre.x) / size, (y - centre.y) / size]
    const [aside, below] = [dx * right.x + dy * right.y, dx * down.x + dy * down.y]
    const onHead =
      smoothStep(Math.abs(aside), still, half) * smoothStep(below, -0.94, -0.6) * smoothStep(below, 1.1, 0.6)
    // Nothing comes from beyond the photo.
    const inside = smoothStep(Math.min(x, y, width - 1 - x, height - 1 - y) / size, 0, 0.25)
    const way = (clamp(aside, -half, half) * by * onHead * inside * size) / (1 - by)
    return { x: x + right.x * way, y: y + right.y * way }
  })
  return bentBy(head, warp)
}
