import { frameOf, type Sheet } from '@server/generator/alive/sheet'
import type { Study } from '@server/generator/faces/study'
import { emptyPicture, fromPixels, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred } from '@server/generator/pixels/values'
import { filledIn } from '@server/generator/repair/inpaint'
import type { CameraPlace } from '@server/generator/video/camera'
import { clamp, smoothStep } from '@/platform/numbers'

/** People cut out of a photo, who move, with their depth. */
export interface Layer {
  people: Sheet
  near: Values // 0 far, 1 near
}

/** A photo in layers with a depth each, so that a camera can move in front of it. The last layer is the nearest. */
export interface Relief {
  behind: Picture
  behindNear: Values
  layers: Layer[]
}

/** `living` makes a sheet of the people, once they are cut out. */
export async function reliefOf(study: Study, living: (people: Study) => Promise<Sheet>): Promise<Relief> {
  const { picture, person } = study
  const { width, height } = picture
  const { alpha: _, ...solid } = picture
  const unit = Math.max(width, height)
  // Without other knowledge the ground comes nearer towards the lower edge.
  const ground = new Float32Array(width * height)
  for (let y = 0; y < height; y++) ground.fill(smoothStep(y / height, 0.3, 1.05) * 0.55, y * width, (y + 1) * width)
  const count = person.reduce((sum, value) => sum + value, 0) / person.length
  if (count < 0.015) {
    // A picture without people: what is in the middle counts as nearer than the rim.
    const middle = ground.map((value, at) => {
      const [u, v] = [(at % width) / width - 0.5, Math.floor(at / width) / height - 0.55]
      return clamp(value + 0.5 * Math.exp(-(u * u * 9 + v * v * 9)))
    })
    return { behind: solid, behindNear: middle, layers: [] }
  }
  const hole = blurred(person, width, height, unit * 0.012).map((value) => (value > 0.04 ? 1 : 0))
  const behind = await filledIn(solid, hole)
  const round = blurred(person, width, height, unit * 0.05)
  return {
    behind,
    behindNear: ground,
    layers: [
      {
        people: await living({ ...study, picture: { ...solid, alpha: person } }),
        near: round.map((value) => 0.62 + 0.38 * value),
      },
    ],
  }
}

/** How far the nearest things shift when the camera has gone all the way to one side. */
const travel = 0.042
const growth = 0.085

/** A moment of the photo from another place. */
export function seenFrom(relief: Relief, camera: CameraPlace, frame: number): Picture {
  const { width, height } = relief.behind
  const result = emptyPicture(width, height)
  layer(result, relief.behind, relief.behindNear, camera)
  for (const { people, near } of relief.layers) layer(result, fromPixels(frameOf(people, frame)), near, camera)
  return result
}

function layer(result: Picture, picture: Picture, near: Values, camera: CameraPlace): void {
  const { width, height } = picture
  const unit = Math.max(width, height)
  const [planes, results] = [planesOf(picture), planesOf(result)]
  const alpha = picture.alpha
  const [lastX, lastY] = [width - 1.001, height - 1.001]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const depth = near[at]!
      // A margin keeps the edges of the photo outside of the film.
      const scale = 1 / (1 + travel * 1.7 + growth * camera.zoom * (0.35 + depth))
      let fromX = width / 2 + (x - width / 2) * scale + camera.x * travel * unit * (depth - 0.25)
      let fromY = height / 2 + (y - height / 2) * scale + camera.y * travel * unit * (depth - 0.25)
      fromX = fromX < 0 ? 0 : Math.min(fromX, lastX)
      fromY = fromY < 0 ? 0 : Math.min(fromY, lastY)
      const [left, top] = [fromX | 0, fromY | 0]
      const [u, v] = [fromX - left, fromY - top]
      const from = top * width + left
      const [a, b, c, d] = [(1 - u) * (1 - v), u * (1 - v), (1 - u) * v, u * v]
      const cover = alpha
        ? alpha[from]! * a + alpha[from + 1]! * b + alpha[from + width]! * c + alpha[from + width + 1]! * d
        : 1
      if (cover < 0.004) continue
      for (let index = 0; index < 3; index++) {
        const plane = planes[index]!
        const value = plane[from]! * a + plane[from + 1]! * b + plane[from + width]! * c + plane[from + width + 1]! * d
        results[index]![at]! += (value - results[index]![at]!) * cover
      }
    }
  }
}
