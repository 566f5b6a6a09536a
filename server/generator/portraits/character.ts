/*
 * Builds a bust of meshes for each person and has them drawn together before one ground. The
 * ground comes first, because costumes take their surroundings from it and the scene takes two
 * colours from it. Within a bust, the looks read from the photo decide the build, the head and the
 * skin, while a role decides between a costume with its headgear and the clothes of the photo. The
 * seed is shared by all these steps.
 */
import { type Build, skinBody } from '@server/generator/characters/body'
import { dressed } from '@server/generator/characters/clothes'
import { costumed, type Role } from '@server/generator/characters/costumes'
import { headgear } from '@server/generator/characters/costumes/headgear'
import { withinCrown } from '@server/generator/characters/costumes/kit'
import { pictureOf } from '@server/generator/characters/scene'
import type { KnownPerson } from '@server/generator/faces/knownPerson'
import { dressOf } from '@server/generator/figures/dress'
import { ageOf, headOf, skinLight } from '@server/generator/heads/head'
import { type Looks, looksOf } from '@server/generator/heads/looks'
import { refuseTurned } from '@server/generator/heads/turned'
import { surroundingsOf } from '@server/generator/headwear/materials'
import { looked } from '@server/generator/looks/looks'
import { type Picture, planesOf } from '@server/generator/pixels/picture'
import { placeFor } from '@server/generator/portraits/place'
import type { PortraitStyle } from '@server/generator/portraits/style'
import { css, hex, type Light } from '@server/generator/render/colour'
import { type Mesh, moved } from '@server/generator/render/mesh'
import { plus } from '@server/generator/render/vector'
import { clamp } from '@/platform/numbers'

/** One or two people as characters of an animated film, in a scene. */
export async function charactersOf(
  sitters: readonly KnownPerson[],
  style: PortraitStyle,
  size: { width: number; height: number },
  seed: number,
): Promise<Picture> {
  const { width, height } = size
  const { ground } = await placeFor(style, width, height, seed)
  const busts = []
  // The argument is worked out before the push, so busts.length is still the index of this sitter
  // and picks the role at the same place. Without roles it gives undefined, which means own
  // clothes.
  for (const sitter of sitters) busts.push(await bustOf(sitter, seed, ground, style.roles[busts.length]))
  const picture = pictureOf(busts, {
    width,
    height,
    ground,
    colours: coloursOf(ground),
    seed,
    low: style.roles.length ? -28 : undefined,
  })
  // A look goes over the finished picture, so people and ground change together.
  return style.look ? looked(picture, style.look, seed) : picture
}

/** In the clothes of the photo, or in those of a role. */
async function bustOf(sitter: KnownPerson, seed: number, ground: Picture, role?: Role): Promise<Mesh[]> {
  refuseTurned(sitter)
  const looks = await looksOf(sitter)
  const { isMan, colours } = looks
  const age = ageOf(looks)
  const strong = isMan ? 0.9 : 0.06
  // A man gets scale 0.812, shoulders 1.03 and neck 1.106; anybody else about 0.745, 0.946 and
  // 0.988. Skin and clothes must share this build to fit each other.
  const build: Build = { scale: 0.74 + 0.08 * strong, shoulders: 0.94 + 0.1 * strong, neck: 0.98 + 0.14 * strong }
  const isRing = role === 'king' || role === 'queen'
  const worn = role && role in headgear ? await headgear[role as keyof typeof headgear]() : []
  // Without a role the head keeps its own hat. Headgear of a role counts as another hat, except
  // for a king or queen: theirs is a ring that leaves the hair in view, so the head is made as if
  // bare.
  const hat = !role ? 'own' : worn.length && !isRing ? 'other' : 'none'
  const { head, meshes } = headOf(looks, {
    age: { ...age, grown: 0.75 * age.grown },
    soft: !isMan,
    hat,
    ahead: [0, 0, 1],
    seed,
  })
  // A short face brings the shoulders nearer, or the neck would look long.
  const nearer = 0.9 * clamp(head.chin + 8.7, 0, 3)
  const skin = skinBody(skinLight(colours.skin), build)
  const clothes = role
    ? await costumed(role, build, surroundingsOf(ground))
    : await ownClothes(sitter, looks, build, seed)
  const body = [role ? throatOf(skin) : skin, ...clothes]
  // Only the body moves up; head and headgear stay where they are. A chin at -7.7 lifts it by 0.9,
  // one at -8.7 or lower not at all, and 2.7 is the most. Under a ring, meshes with strands pass
  // through withinCrown first.
  return [
    ...meshes.map((mesh) => (isRing && mesh.surface.strands ? withinCrown(mesh) : mesh)),
    ...worn,
    ...body.map((mesh) => moved(mesh, (place) => plus(place, [0, nearer, 0]), true)),
  ]
}

/** Below the collar of a costume there is no skin. */
const throatOf = (skin: Mesh): Mesh => ({ ...skin, surface: { ...skin.surface, cut: (_, v) => v > 0.36 } })

async function ownClothes(sitter: KnownPerson, looks: Looks, build: Build, seed: number): Promise<Mesh[]> {
  const { outfit, clothes } = await dressOf(sitter, looks, seed)
  const [main, second] = clothes.map(hex) as [Light, Light]
  return dressed(outfit, main, second, build, seed)
}

/** The light of the upper half and of the lower half. */
function coloursOf(ground: Picture): [string, string] {
  // Planes are stored row by row, so the first half of the values is the upper half of the
  // picture.
  const half = ground.red.length >> 1
  const [upper, lower] = [0, half].map((from) => {
    const mean = planesOf(ground).map(
      (plane) => plane.subarray(from, from + half).reduce((sum, value) => sum + value, 0) / half,
    )
    // The means are raised to 2.2 to get from picture values to light, which css takes: 0.5
    // becomes about 0.22.
    return css([mean[0]! ** 2.2, mean[1]! ** 2.2, mean[2]! ** 2.2])
  })
  return [upper!, lower!]
}
