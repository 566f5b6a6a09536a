/*
 * Makes a portrait of a child from two studied faces. One parent serves as the base, and both
 * faces are warped to a shape between them and mixed inside that parent's photo. The result is
 * studied, aged and studied again, because each step moves the landmarks and masks that the next
 * one relies on. Then the hair is tinted and the head is set on a body before a backdrop.
 */
import { aged } from '@server/generator/faces/age'
import { oval, pointsAt } from '@server/generator/faces/landmarks'
import { type FaceStudy, mainFace, partsOf, type Study, studied } from '@server/generator/faces/study'
import { meshPoints } from '@server/generator/faces/swap'
import { backdrop } from '@server/generator/people/backdrop'
import { headOf } from '@server/generator/people/head'
import { bust } from '@server/generator/people/portrait'
import { joined, over } from '@server/generator/pixels/blend'
import { colourMatched, hex, mixed, recoloured } from '@server/generator/pixels/colour'
import { meshed } from '@server/generator/pixels/mesh'
import type { Picture } from '@server/generator/pixels/picture'
import { pick, randomFrom } from '@server/generator/pixels/random'
import { filled, grown } from '@server/generator/pixels/shapes'
import { clamp, statisticsOf } from '@server/generator/pixels/values'
import { apply, fitted } from '@server/generator/pixels/warp'

export interface Parent {
  study: Study
  face: FaceStudy
}

/** A child that two people could have: features halfway between both, in the proportions of a child. */
export async function childOf(
  parents: [Parent, Parent],
  girl: boolean,
  seed: number,
  contentFolder: string,
): Promise<Picture> {
  const random = randomFrom(seed)
  // The girl takes after the parent with more hair to be seen, the boy after the other one.
  const hair = parents.map(
    ({ study, face }) =>
      (statisticsOf(partsOf(study, face).hair, partsOf(study, face).hair).mean *
        partsOf(study, face).hair.reduce((sum, value) => sum + value, 0)) /
      face.size ** 2,
  )
  // The sizes are compared first and the answer is then held against girl: with 0.5 and 0.3 a girl
  // gets 0, the first parent, and a boy gets 1. On a tie the girl gets 1 and the boy 0.
  const first = hair[0]! > hair[1]! === girl ? 0 : 1
  const [near, other] = [parents[first]!, parents[1 - first]!]
  // Draws from 0 to 1 give 0.42 to 0.58. Clothes and wall use the same generator later, so another
  // draw in between would change what a seed yields.
  const share = 0.42 + random() * 0.16
  const blend = blendedFace(near, other, share)

  // The new face is looked at afresh: its landmarks lie halfway too.
  const study = await studied(blend, contentFolder)
  // Without a face found in the blend the first parent's landmarks serve, since the blend has the
  // size and layout of that photo.
  const face = mainFace(study) ?? near.face
  const young = aged({ ...study, picture: blend }, face, partsOf(study, face), girl ? 6.5 : 7, seed)
  const grownStudy = await studied(young, contentFolder)
  const small = mainFace(grownStudy) ?? face
  const parts = partsOf(grownStudy, small)
  const [own, theirs] = [partsOf(near.study, near.face).hairColour, partsOf(other.study, other.face).hairColour]
  // The blend wears only the first parent's hair, so the other's colour has to come from the
  // parents' own studies.
  const coloured = { ...grownStudy, picture: recoloured(young, mixed(own, theirs, 0.5), parts.hair, 0.55, 0.06) }

  const [width, height] = [1024, 1280]
  const head = headOf(coloured, small, 390, { short: !girl })
  const clothes = hex(
    pick(random, girl ? ['#e58aa0', '#f0b04e', '#8fb4e0', '#b79ad6'] : ['#3f78b8', '#d9603e', '#4f9a72', '#e0a63c']),
  )
  const wall = hex(pick(random, girl ? ['#c9b4d4', '#a9c7cf', '#e3c3b0'] : ['#a8c4b4', '#b4c4da', '#d8c49c']))
  const body = await bust(
    head,
    girl ? 'dress' : 'sweater',
    clothes,
    parts.skinColour,
    { key: [1.1, 1.03, 0.95], fill: [0.54, 0.56, 0.62] },
    width,
    height,
    { x: width / 2, y: height * 0.72 },
    { shoulders: 0.84, tucked: 0.4 },
  )
  return over(backdrop(width, height, wall, seed), body)
}

/** Both faces brought to the shape between them and laid over each other, inside the first parent's hair. */
function blendedFace(near: Parent, other: Parent, share: number): Picture {
  const { picture } = near.study
  const { width, height } = picture
  const [here, there] = [meshPoints(near.face), meshPoints(other.face)]
  const align = fitted(there.slice(0, 468), here.slice(0, 468))
  const middle = here.map((point, index) => {
    const moved = apply(align, there[index]!)
    // The ring around the face stays, so that the hair fits.
    const part = index < 468 ? share : 0
    // With a share of 0.5, a point at 100 whose counterpart lands on 110 goes to 105; a ring point
    // stays at 100.
    return { x: point.x + (moved.x - point.x) * part, y: point.y + (moved.y - point.y) * part }
  })
  const inner = filled(width, height, grown(pointsAt(near.face.landmarks, oval), 0.8), near.face.size * 0.01)
  const mine = meshed(picture, here, middle, width, height)
  const theirs = colourMatched(meshed(other.study.picture, there, middle, width, height), inner, mine, inner, 0.75)
  const both: Picture = { ...mine }
  for (const name of ['red', 'green', 'blue'] as const) {
    // Colours mix half and half whatever the share, and where the mesh drew nothing the photo's
    // own pixel fills in.
    both[name] = mine[name].map((value, at) =>
      // Matched colours may leave the range, which ageing cannot take.
      mine.alpha![at] ? clamp(value + (theirs[name][at]! - value) * 0.5) : picture[name][at]!,
    )
  }
  const mask = filled(
    width,
    height,
    grown(
      oval.map((index) => middle[index]!),
      0.94,
    ),
    near.face.size * 0.03,
  )
  const hair = partsOf(near.study, near.face).hair
  // Hair of 0.25 leaves three quarters of the mask, and full hair leaves none, so strands over the
  // forehead stay in front.
  return joined(
    picture,
    { ...both, alpha: undefined },
    mask.map((value, at) => value * (1 - hair[at]!)),
  )
}
