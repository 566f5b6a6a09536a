/*
 * Blurs an oval over a face straight into the picture's own pixels. The part around the face is
 * made smaller, each colour is blurred there, and the result is enlarged again row by row while it
 * is mixed in. The oval fades out at its rim, and alpha is left alone.
 */
import { roomAround } from '@/engine/vision/face/geometry'
import { blendRow, blurred } from '@/engine/vision/face/softMask'
import { faceSoftness } from '@/engine/vision/face/softness'
import { resized } from '@/engine/vision/sampling'
import type { Face } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { clamp, smoothStep } from '@/platform/numbers'

/** Blurs a face in place, from the hairline to the chin. 0 changes nothing, 1 leaves nobody recognisable. */
export function blurFace(picture: Pixels, { box }: Face, strength: number): void {
  const soft = Math.max(0.8, box.width * faceSoftness(strength))
  // The landmarks end below the hair and before the ears.
  const [reachX, reachY] = [box.width * 0.64, box.height * 0.66]
  const middle = { x: box.x + box.width / 2, y: box.y + box.height * 0.47 }
  const room = Math.ceil(soft * 2)
  const part = roomAround(
    { x: middle.x - reachX, y: middle.y - reachY, width: 2 * reachX, height: 2 * reachY },
    { left: room, top: room, right: room, bottom: room },
    picture,
  )
  // A face that lies outside the picture, or nearly so, leaves nothing to work on.
  if (part.width < 2 || part.height < 2) return
  // A softness of 16 pixels gives 0.25, so the blur spans 4 small pixels. However strong it is,
  // the radius below stays 1 or 2.
  const scale = Math.min(1, 4 / soft)
  const [width, height] = [Math.max(2, Math.round(part.width * scale)), Math.max(2, Math.round(part.height * scale))]
  const small = resized(picture, width, height, part).data
  const planes = [0, 1, 2].map((channel) => {
    let plane: Float32Array = Float32Array.from({ length: width * height }, (_, at) => small[at * 4 + channel]!)
    for (let turn = 0; turn < 3; turn++)
      plane = blurred(plane, width, height, Math.max(1, Math.round((soft * scale) / 1.7)))
    return plane
  })
  const { data } = picture
  // One cell more than the row: in the last column left + 1 is still read. Without it that would
  // be undefined, and even times 0 it would give NaN, which is stored as black.
  const rows = planes.map(() => new Float32Array(width + 1)) as [Float32Array, Float32Array, Float32Array]
  // The first steps of the slider fade in.
  const share = Math.min(1, strength * 12)
  for (let y = part.y; y < part.y + part.height; y++) {
    const down = ((y - middle.y) / reachY) ** 2
    if (down >= 1) continue
    // Counts from pixel middles: at a quarter of the size, row 10 lies at 10.5 / 4 - 0.5 = 2.125.
    const place = ((y - part.y + 0.5) * height) / part.height - 0.5
    for (const [channel, plane] of planes.entries()) blendRow(plane, width, height, place, rows[channel]!)
    const half = reachX * Math.sqrt(1 - down)
    const end = Math.min(part.x + part.width, Math.ceil(middle.x + half))
    for (let x = Math.max(part.x, Math.floor(middle.x - half)); x < end; x++) {
      // Full up to 84% of the way to the rim and 0 on it, so no edge shows. A strength of 0.05
      // mixes in 60%; from 1/12 on it is all of it.
      const weight = share * (1 - smoothStep(Math.sqrt(((x - middle.x) / reachX) ** 2 + down), 0.84, 1))
      const along = clamp(((x - part.x + 0.5) * width) / part.width - 0.5, 0, width - 1)
      const left = Math.floor(along)
      const beside = along - left
      const at = (y * picture.width + x) * 4
      for (let channel = 0; channel < 3; channel++) {
        const row = rows[channel]!
        const soft = row[left]! + (row[left + 1]! - row[left]!) * beside
        data[at + channel]! += (soft - data[at + channel]!) * weight
      }
    }
  }
}
