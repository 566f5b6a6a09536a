import { mainFace, type Study } from '@server/generator/faces/study'
import { hiddenIn, wholly } from '@server/generator/found'
import { groupIn, hairOn, personWith, type Somebody, wholePeople } from '@server/generator/models/people'
import { cutOutOf } from '@server/generator/models/photos'
import { bodyModels } from '@server/generator/models/visionModels'
import { frameWithout } from '@server/generator/people/frame'
import { withOwnHands } from '@server/generator/people/hands'
import { withRests } from '@server/generator/people/rests'
import { blended, over, stamp } from '@server/generator/pixels/blend'
import {
  copyOf,
  cropped,
  cutValues,
  mapPlanes,
  type Picture,
  resized,
  toPixels,
  type Values,
} from '@server/generator/pixels/picture'
import { blurred, merged } from '@server/generator/pixels/values'
import type { Point } from '@server/generator/pixels/warp'
import { type Filling, filledIn, takenAway } from '@server/generator/repair/inpaint'
import { findBody } from '@/engine/film/faces/bodyLooks'
import type { Box } from '@/engine/vision/seen'
import { clamp, smoothStep, sumOf } from '@/platform/numbers'

/** How far somebody moves, in shares of the photo. */
const steps = { left: [-0.25, 0], right: [0.25, 0], up: [0, -0.12], down: [0, 0.12] } as const
export type Way = keyof typeof steps

/** Nails and skin go on so far around what was found of a hand, in shares of its size. */
const handEdge = 0.12

/** Nobody believes an arm without anybody, or a bust in the air: */
const severed = 2
/** one that ends over so much of a head's width above a place so many heads high that shows nothing of them. */
const [bust, air] = [0.9, 0.6]

export interface Parted extends Filling {
  /** Where those were who went, and who stayed. */
  gone: Values
  staying: Somebody[]
  /** The part of the photo that is left. */
  frame?: Box
}

/**
 * Fills the places where people stood; the others stay whole. A photo that `mayEnd` beside them does so where the filling would
 * show: then only what reaches into the rest is filled.
 */
export async function withoutPeople(
  picture: Picture,
  going: Somebody[],
  all: Somebody[],
  mayEnd = false,
): Promise<Parted> {
  const { width, height } = picture
  // Those who stay need their shoes as well, or these pass for a shadow.
  const seen = await wholePeople(picture, all, all)
  const isGoing = all.map((one) => going.includes(one))
  const armed = all.length > 1 ? await withOwnHands(picture, seen, isGoing) : seen
  const ownArms = merged(
    ...armed.map(({ mask }, index) =>
      mask.map((value, at) => (isGoing[index] ? 0 : Math.max(0, value - seen[index]!.mask[at]!))),
    ),
  )
  const { people: whole, isCut } = await withRests(picture, armed, isGoing, ownArms)
  const masksOf = (which: boolean) => whole.filter((_, index) => isGoing[index] === which).map(({ mask }) => mask)
  const [leaving, others] = [masksOf(true), masksOf(false)]
  const gone = merged(...leaving.map((mask) => wholly(mask, width, height)))
  if (!others.length) return { ...(await takenAway(picture, gone)), gone, staying: [] }
  // What is taken away around somebody must not bite into a neighbour.
  const [own, staying] = [merged(...leaving), merged(...others)]
  const hole = gone.map((value, at) => (staying[at]! > Math.max(0.4, own[at]!) ? 0 : value))
  let [result, isBroken] = [picture, isCut]
  for (const [index, { mask: person, head }] of whole.entries()) {
    if (isGoing[index]) continue
    const under = underHands(seen[index]!.mask, person, own, width, height)
    for (const [at, value] of under?.beside.entries() ?? []) if (value) [hole[at], staying[at]] = [1, 0]
    const body = under ? merged(person, under.on) : person
    const behind = hiddenIn(hole, body, width, height, head.y + head.height)
    const hidden = behind && under ? merged(behind, under.on) : (behind ?? under?.on)
    // An arm that was held before somebody goes on in the air.
    const torso = (hidden ? merged(person, hidden) : person).map((value, at) => Math.min(value, 1 - ownArms[at]!))
    isBroken ||= endsInAir(torso, hole, width, head)
    if (!hidden) continue
    // Their own clothes go on there, and nothing else.
    result = await filledIn(result, hidden, { avoid: person.map((value) => 1 - value) })
    for (let at = 0; at < hole.length; at++) if (hidden[at]) [hole[at], staying[at]] = [0, 1]
  }
  const left = whole.filter((_, index) => !isGoing[index])
  isBroken ||= await losesArm(picture, left, hole)
  const frame = mayEnd && isBroken ? frameWithout(picture, hole, left) : null
  if (frame) {
    const { x, y, width: wide, height: high } = frame
    const cut = (mask: Values) => cutValues(mask, width, height, x, y, wide, high)
    const filling = await takenAway(cropped(result, x, y, wide, high), cut(hole), { staying: cut(staying) })
    return { ...filling, doubt: 0, gone: hole, staying: left, frame }
  }
  if (mayEnd && isBroken) return { picture, doubt: severed, gone: hole, staying: left }
  const filling = await takenAway(result, hole, { staying })
  return { ...filling, doubt: isBroken ? Math.max(filling.doubt, severed) : filling.doubt, gone: hole, staying: left }
}

/** Shoulders, elbows and wrists among the joints. */
const arms = [11, 12, 13, 14, 15, 16]
/** A joint is hidden when so much around it shows whoever goes, in sizes of the face. */
const [covered, aroundJoint] = [0.8, 0.2]

/** Whether an arm of somebody who stays goes on behind those who go: it would end in the air. */
async function losesArm(picture: Picture, staying: readonly Somebody[], hole: Values): Promise<boolean> {
  const { width, height } = picture
  const pixels = toPixels(picture)
  for (const { head } of staying) {
    const size = Math.max(head.width, head.height)
    const place = { x: head.x + head.width / 2, y: head.y + head.height / 2, size }
    const body = await findBody(pixels, place, bodyModels)
    if (!body) continue
    const near = blurred(hole, width, height, size * aroundJoint)
    const isHidden = ({ x, y }: Point) =>
      x >= 0 && y >= 0 && x < width && y < height && near[Math.floor(y) * width + Math.floor(x)]! > covered
    if (arms.some((joint) => isHidden(body.joints[joint]!))) return true
  }
  return false
}

/** Whether the body of somebody who stays was hidden below, and would end where the other one stood. */
export function endsInAir(body: Values, hole: Values, width: number, head: Box): boolean {
  const [near, below] = [air / 2, air].map((heads) => Math.round(heads * head.height) * width) as [number, number]
  let columns = 0
  for (let x = 0; x < width; x++) {
    let at = body.length - width + x
    while (at >= 0 && body[at]! < 0.5) at -= width
    if (at >= 0 && hole[at + near]! > 0.5 && hole[at + below]! > 0.5) columns++
  }
  return columns > bust * head.width
}

/** Where hands that go lay on somebody, and where beside them. */
function underHands(before: Values, after: Values, leaving: Values, width: number, height: number) {
  const hands = before.map((value, at) => (value > 0.5 && after[at]! < 0.5 && leaving[at]! > 0.5 ? 1 : 0))
  const size = Math.sqrt(sumOf(hands))
  if (!size) return null
  const near = blurred(hands, width, height, Math.max(2, size * handEdge)).map((value) => (value > 0.1 ? 1 : 0))
  // A shoulder goes on below a hand as a calm line.
  const body = blurred(after, width, height, size / 2)
  return {
    on: near.map((value, at) => (body[at]! > 0.45 ? value : 0)),
    beside: near.map((value, at) => (body[at]! > 0.45 || after[at]! > 0.5 ? 0 : value)),
  }
}

/** Takes a person out of the photo and sets the same person down further to a side. */
export async function movedPerson(picture: Picture, one: Somebody, all: Somebody[], way: Way): Promise<Picture> {
  const cut = await cutOutOf(picture, one.mask, one.head.height * 0.1, await hairOn(picture, [one]))
  const [across, down] = steps[way]
  const [dx, dy] = [Math.round(picture.width * across), Math.round(picture.height * down)]
  const { picture: empty } = await withoutPeople(picture, [one], all)
  return over(empty, shifted(cut, dx, dy))
}

function shifted(picture: Picture, dx: number, dy: number): Picture {
  const { width, height } = picture
  const move = (plane: Values) =>
    plane.map((_, at) => {
      const [x, y] = [(at % width) - dx, Math.floor(at / width) - dy]
      return x < 0 || y < 0 || x >= width || y >= height ? 0 : plane[y * width + x]!
    })
  return { ...mapPlanes(picture, move), alpha: move(picture.alpha!) }
}

/** The person of another photo as they are there, set behind the shoulder of the one in this photo. */
export async function joined(study: Study, other: Study): Promise<Picture | null> {
  const [face, theirs] = [mainFace(study), mainFace(other)]
  if (!face || !theirs) return null
  const { people } = await groupIn(other.picture)
  const guest = personWith(people, theirs)
  if (!guest) return null
  const { width, height } = study.picture
  const scale = (face.size * 0.95) / theirs.size
  const cut = await resized(
    await cutOutOf(other.picture, guest.mask, theirs.size * 0.12, await hairOn(other.picture, [guest])),
    Math.max(1, Math.round(other.picture.width * scale)),
    Math.max(1, Math.round(other.picture.height * scale)),
  )
  const side = face.centre.x > width / 2 ? -1 : 1
  const room = face.size * 0.65
  const beside = clamp(face.centre.x + side * face.size * 1.6, room, width - room)
  const level = Math.round(face.centre.y - theirs.centre.y * scale)
  // A photo that ends at the chest has to end at the lower edge here, too.
  const isTight = Math.abs(beside - face.centre.x) < face.size * 1.4
  const top = Math.max(level + (isTight ? Math.round(face.size * 0.45) : 0), height - cut.height)
  const picture = copyOf(study.picture)
  stamp(picture, cut, Math.round(beside - theirs.centre.x * scale), top)
  // Who sits lower sits in front, as friends do where there is little room.
  if (top - level > face.size * 0.25) return picture
  const near = study.person.map(
    (value, at) => value * smoothStep(Math.abs((at % width) - face.centre.x) / face.size, 2.4, 1.9),
  )
  return blended(picture, study.picture, near)
}
