import type { Template } from '@server/generator/templates/template'
import { type ClipTemplate, clipTemplates } from '@server/generator/templates/templates'
import type { Glance } from '@server/generator/video/filmedPeople'
import type { GenerationErrorCode } from '@/jobs/jobErrors'

/** People who stand smaller than this, in shares of the picture's height, have no clear outline. */
const leastHeight = 0.25
/** Wider than this they hide whatever stands beside them. */
const mostWidth = 0.6
/** In so many of the looks somebody is seen. An animal passes for a person now and then, but not all the time. */
const leastSeen = 0.7
/** While a camera stands or only trembles, the place changes by less than this. */
const stillCamera = 14

/** Why a clip would be spoilt in a template; null when it suits. */
export function refusalOf(glance: Glance, id: ClipTemplate): GenerationErrorCode | null {
  const { needs = {}, place }: Template = clipTemplates[id]
  const { looks, cuts, moves, seconds, width, height } = glance
  const boxes = looks.flatMap(({ box }) => box ?? [])
  const usual = (side: 'width' | 'height') =>
    boxes.map((box) => box[side]).sort((one, other) => one - other)[boxes.length >> 1] ?? 0
  if (boxes.length && cuts.length) return 'several_scenes'
  if (boxes.length < looks.length * leastSeen || usual('height') < height * Math.max(leastHeight, needs.height ?? 0))
    return 'no_people'
  if ((seconds.at(-1) ?? 0) - (seconds[0] ?? 0) < (needs.seconds ?? 0)) return 'short_clip'
  if (needs.room && usual('width') > width * mostWidth) return 'no_room'
  if (needs.alone && looks.filter(({ pieces }) => pieces.length > 1).length > looks.length / 3) return 'several_people'
  if (place && moves > stillCamera) return 'moving_camera'
  return null
}
