import { type Shown, seenSide } from '@/engine/vision/fill/material'

/** An edge is a step in green of so much, from 0 to 1, and upright or level when it leans by less than this. */
const [leastStep, mostLeaning] = [0.1, 0.12]
/** Of all edges in nature hardly more than a tenth are upright. More are level at a shore, but then next to none is upright. */
const [mostUpright, mostLevel, fewUpright] = [0.18, 0.17, 0.05]

/** Whether it shows a room, a street or a house, whose straight lines have to go on behind what is taken away. */
export function isBuilt({ colours, known }: Shown): boolean {
  const green = colours[1]!
  let [upright, level, all] = [0, 0, 0]
  for (let y = 2; y < seenSide - 2; y++)
    for (let x = 2; x < seenSide - 2; x++) {
      const at = y * seenSide + x
      const around = [at, at - 2, at + 2, at - 2 * seenSide, at + 2 * seenSide]
      if (!around.every((place) => known[place])) continue
      // Over three rows and columns, since grain has edges as well.
      let [right, down] = [0, 0]
      for (let step = -1; step <= 1; step++) {
        right += green[at + 1 + step * seenSide]! - green[at - 1 + step * seenSide]!
        down += green[at + seenSide + step]! - green[at - seenSide + step]!
      }
      if (Math.hypot(right, down) < 3 * leastStep) continue
      all++
      if (Math.abs(down) < mostLeaning * Math.abs(right)) upright++
      if (Math.abs(right) < mostLeaning * Math.abs(down)) level++
    }
  return upright > mostUpright * all || (level > mostLevel * all && upright > fewUpright * all)
}
