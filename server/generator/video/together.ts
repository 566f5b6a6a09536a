import { peopleSheet } from '@server/generator/alive/alive'
import { faceStudy, mainFace, type Study } from '@server/generator/faces/study'
import { backdrop } from '@server/generator/people/backdrop'
import { graded } from '@server/generator/pixels/colour'
import { outOfFocus } from '@server/generator/pixels/lens'
import { type Colour, cropped, mapPlanes, type Picture, type Values } from '@server/generator/pixels/picture'
import { blurred, luminanceOf } from '@server/generator/pixels/values'
import { apply, placed } from '@server/generator/pixels/warp'
import { type PlanBehind, softness, viewBehind } from '@server/generator/scenes/behind'
import type { ActName } from '@server/generator/video/acting'
import type { Layer, Relief } from '@server/generator/video/relief'
import { clamp, mix, smoothStep } from '@/platform/numbers'

/** Who stands behind comes first: how high the face is and how large, in shares of the picture, and how it leans. */
const places = [
  { side: 1, y: 0.43, size: 0.245, lean: 0.06 },
  { side: -1, y: 0.47, size: 0.26, lean: -0.06 },
] as const

/** Two people out of two photos, side by side in one place and in its light. */
export async function together(
  studies: readonly Study[],
  plan: PlanBehind,
  acts: readonly (ActName | undefined)[],
  frames: number,
  width: number,
  height: number,
): Promise<Relief> {
  const ground = await groundOf(plan, width, height)
  const light = lightOf(ground)
  // The camera comes nearer to people whose photos end soon below the face.
  const near = Math.max(1, ...studies.map((study, index) => nearnessOf(study, places[index]!, width, height)))
  const layers = studies.map(async (study, index): Promise<Layer> => {
    const face = mainFace(study)!
    const { side, y, size, lean } = places[index]!
    const apart = clamp(size * near * 0.7, 0.18, 0.25)
    const centre = { x: width * (0.5 + side * apart), y: height * (y + (near - 1) * 0.06) }
    const scale = (width * size * near) / face.size
    const turn = lean - Math.atan2(face.right.y, face.right.x)
    const [a, b] = [Math.cos(turn) * scale, Math.sin(turn) * scale]
    const map = {
      ...{ a, b },
      x: centre.x - a * face.centre.x + b * face.centre.y,
      y: centre.y - b * face.centre.x - a * face.centre.y,
    }
    const cut = placed(longer({ ...study.picture, alpha: outlined(study) }, face.size * 2), map, width, height)
    const landmarks = face.landmarks.slice()
    for (let at = 0; at < landmarks.length; at += 3) {
      const point = apply(map, { x: landmarks[at]!, y: landmarks[at + 1]! })
      landmarks[at] = point.x
      landmarks[at + 1] = point.y
    }
    const picture = inLight(cut, light)
    const here = { picture, faces: [faceStudy(landmarks)], person: cut.alpha!, light: luminanceOf(picture) }
    return {
      people: await peopleSheet(here, { frames, act: acts[index] }),
      near: new Float32Array(width * height).fill(0.62 + index * 0.2),
    }
  })
  return { behind: ground, behindNear: new Float32Array(width * height).fill(0.1), layers: await Promise.all(layers) }
}

function nearnessOf(study: Study, place: (typeof places)[number], width: number, height: number): number {
  const face = mainFace(study)!
  const below = (study.picture.height - face.centre.y) / face.size
  return Math.min(1.25, (height * (1 - place.y)) / (below * width * place.size))
}

/** Clothes go on below the photo's lower edge, in ever softer colours. */
function longer(picture: Picture, by: number): Picture {
  const { width, height } = picture
  const whole = cropped(picture, 0, 0, width, height + Math.round(by))
  const soften = (plane: Values) => {
    const last = plane.slice((height - 1) * width, height * width)
    const soft = blurred(last, width, 1, by * 0.12)
    for (let y = height; y < whole.height; y++) {
      const share = smoothStep(y - height, 0, by * 0.22)
      for (let x = 0; x < width; x++) plane[y * width + x] = mix(last[x]!, soft[x]!, share)
    }
    return plane
  }
  return mapPlanes(whole, soften)
}

/** A little inside of the person, where no colour of the old place is left; shoulders that the photo cuts off run out. */
function outlined({ person, picture: { width, height } }: Study): Values {
  const soft = width * 0.04
  return person.map((value, at) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const side = Math.min(x, width - 1 - x)
    return smoothStep(value, 0.42, 0.97) * smoothStep(side, -1, soft) * smoothStep(y, -1, height * 0.012)
  })
}

async function groundOf(plan: PlanBehind, width: number, height: number): Promise<Picture> {
  if (plan.place === 'studio') return backdrop(width, height, [0.72, 0.5, 0.42], plan.seed, 8)
  // People are near: what lies behind them is out of focus.
  return outOfFocus(await viewBehind({ ...plan, subjects: [] }, width, height), width * softness(plan))
}

function lightOf({ red, green, blue }: Picture): Colour {
  const mean = (plane: Values) => plane.reduce((sum, value) => sum + value, 0) / plane.length
  const all = [mean(red), mean(green), mean(blue)]
  const grey = (all[0]! + all[1]! + all[2]!) / 3
  return all.map((value) => mix(1, value / Math.max(0.05, grey), 0.2) * mix(1, 0.55 + grey, 0.3)) as unknown as Colour
}

/** Both stand in the same light, whatever theirs was. */
function inLight(picture: Picture, light: Colour): Picture {
  let index = 0
  const lit = mapPlanes(picture, (plane) => {
    const gain = light[index++]!
    return plane.map((value) => clamp(value * gain))
  })
  return graded(lit, { contrast: 1.03 })
}
