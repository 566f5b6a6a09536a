import { oval, pointsAt } from '@server/generator/faces/landmarks'
import type { SeenParts } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import type { Values } from '@server/generator/pixels/picture'
import { filled } from '@server/generator/pixels/shapes'
import { blurred, combine, statisticsOf } from '@server/generator/pixels/values'
import { smoothStep } from '@/platform/numbers'

/** The middle of the forehead, above the brows. */
export function middleOfForehead({ picture: { width, height } }: Study, face: FaceStudy): Values {
  const brows = face.at(9)
  return filled(width, height, pointsAt(face.landmarks, oval)).map((value, at) => {
    const [x, y] = [((at % width) - brows.x) / face.size, (Math.floor(at / width) - brows.y) / face.size]
    const isAbove = x * face.down.x + y * face.down.y < -0.08
    return isAbove && Math.abs(x * face.right.x + y * face.right.y) < 0.3 ? value : 0
  })
}

/** Whether hair hangs over the forehead, from 0 to 1; `share` tells where any is. */
export const fringeOf = (study: Study, face: FaceStudy, share: Values): number =>
  smoothStep(statisticsOf(share, middleOfForehead(study, face)).mean, 0.08, 0.2)

/** Lines of so much contrast that run down the forehead, and so many times as clear as those across, are hair. */
const streaks = { contrast: 0.015, upright: 1.7 }
/** How far a line is followed to both sides, in shares of the face's size. */
const reach = 0.032

/** How clear lines are that run down the forehead, and those across it, where `places` holds. */
export function linesOn(
  { light, picture: { width, height } }: Study,
  face: FaceStudy,
  places: Values,
): Record<'down' | 'across', number> {
  const even = blurred(light, width, height, face.size * 0.015)
  const lineAt = (at: number, along: { x: number; y: number }) => {
    let sum = 0
    for (let step = -4; step <= 4; step++) {
      const away = (step * reach * face.size) / 4
      const place = at + Math.round(along.y * away) * width + Math.round(along.x * away)
      sum += (light[place] ?? 0) - (even[place] ?? 0)
    }
    return Math.abs(sum) / 9
  }
  let [all, down, across] = [1e-6, 0, 0]
  for (const [at, value] of places.entries()) {
    if (value < 0.5) continue
    all++
    down += lineAt(at, face.down)
    across += lineAt(at, face.right)
  }
  return { down: down / all, across: across / all }
}

/** Whether a fringe hangs down the forehead that passes for skin, as fair hair does in a flash. */
export function hasFringeLikeSkin(study: Study, face: FaceStudy, { hair, skin }: SeenParts): boolean {
  const bare = combine(middleOfForehead(study, face), hair, (value, hair) => (hair > 0.5 ? 0 : value))
  const { down, across } = linesOn(study, face, bare)
  return down > streaks.contrast * statisticsOf(study.light, skin).mean && down > streaks.upright * across
}
