import { bodyPartsIn } from '@server/generator/models/bodyParts'
import { over } from '@server/generator/pixels/blend'
import { cropped, openPicture, type Picture, pngBytes, toPixels } from '@server/generator/pixels/picture'
import { type Point, placed, type Warp, warped, warpFrom } from '@server/generator/pixels/warp'
import { without } from '@server/generator/repair/inpaint'
import sharp from 'sharp'
import { openFilmModels } from '@/engine/film/faces/filmModels'
import { visionFilesIn } from '@/engine/vision/nodeFiles'
import { modelInput } from '@/engine/vision/sampling'
import { mix, smoothStep } from '@/platform/numbers'
import type { Film } from './filmed'
import { pictureFrom, plateFrom } from './grounds'
import { cutOutOf, generated, kept, type Model, photoFile, triedOn } from './people'

interface Size {
  width: number
  height: number
}

/** How a forearm is held, in degrees outwards from where it hangs, and how far it swings to the beat. */
type Swing = readonly [held: number, swings: number]
const waving: Swing = [150, 22]

interface Dancer {
  /** An entry of the try-on. */
  wears?: string
  /** At the left and at the right of the picture. Hands in pockets stay there, and so do those before a leg. */
  arms?: readonly (Swing | null)[]
}

const dancers: Record<Model, Dancer> = {
  nora: {},
  samira: {},
  finn: {},
  marco: { wears: 'clothes/red', arms: [waving] },
  leyla: { arms: [null, waving] },
  anjali: { wears: 'clothes/flowers', arms: [null, waving] },
  ella: { wears: 'clothes/yellow', arms: [waving, [135, -16]] },
  luis: { arms: [waving] },
  zoe: { wears: 'clothes/stripes', arms: [waving] },
}

/** Somebody from head to foot, dressed and in a good mood: the app's own generator sees to that. */
function photoOf(who: Model): Promise<string> {
  const { wears = '' } = dancers[who]
  return kept(`${who}-smiling-${wears.replace('/', '-')}`, async () => {
    const inputs = [{ source: 'user:image', role: 'image' }]
    const smiling = await generated({
      parameters: { steps: [{ engine: 'gemini', prompt: 'Make the person smile', inputs, outputs: [{}] }] },
      inputs: { image: photoFile(who, 'outdoors') },
    })
    return pngBytes(pictureFrom(wears ? await triedOn(smiling, wears) : smiling))
  })
}

const { bodies } = openFilmModels(visionFilesIn('public'))

/** Where the joints of somebody are who fills a photo from head to foot; they have the numbers that the model gives them. */
async function jointsOf(photo: Picture): Promise<(index: number) => Point> {
  const { width, height } = photo
  const side = 256
  const region = { x: width / 2, y: height / 2, size: height * 1.05, angle: 0 }
  const answers = await bodies.joints(modelInput(toPixels(photo), region, side, 0, 1), [1, side, side, 3])
  const places = answers.find(({ length }) => length === 195)!
  return (index) => ({
    x: region.x + (places[index * 5]! / side - 0.5) * region.size,
    y: region.y + (places[index * 5 + 1]! / side - 0.5) * region.size,
  })
}

const middle = (one: Point, other: Point): Point => ({ x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 })

interface Forearm {
  elbow: Point
  picture: Picture
}

/** Takes a bare forearm off the picture of somebody, who keeps the elbow. `photo` is the same in the clothes they have on. */
async function forearmOf(picture: Picture, photo: Picture, [joint, wrist, finger]: readonly Point[]): Promise<Forearm> {
  const { width } = picture
  const long = finger!.y - joint!.y
  const box = {
    ...{ x: Math.round(joint!.x - long * 0.6), y: Math.round(joint!.y - long * 0.3) },
    ...{ width: Math.round(long * 1.2), height: Math.round(long * 1.65) },
  }
  const { clothes, body } = await bodyPartsIn(photo, box, box.width, box.height, true)
  // The model sees the joint at the inner side: the arm's own middle is that of its skin.
  const row = Math.round(joint!.y - box.y) * box.width
  const across = Array.from({ length: box.width }, (_, x) => x).filter((x) => body[row + x]! > 0.5)
  const elbow = { x: box.x + (across[0]! + across.at(-1)!) / 2, y: joint!.y }
  const thick = across.length / 2
  const inwards = Math.sign(width / 2 - elbow.x)
  const alpha = new Float32Array(picture.alpha!.length)
  for (let y = 0; y < box.height; y++)
    for (let x = 0; x < box.width; x++) {
      const [px, py] = [x + box.x, y + box.y]
      const at = py * width + px
      const along = py < wrist!.y ? [elbow, wrist!] : [wrist!, finger!]
      const share = (py - along[0]!.y) / (along[1]!.y - along[0]!.y)
      const aside = ((px - mix(along[0]!.x, along[1]!.x, share)) / thick) * inwards
      // A bare thigh may begin beside the hand.
      const near =
        smoothStep(aside, 1.45, 1.25) *
        smoothStep(aside, -2, -1.7) *
        smoothStep(py, finger!.y + thick * 2.6, finger!.y + thick * 2.2)
      const bare = near * smoothStep(clothes[y * box.width + x]!, 0.6, 0.3)
      const away = Math.hypot(px - elbow.x, py - elbow.y) / thick
      alpha[at] = picture.alpha![at]! * bare * Math.max(smoothStep(py - elbow.y, -1, 1), smoothStep(away, 1.05, 0.85))
      if (py > elbow.y) picture.alpha![at]! *= 1 - bare * smoothStep(away, 0.8, 1)
    }
  return { elbow, picture: { ...picture, alpha } }
}

/** Turned around its elbow. */
function turned({ elbow: { x, y }, picture }: Forearm, degrees: number): Picture {
  const turn = (degrees * Math.PI) / 180
  const [a, b] = [Math.cos(turn), Math.sin(turn)]
  return placed(picture, { a, b, x: x - a * x + b * y, y: y - b * x - a * y }, picture.width, picture.height)
}

/** How the body goes to the beat, three times in a dance: hips to one side, shoulders to the other, knees down and up. */
function swayed({ width, height }: Size, shoulders: Point, hips: Point, beat: number, share: number): Warp {
  const unit = hips.y - shoulders.y
  const bounce = Math.cos(share * 12 * Math.PI)
  return warpFrom(width, height, 6, (x, y) => {
    const up = (hips.y - y) / unit
    const sway = up < 0 ? mix(0.09, 0, smoothStep(-up, 0, 1)) : mix(0.09, -0.06, smoothStep(up, 0, 1.2))
    const lift = 0.035 * bounce * smoothStep(up, -1, 0)
    const tilt = 0.1 * beat * smoothStep(up, 0.1, 0.9) * ((x - shoulders.x) / unit)
    return { x: x - beat * sway * unit, y: y - (lift + tilt) * unit }
  })
}

export interface Dance {
  /** Where they dance, without them. */
  place: Picture
  /** After a share of the dance; its alpha tells where they are. */
  frame(share: number): Picture
}

/**
 * Somebody who dances in the place where their photo was taken, as if they had been filmed there. What lies behind them is
 * filled in by the app's eraser.
 */
export async function danceOf(who: Model, { width, height }: Size): Promise<Dance> {
  const file = photoFile(who, 'outdoors')
  const photo = await openPicture(file)
  const joint = await jointsOf(photo)
  const [shoulders, hips] = [middle(joint(11), joint(12)), middle(joint(23), joint(24))]
  const long = hips.y - shoulders.y
  // Wide enough for raised hands.
  const wide = Math.min(photo.width, long * 2.05 * Math.max(width / height, 1.15))
  const scale = width / wide
  const left = Math.round(Math.min(photo.width - wide, Math.max(0, (shoulders.x + hips.x) / 2 - wide / 2)))
  const top = Math.round(Math.max(0, Math.min(shoulders.y - long * 0.95, photo.height - height / scale)))
  // Hands that hang below the picture are seen when they are raised.
  const lower = Math.floor(Math.min(height * 1.25, (photo.height - top) * scale))
  const part = { left, top, width: Math.floor(wide), height: Math.round(lower / scale) }
  const partOf = async (image: string) =>
    openPicture(await sharp(image).extract(part).resize(width, lower, { fit: 'fill' }).png().toBuffer())
  const here = ({ x, y }: Point): Point => ({ x: (x - left) * scale, y: (y - top) * scale })

  const whole = await partOf(await photoOf(who))
  const { alpha } = await partOf(await cutOutOf(who, 'outdoors'))
  const place = await without(whole, alpha!)
  // Edges keep the colours of the place that they stay before.
  const somebody: Picture = { ...whole, alpha }
  const { arms: held = [] } = dancers[who]
  const asTaken = await partOf(file)
  const forearms: (Forearm & { side: number; swing: Swing })[] = []
  for (const [index, swing] of held.entries()) {
    if (!swing) continue
    const joints = [14, 16, 20].map((right) => here(joint(right - index)))
    forearms.push({ ...(await forearmOf(somebody, asTaken, joints)), side: index ? -1 : 1, swing })
  }

  return {
    place: cropped(place, 0, 0, width, height),
    frame: (share) => {
      const beat = Math.sin(share * 6 * Math.PI)
      const moved = forearms.reduce(
        (body, arm) => over(body, turned(arm, arm.side * (arm.swing[0] + arm.swing[1] * beat))),
        somebody,
      )
      const dancing = warped(moved, swayed(whole, here(shoulders), here(hips), beat, share))
      return cropped({ ...over(place, dancing), alpha: dancing.alpha }, 0, 0, width, height)
    },
  }
}

/** The same as a film of its own. */
export async function danced(who: Model, size: Size): Promise<Film> {
  const { frame } = await danceOf(who, size)
  return async (share) => plateFrom(frame(share))
}
