import { place } from '@server/generator/faces/landmarks'
import { partsSeen } from '@server/generator/faces/seenParts'
import type { FaceStudy, Study } from '@server/generator/faces/study'
import { probeOf } from '@server/generator/models/photos'
import { type Body, bodyOf, frameOf } from '@server/generator/people/body'
import { type Piece, piecesOf } from '@server/generator/people/pieces'
import { type Colour, planesOf, type Values } from '@server/generator/pixels/picture'
import { blurred, smooth } from '@server/generator/pixels/values'
import { filledHoles } from '@/engine/vision/trained/pieces'

/** Colours no further apart are the same cloth in another light. */
const sameCloth = 0.27
/** A smaller share in another colour is a print or a button, a larger one other clothes. */
const ownCloth = 0.09

/** Several changes to one photo ask for the same clothes. */
const known = new WeakMap<FaceStudy, Promise<Values | null>>()

/**
 * What one person wears on the upper body: all that is neither skin nor hair, without other clothes over or under it. Of
 * several clothes it is the largest one, or the one that is most like `colour`.
 */
export function garmentOf(
  study: Study,
  face: FaceStudy,
  person: Values,
  contentFolder: string,
  colour?: Colour,
): Promise<Values | null> {
  if (colour) return found(study, face, person, contentFolder, colour)
  let garment = known.get(face)
  if (!garment) {
    garment = found(study, face, person, contentFolder)
    known.set(face, garment)
  }
  return garment
}

async function found(
  study: Study,
  face: FaceStudy,
  person: Values,
  contentFolder: string,
  colour?: Colour,
): Promise<Values | null> {
  const { picture } = study
  if (picture.height - face.at(place.chin).y < face.size * 0.12) return null
  const frame = frameOf(study, face)
  const probe = await probeOf(frame.picture, contentFolder)
  const { hair } = await partsSeen(study, face, contentFolder)
  const body = bodyOf(study, face, frame, { person, hair }, probe)
  const centre = { x: face.centre.x - frame.left, y: face.centre.y - frame.top }
  const shape = shapeOf(body, await piecesOf(body, probe, centre), colour)
  if (!shape) return null

  const fitted = probe.fitted(shape)
  const mask = new Float32Array(picture.red.length)
  const [red, green, blue] = planesOf(frame.picture)
  for (let from = 0; from < fitted.length; from++) {
    const [x, y] = [from % frame.picture.width, Math.floor(from / frame.picture.width)]
    const at = (y + frame.top) * picture.width + x + frame.left
    if (!fitted[from] || !person[at]) continue
    const isLock = body.hasLongHair && hair[at]! > 0
    const away = isLock ? body.apart([red[from]!, green[from]!, blue[from]!], body.hairColour) : 1
    mask[at] = fitted[from]! * (1 - hair[at]! * smooth(0.5, 0.3, away)) * smooth(0.15, 0.6, person[at]!)
  }
  return mask
}

/** The pieces that make up one garment, on the body's grid. */
function shapeOf(body: Body, pieces: Piece[], colour?: Colour): Values | null {
  const { width, height, unit, open } = body
  const cloth = clothAmong(pieces, unit)
  const total = sizeOf(cloth)
  if (total < unit * unit * 0.04 || total < open.filter(Boolean).length * 0.15) return null
  const main = mainOf(body, cloth, colour)
  const variety = varietyOf(body, main)
  const around = blurred(Float32Array.from(main.inside), width, height, unit * 0.15)
  const shape = new Uint8Array(open.length)
  for (const piece of pieces)
    if (piece === main || belongs(body, piece, main, { variety, total, around }))
      for (let at = 0; at < shape.length; at++) shape[at]! |= piece.inside[at]!

  const covered = new Uint8Array(open.length)
  for (const { inside } of pieces) for (let at = 0; at < covered.length; at++) covered[at]! |= inside[at]!
  // Locks over the cloth, and prints as dark as them, stay what they are.
  const showsLocks = body.hasLongHair && body.apart(main.colour, body.hairColour) > 0.4
  for (let at = 0; at < shape.length; at++) {
    if (open[at] && !covered[at] && around[at]! > (variety > motley ? 0.2 : 0.05)) {
      const away = body.apart(body.colourAt(at), main.colour)
      const isCloth =
        variety > motley ? body.bareAway[at]! > 0.2 : away < Math.min(body.bareAway[at]!, sameCloth) + variety
      if (isCloth) shape[at] = 1
    }
    if (showsLocks && body.hairAway[at]! < 0.13) shape[at] = 0
  }
  const bare = bareOn(body, cloth, main, variety)
  const whole = filledHoles(shape, width, height, unit * unit * 0.15)
  const clean = Float32Array.from(shape, (value, at) => (bare[at] ? 0 : value || whole[at]!))
  return blurred(clean, width, height, 1.2).map((value) => smooth(0.3, 0.6, value))
}

const sizeOf = (pieces: Piece[]): number => pieces.reduce((sum, { size }) => sum + size, 0)

/** People wear beige and rose, too: where nothing else is on the chest, it is bare only if it goes on to the neck. */
function clothAmong(pieces: Piece[], unit: number): Piece[] {
  const isDressed = sizeOf(pieces.filter(({ kind, onChest }) => kind === 'cloth' && onChest)) > unit * unit * 0.3
  if (!isDressed)
    for (const piece of pieces) if (piece.kind === 'skin' && piece.onChest && !piece.onNeck) piece.kind = 'cloth'
  return pieces.filter(({ kind }) => kind === 'cloth')
}

function mainOf({ apart }: Body, cloth: Piece[], colour?: Colour): Piece {
  const upper = cloth.filter(({ down }) => down < 2.6)
  const worth = (piece: Piece) =>
    colour
      ? -apart(piece.colour, colour)
      : cloth.reduce((sum, other) => sum + (apart(piece.colour, other.colour) < sameCloth ? other.weight : 0), 0) +
        piece.weight * 0.2
  return (upper.length ? upper : cloth).reduce((best, piece) => (worth(piece) > worth(best) ? piece : best))
}

/** A cloth of so many colours has no one colour that others could differ from. */
const motley = 0.35

/** How far the colours within a piece lie from its mean. */
function varietyOf({ apart, colourAt }: Body, { inside, colour, size }: Piece): number {
  let sum = 0
  for (let at = 0; at < inside.length; at++) if (inside[at]) sum += apart(colourAt(at), colour)
  return sum / size
}

/** Whether a piece is of the same garment as the main one. */
function belongs(
  body: Body,
  piece: Piece,
  main: Piece,
  { variety, total, around }: { variety: number; total: number; around: Values },
): boolean {
  const { inside, size, kind } = piece
  const isMotley = variety > motley
  const away = body.apart(piece.colour, main.colour)
  const isBeside = around.some((value, at) => value > 0.08 && inside[at])
  if (kind === 'hair') return false
  // Sleeves of a beige sweater look like arms, but more like the sweater.
  if (kind === 'skin' && !(piece.bare < 0.9 && variety < 0.2 && away < body.toSkin(piece.colour) * 0.6)) return false
  if (!piece.onChest && piece.shady > 0.5 && away > 0.25) return false
  if (!isMotley && away > sameCloth + variety * 0.5) {
    const within = around.reduce((sum, value, at) => sum + (inside[at] ? value : 0), 0)
    if (size > total * ownCloth || within < size * 0.3) return false
  }
  // Trousers are another garment, the skirt of a printed dress is not.
  if (piece.down > 2.6 && (isMotley ? !isBeside : variety < 0.3 || away > sameCloth)) return false
  const isFar = piece.weight < size * 0.05
  return !isFar || (isBeside && (isMotley || away < sameCloth))
}

/** Neck and hands that the model took for a part of the clothes. */
function bareOn(body: Body, cloth: Piece[], main: Piece, variety: number): boolean[] {
  const { width, height, unit, open, bareAway } = body
  const isPlain = variety < 0.25
  const skin = new Float32Array(open.length)
  if (!isPlain || body.toSkin(main.colour) > 0.25)
    for (let at = 0; at < skin.length; at++)
      if (
        open[at] &&
        bareAway[at]! < 0.16 &&
        (!isPlain || bareAway[at]! < body.apart(body.colourAt(at), main.colour) * 0.6)
      )
        skin[at] = 1
  // A plain shirt that ends below the neck was told from the skin by its edge.
  if (isPlain)
    for (const { onChest, onNeck, inside } of cloth)
      if (onChest && !onNeck) for (let at = 0; at < skin.length; at++) if (inside[at]) skin[at] = 0
  // Narrow stripes in the colour of skin belong to the cloth.
  const broad = blurred(skin, width, height, isPlain ? 1.5 : unit * 0.08)
  return Array.from(broad, (value, at) => value > (isPlain ? 0.55 : body.from(at).down < 0.4 ? 0.4 : 0.7))
}
