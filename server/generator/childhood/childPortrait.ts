import { type Build, skinBody } from '@server/generator/characters/body'
import { naturalSkin } from '@server/generator/characters/colours'
import { lightOf } from '@server/generator/characters/growth'
import { portraitCamera } from '@server/generator/characters/portrait'
import { reachOf } from '@server/generator/characters/scene'
import { garment, garments } from '@server/generator/childhood/clothes'
import { browsOf, eyeBalls, insideMouth, lashes } from '@server/generator/childhood/eyes'
import { glassesOn } from '@server/generator/childhood/glasses'
import { bunOf, groomed, tailOf } from '@server/generator/childhood/groom'
import { groomOf, isTied, wornBy } from '@server/generator/childhood/hairstyle'
import { type Likeness, likenessBetween } from '@server/generator/childhood/likeness'
import { type Parent, parentFrom } from '@server/generator/childhood/parent'
import { sculptureOf } from '@server/generator/childhood/sculpture'
import { youngSkin } from '@server/generator/childhood/skin'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { over } from '@server/generator/pixels/blend'
import { brightness, hex, mixed, scaled } from '@server/generator/pixels/colour'
import { type Colour, fromPixels, type Picture } from '@server/generator/pixels/picture'
import { pick, type Random, randomFrom } from '@server/generator/pixels/random'
import { drawn } from '@server/generator/pixels/svg'
import { blend, scaled as dimmed } from '@server/generator/render/colour'
import { moved } from '@server/generator/render/mesh'
import { photographed } from '@server/generator/render/picture'
import { skinOf } from '@server/generator/render/solid'
import { minus, plus, posed, type Vec } from '@server/generator/render/vector'
import { clamp, mix, smoothStep } from '@/platform/numbers'

const [width, height] = [1024, 1280]

/** Places that are out of focus behind the child: light from the upper left, shade, and lamps or leaves in the sun. */
const places = [
  { light: '#f6e3b4', far: '#8fae74', shade: '#49693f', lamps: '#fff2c4' },
  { light: '#ffe2b0', far: '#dda06a', shade: '#8a5140', lamps: '#ffe9b8' },
  { light: '#e4f0f2', far: '#8fb7c4', shade: '#4c7488', lamps: '#fff0d6' },
  { light: '#fbe3d6', far: '#dba695', shade: '#94635f', lamps: '#fff0dc' },
] as const

const cloths = ['#c8524f', '#3f7aa3', '#4f8f6f', '#d99a2b'] as const

/** Somebody as the child they were. */
export async function childhoodOf(person: KnownPerson, seed: number): Promise<Picture> {
  const parent = await parentFrom(person)
  return childPortrait(parent, !parent.isMan, seed)
}

/** A child that two people could have. */
export async function childOf(
  [one, other]: readonly [KnownPerson, KnownPerson],
  girl: boolean,
  seed: number,
): Promise<Picture> {
  const random = randomFrom(seed + (girl ? 1 : 2))
  return childPortrait(ofBoth([await parentFrom(one), await parentFrom(other)], girl, random), girl, seed)
}

/** Each feature comes more from one of them; the hair is that of the mother for a girl and that of the father for a boy. */
function ofBoth(parents: readonly [Parent, Parent], girl: boolean, random: Random): Parent {
  const fits = ({ hair, isMan }: Parent) => hair.length * (girl ? 1 : -1) + (isMan === girl ? 0 : 0.5)
  const [one, other] = fits(parents[1]) > fits(parents[0]) ? [parents[1], parents[0]] : parents
  const between = (name: 'skin' | 'hair') => mixed(one.colours[name], other.colours[name], mix(0.35, 0.65, random()))
  const [eyes, brows] = random() < 0.5 ? [one, other] : [other, one]
  return {
    ...one,
    likeness: likenessBetween(one.likeness, other.likeness, () => (random() < 0.5 ? 0.15 : 0.85)),
    brows: brows.brows,
    glasses: null,
    colours: {
      skin: between('skin'),
      hair: between('hair'),
      ends: null,
      eyes: eyes.colours.eyes,
      clothes: [null, random() < 0.4 ? hex('#f3ead9') : null],
    },
  }
}

/** A portrait as from an animated film: round forms, one warm lamp, and everything by which friends know somebody. */
async function childPortrait(child: Parent, girl: boolean, seed: number): Promise<Picture> {
  const random = randomFrom(seed)
  const { likeness, colours, brows } = child
  const head = sculptureOf(likeness)
  const skin = lightOf(fresh(colours.skin))
  const hair = { ...hairColour(colours.hair), ends: colours.ends && hairColour(colours.ends).light }
  const side = random() < 0.5 ? -1 : 1
  const pivot: Vec = [0, -5, -5]
  const pose = posed({ yaw: side * (4 + random() * 4), pitch: 1, roll: -side * (1.5 + random() * 3) }, pivot)
  // Under dyed hair they keep their own colour.
  const browColour = blend(
    blend(dimmed(hair.dark, 0.8), hair.light, 0.25),
    [0.016, 0.01, 0.008],
    0.8 * smoothStep(brows.dark, 0.45, 0.75),
  )
  const face = [
    skinOf(
      head.distance,
      [-10, -9, -14.5],
      [10, 14.5, 9],
      0.12,
      youngSkin(head, skin, blend(hair.dark, hair.light, 0.45), freckles(child)),
    ),
    ...eyeBalls(head, lightOf(bright(colours.eyes)), minus(pose.to([0, 0, 1]), pose.to([0, 0, 0]))),
    ...insideMouth(head),
    ...lashes(head, girl),
    browsOf(
      head,
      blend(skin, browColour, clamp(0.45 + brows.dark)),
      { ...browForm(likeness), thick: clamp(brows.thick / 0.035, 0.55, 1.7) },
      seed,
    ),
    ...(child.glasses ? glassesOn(head, child.glasses) : []),
  ].map((mesh) => moved(mesh, pose.to, true))
  const build: Build = { scale: 0.5, shoulders: 0.95, neck: 0.92 }
  const cloth = lightOf(clothOf(colours.clothes[0], hex(pick(random, cloths))))
  const stripes = colours.clothes[1] && lightOf(colours.clothes[1])
  const kind = stripes ? 'shirt' : pick(random, garments)
  const body = [skinBody(skin, build), ...(await garment(kind, cloth, stripes, build, seed))].map((mesh) =>
    moved(mesh, (place) => plus(place, [0, head.chin + 8.9, 0]), true),
  )
  const worn = wornBy(child.hair, girl)
  const groom = groomOf(worn, head)
  const strands = [groomed(head, groom, hair, seed)]
  if (isTied(worn)) strands.push(worn.style === 'bun' ? bunOf(hair, seed) : tailOf(hair, groom.curl, side, seed))
  const meshes = [...face, ...body, ...strands.map((mesh) => moved(mesh, pose.to, true))]
  const ground = pick(random, places)
  const [wide, high] = reachOf(meshes, -9)
  const low = -17.5
  const opening = Math.max(high + 2 - low, Math.min(34, wide * 2.1) * (height / width))
  const shot = photographed(
    {
      meshes,
      camera: portraitCamera(41 / opening, [0, low + opening / 2 + 1.6, 0]),
      lamps: {
        key: { from: [-0.85, 0.8, 0.95], colour: [1.06, 0.96, 0.85] },
        rim: { from: [0.9, 0.35, -0.6], colour: dimmed(lightOf(hex(ground.lamps)), 1.1) },
        above: [0.31, 0.3, 0.32],
        below: blend([0.21, 0.15, 0.13], lightOf(hex(ground.far)), 0.15),
        softness: 1.5,
        least: 0.3,
      },
      smooth: true,
    },
    width,
    height,
  )
  return over(await outOfFocus(ground, random), fromPixels(shot))
}

async function outOfFocus({ light, far, shade, lamps }: (typeof places)[number], random: Random): Promise<Picture> {
  const blots = Array.from({ length: 16 }, () => {
    const [x, y, size] = [random() * width, random() * height, 90 + random() * 190]
    return `<circle cx="${x}" cy="${y}" r="${size}" fill="${random() < 0.4 ? light : random() < 0.6 ? far : shade}" opacity="${0.25 + random() * 0.35}"/>`
  })
  const discs = Array.from({ length: 26 }, () => {
    const [x, y, size] = [random() * width, random() ** 1.4 * height * 0.8, 14 + random() ** 2 * 62]
    const strength = 0.1 + random() * 0.28
    return `<circle cx="${x}" cy="${y}" r="${size}" fill="${lamps}" fill-opacity="${strength}" stroke="${lamps}" stroke-opacity="${strength * 0.7}" stroke-width="3"/>`
  })
  return drawn(
    width,
    height,
    `0 0 ${width} ${height}`,
    `<defs><linearGradient id="g" x2=".7" y2="1"><stop stop-color="${light}"/><stop offset=".45" stop-color="${far}"/><stop offset="1" stop-color="${shade}"/></linearGradient><filter id="far" x="-20%" y="-20%" width="140%" height="140%"><feGaussianBlur stdDeviation="70"/></filter><filter id="near"><feGaussianBlur stdDeviation="2.5"/></filter></defs><rect width="100%" height="100%" fill="url(#g)"/><g filter="url(#far)">${blots.join('')}</g><g filter="url(#near)">${discs.join('')}</g>`,
  )
}

const browForm = ({ brows, arch, rise }: Likeness) => ({ high: brows, arch, rise })

/** Lamps and shine leave skin grey or yellow. */
const fresh = (skin: Colour): Colour => mixed(skin, naturalSkin(brightness(skin)), 0.5)

/** Eyes are seen from afar. */
const bright = (eyes: Colour): Colour => scaled(eyes, clamp(0.42 / (brightness(eyes) + 0.01), 1, 1.5))

/** Those of the photo; where it is too small or too soft to show any, red hair has them. */
const freckles = ({ freckles, colours: { hair, skin } }: Parent): number =>
  Math.max(
    freckles,
    smoothStep(hair[0] / (hair[2] + 0.02), 2.2, 3.2) *
      smoothStep(brightness(skin), 0.6, 0.7) *
      smoothStep(hair[0], 0.35, 0.5),
  )

/** Most hair darkens with the years, and no child's hair is green or pink. */
function hairColour(seen: Colour) {
  const [red, green, blue] = seen.map((value) => 0.02 + 0.98 * value) as unknown as Colour
  const warm = Math.min(green, red * mix(0.74, 0.85, smoothStep(red, 0.4, 0.8)))
  const own: Colour = [red, warm, Math.min(blue, warm * 0.78)]
  return { dark: lightOf(scaled(own, 0.64)), light: lightOf(scaled(own, 1.1)) }
}

/** The colour that somebody wears, but no child looks well in black, and white needs its shadows. */
function clothOf(own: Colour | null, other: Colour): Colour {
  if (!own) return other
  const light = brightness(own)
  const vivid = (Math.max(...own) - Math.min(...own)) / (Math.max(...own) + 0.01)
  const navy = mixed(own, [0.2, 0.27, 0.4], 0.75 * smoothStep(light, 0.26, 0.1) * smoothStep(vivid, 0.7, 0.4))
  return mixed(navy, [0.93, 0.88, 0.78], 0.6 * smoothStep(light, 0.7, 0.85))
}
