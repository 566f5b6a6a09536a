import { type Build, skinBody } from '@server/generator/characters/body'
import { lightOf } from '@server/generator/characters/growth'
import { portraitCamera, reachOf } from '@server/generator/characters/scene'
import { garment, garments } from '@server/generator/childhood/clothes'
import { parentFrom, surelyChild } from '@server/generator/childhood/parent'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { isCropped, isTied, wornBy } from '@server/generator/heads/hairstyle'
import { headOf, skinLight } from '@server/generator/heads/head'
import { likenessBetween } from '@server/generator/heads/likeness'
import type { Looks } from '@server/generator/heads/looks'
import { childhood } from '@server/generator/heads/sculpture'
import { over } from '@server/generator/pixels/blend'
import { brightness, hex, mixed } from '@server/generator/pixels/colour'
import { type Colour, fromPixels, type Picture } from '@server/generator/pixels/picture'
import { pick, type Random, randomFrom } from '@server/generator/pixels/random'
import { drawn } from '@server/generator/pixels/svg'
import { blend, scaled as dimmed } from '@server/generator/render/colour'
import { moved } from '@server/generator/render/mesh'
import { photographed } from '@server/generator/render/picture'
import { minus, plus, posed, type Vec } from '@server/generator/render/vector'
import { mix, smoothStep } from '@/platform/numbers'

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
  const parent = await parentFrom(person, surelyChild)
  return childPortrait(parent, !parent.isMan, isKept(parent), seed)
}

/** A child that two people could have. */
export async function childOf(
  [one, other]: readonly [KnownPerson, KnownPerson],
  girl: boolean,
  seed: number,
): Promise<Picture> {
  const random = randomFrom(seed + (girl ? 1 : 2))
  const child = ofBoth([await parentFrom(one), await parentFrom(other)], girl, random)
  return childPortrait(child, girl, isKept(child) && child.isMan !== girl, seed)
}

/** Hair that a photo shows whole stays as it is; a bald head had some once, and a beard has hidden none. */
const isKept = ({ own, hat, scarf, hair }: Looks): boolean =>
  (own !== null || isCropped(hair) || isTied(hair)) &&
  hat === null &&
  scarf === null &&
  hair.style !== 'bald' &&
  hair.style !== 'shaved'

/** Each feature comes more from one of them; the hair is that of the mother for a girl and that of the father for a boy. */
function ofBoth(parents: readonly [Looks, Looks], girl: boolean, random: Random): Looks {
  const fits = ({ hair, isMan }: Looks) => hair.length * (girl ? 1 : -1) + (isMan === girl ? 0 : 0.5)
  const [one, other] = fits(parents[1]) > fits(parents[0]) ? [parents[1], parents[0]] : parents
  const skin = mixed(one.colours.skin, other.colours.skin, mix(0.35, 0.65, random()))
  // Red and blond are what a family sees first; the mean of two heads of hair would be mud.
  const isOther = vividness(other.colours.young) > vividness(one.colours.young)
  const hair = mixed(one.colours.young, other.colours.young, isOther ? 0.75 : 0.25)
  const brows = random() < 0.5 ? one : other
  // Brown eyes are handed down before light ones.
  const eyes = brightness(one.colours.eyes) < brightness(other.colours.eyes) ? one : other
  return {
    ...one,
    likeness: likenessBetween(one.likeness, other.likeness, () => (random() < 0.5 ? 0.15 : 0.85)),
    brows: brows.brows,
    hair: { ...one.hair, straight: mix(one.hair.straight, other.hair.straight, 0.35) },
    glasses: null,
    hat: null,
    own: one.hat ? null : one.own,
    colours: {
      ...{ skin, hair, young: hair },
      grey: 0,
      ends: null,
      eyes: eyes.colours.eyes,
      lips: one.colours.lips,
      clothes: [null, random() < 0.4 ? hex('#f3ead9') : null],
    },
  }
}

const vividness = (colour: Colour) => Math.max(...colour) - Math.min(...colour)

/** A portrait as from an animated film: round forms, one warm lamp, and everything by which friends know somebody. */
async function childPortrait(child: Looks, girl: boolean, isOwnHair: boolean, seed: number): Promise<Picture> {
  const random = randomFrom(seed)
  const { colours } = child
  const skin = skinLight(colours.skin)
  const side = random() < 0.5 ? -1 : 1
  const pivot: Vec = [0, -5, -5]
  const pose = posed({ yaw: side * (1 + random()), pitch: 1, roll: -side * (1 + random()) }, pivot)
  const { head, meshes: parts } = headOf(child, {
    age: childhood,
    soft: girl,
    hangs: 0.1,
    ...(isOwnHair ? {} : { hair: wornBy(child.hair, girl) }),
    ahead: minus(pose.to([0, 0, 1]), pose.to([0, 0, 0])),
    seed,
  })
  const build: Build = { scale: 0.5, shoulders: 0.95, neck: 0.92 }
  const cloth = lightOf(clothOf(colours.clothes[0], hex(pick(random, cloths))))
  const stripes = colours.clothes[1] && lightOf(colours.clothes[1])
  const kind = stripes ? 'shirt' : pick(random, garments)
  const body = [skinBody(skin, build), ...(await garment(kind, cloth, stripes, build, seed))].map((mesh) =>
    moved(mesh, (place) => plus(place, [0, head.chin + 8.9, 0]), true),
  )
  const meshes = [...parts.map((mesh) => moved(mesh, pose.to, true)), ...body]
  const ground = pick(random, places)
  const [wide, high] = reachOf(meshes, -9)
  const low = -17.5
  const opening = Math.max(high + 2 - low, Math.min(34, wide * 2.1) * (height / width))
  const shot = photographed(
    {
      meshes,
      camera: portraitCamera(41 / opening, [0, low + opening / 2 + 1.6, 0]),
      lamps: {
        key: { from: [-0.85, 0.8, 0.95], colour: [1.1, 1.03, 0.95] },
        rim: { from: [0.9, 0.35, -0.6], colour: dimmed(lightOf(hex(ground.lamps)), 1.1) },
        above: [0.44, 0.43, 0.45],
        below: blend([0.36, 0.3, 0.28], lightOf(hex(ground.far)), 0.15),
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

/** The colour that somebody wears, but no child looks well in black, and white needs its shadows. */
function clothOf(own: Colour | null, other: Colour): Colour {
  if (!own) return other
  const light = brightness(own)
  const vivid = (Math.max(...own) - Math.min(...own)) / (Math.max(...own) + 0.01)
  const navy = mixed(own, [0.2, 0.27, 0.4], 0.75 * smoothStep(light, 0.26, 0.1) * smoothStep(vivid, 0.7, 0.4))
  return mixed(navy, [0.93, 0.88, 0.78], 0.6 * smoothStep(light, 0.7, 0.85))
}
