import { type FaceStudy, type Study, studied } from '@server/generator/faces/study'
import { looked } from '@server/generator/looks/looks'
import { softBehind } from '@server/generator/people/depthOfField'
import { lightPlans, relighted } from '@server/generator/people/lighting'
import { graded, greyOf } from '@server/generator/pixels/colour'
import { cropped, type Picture, resized } from '@server/generator/pixels/picture'
import { inBetterLight } from '@server/generator/repair/betterLight'
import { withSky } from '@server/generator/repair/sky'
import { daylightOf } from '@server/generator/scenes/daylight'
import { clamp } from '@/platform/numbers'

/** What all variations start from: the photo in good light, and the same with what lies behind people out of focus. */
interface Takes {
  study: Study
  clear: Picture
  deep: Picture
  seed: number
}

/** Each is a photo that somebody could have taken on the same day: another light, lens, film or distance. */
const kinds: ((takes: Takes) => Picture | Promise<Picture>)[] = [
  ({ clear, study }) => framed(clear, study, 4 / 5, 2.9),
  ({ deep, study, seed }) =>
    study.faces.length
      ? relighted({ ...study, picture: deep }, { ...lightPlans.golden, own: 0.7, glow: 0.24 }, seed)
      : looked(deep, 'golden', seed),
  ({ deep, study, seed }) => framed(looked(deep, 'cinema', seed), study, 16 / 9, 4.4),
  ({ clear, study }) => framed(graded(greyOf(clear), { contrast: 1.2, vignette: 0.3 }), study, 1, 2.3),
  ({ clear }) => graded(clear, { exposure: 0.14, contrast: 0.86, saturation: 0.85, fade: 0.6, warmth: 0.1 }),
  async ({ deep, clear, study, seed }) =>
    (await withSky({ ...study, picture: clear }, daylightOf('sunset', 'clear', -0.4), seed)) ??
    graded(deep, {
      exposure: -0.08,
      contrast: 1.2,
      saturation: 1.12,
      tint: 0.2,
      shadows: [0.4, 0.48, 0.64],
      lights: [0.58, 0.51, 0.44],
      vignette: 0.3,
    }),
]

/** The same photo in other crops, lights and moods, one after the other. */
export async function* variationsOf(picture: Picture, seed: number): AsyncGenerator<Picture> {
  const clear = await inBetterLight(picture)
  const study = await studied(picture)
  const deep = study.faces.length ? await softBehind({ ...study, picture: clear }) : clear
  for (const kind of kinds) yield kind({ study, clear, deep, seed })
}

/**
 * Cuts to about a shape, `room` times the width of a face high, with the eyes on the upper third. All faces stay whole, so
 * a group may keep its own shape; without a face the middle stays.
 */
function framed(picture: Picture, { faces }: Study, shape: number, room: number): Promise<Picture> {
  const { width, height } = picture
  const largest = Math.max(0, ...faces.map(({ size }) => size))
  const near = faces.filter(({ size }) => size > largest * 0.4)
  const edge = (way: 1 | -1, part: (face: FaceStudy) => number) =>
    way * Math.max(...near.map((face) => way * part(face)))
  const heads = near.length
    ? {
        left: edge(-1, ({ centre, size }) => centre.x - size),
        right: edge(1, ({ centre, size }) => centre.x + size),
        top: edge(-1, ({ centre, size }) => centre.y - size * 1.15),
        bottom: edge(1, ({ centre, size }) => centre.y + size * 1.1),
      }
    : { left: width * 0.4, right: width * 0.6, top: height * 0.4, bottom: height * 0.6 }
  const least = { wide: heads.right - heads.left, tall: heads.bottom - heads.top }
  const whole = Math.min(height, width / shape)
  const wanted = near.length ? Math.max(largest * room, whole * 0.55) : whole
  const tall = Math.round(clamp(Math.max(Math.min(whole, wanted), least.tall), 1, height))
  const wide = Math.round(clamp(Math.max(tall * shape, least.wide), 1, width))
  const [x, y] = [(heads.left + heads.right) / 2, (heads.top + heads.bottom) / 2]
  const left = Math.round(clamp(x - wide / 2, 0, width - wide))
  const top = Math.round(
    clamp(y - tall * (near.length ? 0.42 : 0.5), 0, Math.max(0, Math.min(height - tall, heads.top))),
  )
  // Enlarged further it would look soft.
  const scale = Math.min(1.4, Math.max(width, height) / Math.max(wide, tall))
  return resized(cropped(picture, left, top, wide, tall), Math.round(wide * scale), Math.round(tall * scale))
}
