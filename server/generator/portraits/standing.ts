import { faceStudy } from '@server/generator/faces/study'
import type { Picture } from '@server/generator/pixels/picture'
import { placed } from '@server/generator/pixels/warp'
import type { Sitter } from '@server/generator/portraits/sitter'
import { smoothStep } from '@/platform/numbers'

export interface Stand {
  /** Width of the face and place of its centre, in shares of the frame. */
  face: number
  x: number
  y: number
  /** Where somebody else stands before or behind this person: the body may end there, softly. */
  beside?: 'left' | 'right'
}

/** How much closer than wished the frame may come when a photo shows little more than the face, or not even all of it. */
const closest = { alone: 1.7, partly: 4, beside: 1.25 }

/**
 * The person in the frame of the new picture. The frame closes in where the photo cuts the person off: a body that ends
 * before the picture does is what people would laugh at.
 */
export function standing(sitter: Sitter, width: number, height: number, stand: Stand, closer = 1): Sitter {
  const { face, skin, hair, depth } = sitter
  const picture = stand.beside ? fadedOut(sitter, stand.beside) : sitter.picture
  const cut = stand.beside ? { ...sitter.cut, [stand.beside]: false, top: false } : sitter.cut
  const tall = height / width
  const wished = face.size / stand.face
  let wide = wished
  if (cut.left && cut.right) wide = Math.min(wide, picture.width)
  if (cut.top && cut.bottom) wide = Math.min(wide, picture.height / tall)
  // A little lower than wished is fine; much lower leaves a head at the bottom of an empty picture.
  if (cut.bottom) wide = Math.min(wide, (picture.height - face.centre.y) / (0.92 - stand.y) / tall)
  wide = Math.max(wide, wished / closest[stand.beside ? 'beside' : cut.top ? 'partly' : 'alone'])
  let left = face.centre.x - wide * stand.x
  if (cut.right) left = Math.min(left, picture.width - wide)
  if (cut.left) left = Math.max(left, 0)
  let top = face.centre.y - wide * tall * stand.y
  if (cut.top) top = Math.max(top, 0)
  if (cut.bottom) top = Math.min(top, picture.height - wide * tall)
  // Whoever comes closer stays on the lower edge; two people move apart, or one would hide the other.
  left = stand.beside ? left + (wide - wide / closer) / 2 : face.centre.x - (face.centre.x - left) / closer
  top += (wide - wide / closer) * tall
  wide /= closer
  const scale = width / wide
  const map = { a: scale, b: 0, x: -left * scale, y: -top * scale }
  const masks = placed({ ...picture, red: skin, green: hair, blue: depth, alpha: undefined }, map, width, height)
  const landmarks = face.landmarks.map((value, at) => value * scale + ([map.x, map.y, 0][at % 3] ?? 0))
  return {
    ...sitter,
    picture: placed(picture, map, width, height),
    face: faceStudy(landmarks),
    skin: masks.red,
    hair: masks.green,
    depth: masks.blue.map((value) => value * scale),
    cut,
  }
}

/** How much room is wished above a head, and how much closer the frame may come for it. */
const headroom = { wished: 0.1, closest: 1.22 }

/** People in a frame that closes in when much of it would stay empty above them. */
export function gathered(
  sitters: readonly Sitter[],
  stands: readonly Stand[],
  width: number,
  height: number,
  roomAbove = false,
): Sitter[] {
  const placed = (closer?: number) =>
    stands.map((stand, index) => standing(sitters[index]!, width, height, stand, closer))
  const people = placed()
  if (roomAbove) return people
  const tops = people.map(({ picture }) => topOf(picture) / height)
  const highest = tops.indexOf(Math.min(...tops))
  // Hair or a hat that the photo cuts off has to end with the frame.
  const { cut } = sitters[highest]!
  const wished = cut.top ? 0 : headroom.wished
  const closer = Math.min(headroom.closest, (1 - wished) / (1 - tops[highest]!))
  return closer > (cut.top ? 1 : 1.03) ? placed(closer) : people
}

/** The first row that shows more of somebody than a loose hair. */
function topOf({ alpha, width, height }: Picture): number {
  for (let row = 0; row < height; row++) {
    let seen = 0
    for (let at = row * width; at < (row + 1) * width; at++) if (alpha![at]! > 0.5) seen++
    if (seen > width * 0.03) return row
  }
  return 0
}

/** Beside somebody else nobody can come closer to hide where the photo ends: there the person fades. */
function fadedOut({ picture, face, cut }: Sitter, side: 'left' | 'right'): Picture {
  const { width } = picture
  const alpha = picture.alpha!.map((value, at) => {
    const column = at % width
    const inside = side === 'left' ? column : width - 1 - column
    const aside = cut[side] ? smoothStep(inside, 0, face.size * 0.35) : 1
    const above = cut.top ? smoothStep(Math.floor(at / width), 0, face.size * 0.2) : 1
    return value * aside * above
  })
  return { ...picture, alpha }
}

/** How much of the body the photo shows below the face, in shares of the face. */
export const bodyBelow = ({ picture, face }: Sitter): number => (picture.height - face.centre.y) / face.size
