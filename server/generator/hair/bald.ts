import { headMesh } from '@server/generator/characters/head'
import { skull } from '@server/generator/characters/skull'
import { solid } from '@server/generator/characters/surfaces'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { poresOf } from '@server/generator/faces/pores'
import type { FaceStudy } from '@server/generator/faces/study'
import { fallOf, headOf } from '@server/generator/hair/head'
import { copyOf, fromPixels, type Picture, planesOf, type Values } from '@server/generator/pixels/picture'
import { layered, noiseFrom } from '@server/generator/pixels/random'
import { blurred, combine, merged, statisticsOf } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { placesOn, poseOf, toPhoto } from '@server/generator/portraits/pose'
import { meanInside } from '@server/generator/portraits/strokes'
import type { Light } from '@server/generator/render/colour'
import { ball, moved } from '@server/generator/render/mesh'
import { type Lamps, photographed } from '@server/generator/render/picture'
import { minus, plus, type Vec } from '@server/generator/render/vector'
import { filledIn } from '@server/generator/repair/inpaint'
import { clamp, mix, smoothStep, sumOf } from '@/platform/numbers'

/** So much hair below the eyes hides ears and neck, which no photo shows then; in squares of the face's size. */
const mostHanging = 0.1

/** What is drawn of the head, in centimetres: from side to side, and how high its middle lies above the nose. */
const [span, high] = [34, 5]

/** The same head without hair, or `null` where it hides more than a skull. */
export async function bald(person: KnownPerson, seed: number): Promise<Picture | null> {
  const { study, face } = person
  const { picture, light } = study
  const { width, height } = picture
  const { size } = face
  const loose = await person.looseParts()
  const { hair: own } = await person.hair()
  const hair = merged(own, loose.hair)
  if (fallOf(headOf(study, face, loose)).hanging > mostHanging || !showsEar(loose.allSkin, person)) return null
  const pose = poseOf(face.landmarks)
  // A grey head of the same form shows how light falls on it.
  const grey = solid([0.42, 0.42, 0.42], 0.1, 7)
  // Drawn skulls have room for hair.
  const fitted = (place: Vec): Vec => {
    const [x, y, z] = minus(place, skull.centre)
    return plus(skull.centre, [x * (y > 0 ? 1.02 : 0.98), y * 0.97, z * 1.03])
  }
  const head = [headMesh(placesOn(pose, face.landmarks), grey), ball(skull.centre, skull.radii, grey)].map((mesh) =>
    moved(mesh, (place) => toPhoto(pose, fitted(place)), true),
  )
  const side = Math.round(span * pose.scale)
  const sun: Light = [0.85, 0.85, 0.85]
  const lamps: Lamps = {
    key: { from: [sideOf(light, loose.skin, person), 0.55, 0.6], colour: sun },
    rim: { from: [0, 0.3, -1], colour: [0, 0, 0] },
    above: [0.5, 0.5, 0.5],
    below: [0.28, 0.28, 0.28],
  }
  const camera = { eye: [0, high, 110], target: [0, high, 0], opening: side / pose.scale } as const
  const shot = fromPixels(photographed({ meshes: head, camera, lamps }, side, side))
  const [left, top] = [pose.middle[0] - side / 2, -pose.middle[1] - high * pose.scale - side / 2].map(Math.round)
  const [covered, shading] = [new Float32Array(width * height), new Float32Array(width * height)]
  for (let y = Math.max(0, top!); y < Math.min(height, top! + side); y++)
    for (let x = Math.max(0, left!); x < Math.min(width, left! + side); x++) {
      const from = (y - top!) * side + x - left!
      covered[y * width + x] = shot.alpha![from]!
      shading[y * width + x] = shot.green[from]! + 0.02
    }
  const rendered = covered.slice()
  // Between a cheek and its ear is skin, where sideburns were.
  for (let at = 0; at < covered.length; at++) {
    const [x, y] = [(at % width) - face.centre.x, Math.floor(at / width) - face.centre.y]
    const aside = Math.abs(x * face.right.x + y * face.right.y) / size
    const below = (x * face.down.x + y * face.down.y) / size
    if (aside < 0.56 && below > -0.3 && below < 0.2) covered[at] = 1
  }
  const inside = blurred(covered, width, height, Math.max(0.7, size * 0.004))
  const lit = meanInside(shading, rendered, width, height, size * 0.02)
  for (let at = 0; at < lit.length; at++) if (rendered[at]! < 0.99) shading[at] = Math.max(0.2, lit[at]!)
  const near = blurred(hair, width, height, size * 0.02)
  // Before the place behind them, single hairs stand far off.
  const wide = blurred(hair, width, height, size * 0.07)
  const { strands, dark } = strandsOn(light, shading, inside, person)
  const lobes = heightIn(face, face.at(4)) + 0.03
  const shaven = near.map((value, at) => {
    const covered = smoothStep(value, 0.04, 0.3)
    const loosely = smoothStep(wide[at]!, 0.02, 0.08) * (1 - inside[at]!) * (1 - loose.allSkin[at]!)
    // A beard stays.
    const onHead = smoothStep(heightIn(face, { x: at % width, y: Math.floor(at / width) }), lobes, lobes - 0.07)
    return Math.max(covered, loosely, strands[at]!) * (1 - loose.brows[at]!) * onHead
  })
  const beyond = shaven.map((value, at) => (value > 0.02 && inside[at]! < 0.98 && loose.allSkin[at]! < 0.6 ? 1 : 0))
  const behind = await filledIn(picture, beyond, { avoid: study.person, isAside: true })
  const bare = loose.skin.map((value, at) =>
    near[at]! < 0.04 && dark[at]! < 0.1 && shading[at]! > 0.1 ? smoothStep(value, 0.8, 1) : 0,
  )
  const forehead = foreheadOf(bare, person)
  const pores = poresOf(light, bare, face, width, height, seed)
  const noise = noiseFrom(seed)
  const share = blurred(shaven, width, height, size * 0.012)
  const known = blurred(bare, width, height, size * 0.13)
  const result = copyOf(picture)
  const grounds = planesOf(behind)
  for (const [index, plane] of planesOf(result).entries()) {
    // Skin without its light goes on over the whole head, and gets the light that falls there.
    const unlit = plane.map((value, at) => value / (shading[at]! + 0.02))
    const usual = statisticsOf(unlit, forehead).mean
    const beside = meanInside(unlit, bare, width, height, size * 0.13)
    // Roots below the skin are a little blue.
    const roots = [0.975, 0.98, 0.99][index]!
    for (let at = 0; at < plane.length; at++) {
      if (share[at]! < 0.01 || (loose.allSkin[at]! > 0.6 && inside[at]! < 0.5)) continue
      const [x, y] = [at % width, Math.floor(at / width)]
      const cloudy = (layered(noise, (x / size) * 9, (y / size) * 9, 3) - 0.5) * 0.05
      const tone = mix(usual, beside[at]!, smoothStep(known[at]!, 0.01, 0.25))
      const skin = clamp(tone * (shading[at]! + 0.02) * roots * (1 + cloudy + pores(x, y) * 0.9))
      plane[at] = mix(plane[at]!, mix(grounds[index]![at]!, skin, inside[at]!), share[at]!)
    }
  }
  return result
}

/** Whether at least one ear is seen: under hair nobody knows what it looks like. */
function showsEar(skin: Values, person: KnownPerson): boolean {
  const { study, face } = person
  const { width } = study.picture
  const { yaw } = person.headTurn()
  // Beyond the far cheek is no ear.
  const sides = [-1, 1].filter((side) => side * yaw < 12)
  return sides.some((side) => {
    const { x, y } = face.from(side < 0 ? 234 : 454, side * 0.07, 0.02)
    let [seen, count] = [0, 1]
    const reach = Math.ceil(face.size * 0.07)
    for (let down = -reach; down <= reach; down++)
      for (let right = -reach; right <= reach; right++) {
        seen += skin[(Math.round(y) + down) * width + Math.round(x) + right] ?? 0
        count++
      }
    return seen > count * 0.25
  })
}

/** Hairs that fall over a forehead are darker than its skin in the same light: with a fringe all of it is painted anew. */
function strandsOn(light: Values, shading: Values, inside: Values, { study, face }: KnownPerson) {
  const { width } = study.picture
  const brows = Math.min(...[105, 334].map((index) => heightIn(face, face.at(index))))
  const above = light.map((_, at) => brows - heightIn(face, { x: at % width, y: Math.floor(at / width) }))
  const unlit = combine(light, shading, (value, shade) => value / (shade + 0.02))
  const isForehead = (at: number) => inside[at]! > 0.9 && above[at]! > 0.05 && above[at]! < 0.25
  const tones = unlit.filter((_, at) => isForehead(at)).sort()
  const skin = tones[Math.floor(tones.length * 0.7)] ?? 1
  const dark = unlit.map((value) => smoothStep(value / skin, 0.9, 0.78))
  const hairy = sumOf(dark.filter((_, at) => isForehead(at))) / (tones.length + 1)
  const strands = above.map((value, at) => (hairy > leastFringe ? inside[at]! * smoothStep(value, 0.035, 0.075) : 0))
  return { strands, dark }
}
/** Wrinkles and freckles darken less of a forehead than this. */
const leastFringe = 0.06

const heightIn = ({ centre, down, size }: FaceStudy, { x, y }: Point): number =>
  ((x - centre.x) * down.x + (y - centre.y) * down.y) / size

/** Bare skin between the brows and the hair. */
function foreheadOf(bare: Values, { study, face }: KnownPerson): Values {
  const { width } = study.picture
  const { x, y } = face.at(151)
  return bare.map((value, at) => {
    const away = Math.hypot((at % width) - x, Math.floor(at / width) - y) / face.size
    return value * smoothStep(away, 0.22, 0.12)
  })
}

/** From which side the light comes, −1 to 1. */
function sideOf(light: Values, skin: Values, { study, face }: KnownPerson): number {
  const { width, height } = study.picture
  const even = blurred(
    combine(light, skin, (value, share) => value * share),
    width,
    height,
    face.size * 0.12,
  )
  const cover = blurred(skin, width, height, face.size * 0.12)
  const [left, right] = [50, 280].map((index) => {
    const { x, y } = face.at(index)
    const at = clamp(Math.round(y), 0, height - 1) * width + clamp(Math.round(x), 0, width - 1)
    return even[at]! / (cover[at]! + 1e-3)
  }) as [number, number]
  return clamp((right - left) * 3, -0.8, 0.8)
}
