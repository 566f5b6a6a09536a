import { bodyModels, visionModels } from '@server/generator/models/visionModels'
import { type Body, findPeopleByBody } from '@/engine/film/faces/bodyLooks'
import type { Box } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'
import { clamp } from '@/platform/numbers'

/** Whoever a body was seen of fills at least this share of the place that was given to it. A chair does not. */
const leastTall = 0.45

/** Who is small and shows no face, such as a player on a field, is known by the body alone. One byte a pixel. */
export async function findFarPeople(pixels: Pixels): Promise<Uint8ClampedArray> {
  const found: Body[] = []
  for await (const body of findPeopleByBody(pixels, bodyModels)) found.push(body)
  const all = new Uint8ClampedArray(pixels.width * pixels.height)
  for (const part of partsOf(found, pixels)) {
    const mask = await visionModels.findPersonIn(pixels, [part])
    if (longerSideOf(mask, pixels.width) < leastTall * Math.max(part.width, part.height)) continue
    for (let at = 0; at < all.length; at++) all[at] = Math.max(all[at]!, mask[at]!)
  }
  return all
}

/** Around each body that shows in more than one look: a branch or a window passes for somebody only once. */
export function partsOf(found: readonly Pick<Body, 'region'>[], { width, height }: Omit<Pixels, 'data'>): Box[] {
  const groups: Body['region'][][] = []
  for (const { region } of found) {
    const group = groups.find(([one]) => Math.hypot(one!.x - region.x, one!.y - region.y) < one!.size / 4)
    if (group) group.push(region)
    else groups.push([region])
  }
  return groups
    .filter(({ length }) => length > 1)
    .map(([one]) => {
      const { x, y, size } = one!
      const [left, right] = [x - size / 2, x + size / 2].map((edge) => Math.round(clamp(edge, 0, width)))
      const [top, bottom] = [y - size / 2, y + size / 2].map((edge) => Math.round(clamp(edge, 0, height)))
      return { x: left!, y: top!, width: right! - left!, height: bottom! - top! }
    })
}

function longerSideOf(mask: Uint8ClampedArray, width: number): number {
  let [left, right, top, bottom] = [width, 0, mask.length / width, 0]
  for (const [at, value] of mask.entries()) {
    if (value < 128) continue
    const [x, y] = [at % width, Math.floor(at / width)]
    left = Math.min(left, x)
    right = Math.max(right, x + 1)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y + 1)
  }
  return Math.max(right - left, bottom - top)
}
