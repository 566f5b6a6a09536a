import { moodRule } from '@server/generator/faces/expressions'
import { reshaped, swell, together } from '@server/generator/faces/reshape'
import type { FaceStudy } from '@server/generator/faces/study'
import type { Picture } from '@server/generator/pixels/picture'
import { warped } from '@server/generator/pixels/warp'
import { GenerationError } from '@server/jobs/generator'

/** The moment after the photo: eyes a little wider, mouth and cheeks relaxed. Nothing else of the photo changes. */
export function retaken(picture: Picture, face: FaceStudy): Picture {
  // Behind closed lids there is nothing that could be shown.
  if (eyesOpen(face) < 0.15) throw new GenerationError(422, 'eyes_closed', 'Closed eyes cannot be opened in a photo.')
  const wider = [159, 386].map((index) => swell(face, index, 0.13, 0.06, 1.02, 1.2))
  const rule = together(moodRule(face, 'smile', 0.5), ...wider)
  return warped(picture, reshaped(face, picture.width, picture.height, rule, 0.055))
}

/** How high the eyes are for their width: about 0.3 for open ones. */
function eyesOpen(face: FaceStudy): number {
  const away = (one: number, other: number) => {
    const [a, b] = [face.at(one), face.at(other)]
    return Math.hypot(a.x - b.x, a.y - b.y)
  }
  return (away(159, 145) / away(33, 133) + away(386, 374) / away(362, 263)) / 2
}
