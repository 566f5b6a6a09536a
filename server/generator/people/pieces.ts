import { type Palette, spreadOf, strengthOf, toward } from '@server/generator/people/palette'
import { common, hip, type Reading } from '@server/generator/people/taps'

/** Palettes further apart than this belong to two clothes. */
export const otherCloth = 0.075
/** A print whose own colours lie so far from each other. */
const motley = 0.08
/** Colours that lie so far from their mean are those of a print: light and shade on one cloth stay nearer. */
const manyColours = 0.35
/** Of so many colours each stripe alone may be cut off: two plain clothes together stay nearer. */
export const gaudy = 0.5
/** From such a strength on a colour is hardly ever that of two clothes. */
const vivid = 0.4
/** What begins above this goes on from the chest, though folded arms part it. */
export const belt = 2.8

/** What may be one garment, or a part of it. */
export interface Piece extends Reading {
  palette: Palette
  /** How far its colours lie from each other: a print differs even from itself. */
  variety: number
  low: number
  top: number
}

export const isBeside = (one: Piece, other: Piece): boolean =>
  common(one.inside, other.inside) < Math.min(one.size, other.size) * 0.1

/** What is parted by folded arms is one cloth when it has the same strong colour above and below them. */
const isOneColour = (one: Piece, other: Piece): boolean =>
  Math.min(strengthOf(one.palette), strengthOf(other.palette)) > vivid &&
  Math.min(toward(one.palette, other.palette), toward(other.palette, one.palette)) < otherCloth

/** A shirt and trousers, whatever colours they have. */
export const isBelow = (one: Piece, other: Piece, taps: number): boolean => {
  const [upper, lower] = one.low < other.low ? [one, other] : [other, one]
  return (
    isBeside(one, other) &&
    !isOneColour(one, other) &&
    Math.min(one.votes, other.votes) > taps * 0.12 &&
    upper.low < hip - 0.6 &&
    lower.top > belt &&
    // What an arm cuts off is hardly ever one thing by itself.
    lower.low > (lower.worth > 0.9 ? hip - 0.4 : hip)
  )
}

export const isOther = (one: Piece, other: Piece, taps: number): boolean =>
  isBelow(one, other, taps) || (isBeside(one, other) && !isAlike(one, other))

/** A sleeve or a half that an arm or a neckline cuts off lies in a light of its own. */
const ownLight = 0.035

export const isCutOff = (one: Piece, main: Piece): boolean =>
  one.size < main.size * 0.3 && one.low < hip && main.low < hip && isAlike(one, main, ownLight)

export function isAlike(one: Piece, other: Piece, more = 0): boolean {
  const [plain, print] = one.variety < other.variety ? [one, other] : [other, one]
  const ways = [toward(plain.palette, print.palette), toward(print.palette, plain.palette)] as const
  // No part of a motley print shows all of its colours.
  const areMotley = Math.min(spreadOf(one.palette), spreadOf(other.palette)) > manyColours
  const isPrint = print.variety > motley || spreadOf(print.palette) > gaudy
  const away = areMotley ? Math.min(...ways) : isPrint ? ways[0] : Math.max(...ways)
  return away < otherCloth + print.variety + more
}

/** Whether nearly every tap on somebody's clothes found the same. */
export const isMeant = ({ worth, votes }: Piece, taps: number): boolean => worth > 0.95 && votes > taps * 0.7
