import { pointsAt } from '@server/generator/faces/landmarks'
import type { OwnBeard } from '@server/generator/faces/ownBeard'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { filled } from '@server/generator/pixels/shapes'
import { smoothStep } from '@/platform/numbers'

/** What a beard consists of, each from 0 for shaven to 1. */
export interface BeardParts {
  lip: number
  chin: number
  /** Along the jaw, up to the ears. */
  cheeks: number
}

const upperLip = [57, 186, 92, 165, 167, 164, 393, 391, 322, 410, 287, 291, 409, 270, 269, 267, 0, 37, 39, 40, 185, 61]
const chin = [204, 18, 424, 431, 400, 152, 176, 211]
const jaws = [
  [58, 172, 136, 150, 210, 214, 192],
  [288, 397, 365, 379, 430, 434, 416],
]

export function beardParts(
  { picture: { width, height } }: Pick<Study, 'picture'>,
  { landmarks }: Pick<FaceStudy, 'landmarks'>,
  { hairs, zone }: Pick<OwnBeard, 'hairs' | 'zone'>,
): BeardParts {
  const within = (rings: readonly (readonly number[])[]): number[] => {
    const found: number[] = []
    for (const ring of rings)
      filled(width, height, pointsAt(landmarks, ring)).forEach((inside, at) => {
        if (inside > 0.5 && zone[at]! > 0.5) found.push(hairs[at]!)
      })
    return found.sort((one, other) => one - other)
  }
  // A thin moustache or a tuft leaves most of the skin free, but is dense by itself.
  const dense = (ring: readonly number[]) => {
    const found = within([ring])
    return smoothStep(found[Math.floor(found.length * 0.8)] ?? 0, 0.25, 0.7)
  }
  const beside = within(jaws)
  const mean = beside.reduce((sum, value) => sum + value, 0) / Math.max(1, beside.length)
  return { lip: dense(upperLip), chin: dense(chin), cheeks: smoothStep(mean, 0.22, 0.45) }
}
