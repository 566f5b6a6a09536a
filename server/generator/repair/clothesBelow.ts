import { visionModels } from '@server/generator/models/visionModels'
import { cropped, type Picture, planesOf, toPixels, type Values } from '@server/generator/pixels/picture'
import { stretchedValues } from '@server/generator/pixels/values'
import { wholeOf } from '@/engine/vision/trained/colourFit'
import { sumOf } from '@/platform/numbers'

/** The part of a picture that is a photo: its first and last columns and rows. */
export interface Frame {
  left: number
  top: number
  right: number
  bottom: number
}

/** Clothes are known by so many of the last rows; buttons, straps and folds are narrower than half of `window`. */
const [rowsShare, window] = [0.03, 0.16]
/** Legs, hands and patterns differ by more than this from plain colours: nothing simple goes on below them. */
const plainest = 0.05

/**
 * Whoever is cut by a photo's lower edge likes to end there when it is painted on, behind a table that never was. So the
 * plain colours of their clothes are laid into the picture from a row further down, and leave the hole: what comes between
 * has to lead there. Answers where they lie, null where the edge cuts no plain clothes.
 */
export async function clothesBelow(picture: Picture, hole: Values, frame: Frame, row: number): Promise<Values | null> {
  const { width, height } = picture
  const [across, down] = [frame.right - frame.left + 1, frame.bottom - frame.top + 1]
  const photo = cropped(picture, frame.left, frame.top, across, down)
  const seen = await visionModels.findBodies(toPixels(photo), wholeOf(photo))
  const cut = lastRows(stretchedValues(seen.data, seen.width, seen.height, across, down), across)
  const places = Array.from(cut.keys()).filter((x) => cut[x]! > 0.8)
  if (places.length < window * across) return null

  const lines = planesOf(photo).map((plane) => lastRows(plane, across))
  const colours = lines.map((line) => plainColours(line, places, (window * across) / 2))
  const differences = lines.map((line, channel) => sumOf(places.map((x) => Math.abs(line[x]! - colours[channel]![x]!))))
  if (sumOf(differences) > plainest * 3 * places.length) return null

  const laid = new Float32Array(hole.length)
  for (let y = row; y < height; y++) {
    for (const x of places) {
      const at = y * width + frame.left + x
      for (const [channel, plane] of planesOf(picture).entries()) plane[at] = colours[channel]![x]!
      laid[at] = 1
      hole[at] = 0
    }
  }
  return laid
}

/** The mean of a plane's last rows. */
function lastRows(plane: Values, width: number): Values {
  const rows = Math.ceil((plane.length / width) * rowsShare)
  const result = new Float32Array(width)
  for (let at = plane.length - rows * width; at < plane.length; at++) result[at % width]! += plane[at]! / rows
  return result
}

/** The middle one of the values around each place. */
function plainColours(line: Values, places: readonly number[], reach: number): Values {
  const result = new Float32Array(line.length)
  for (const x of places) {
    const near = places.filter((one) => Math.abs(one - x) <= reach).map((one) => line[one]!)
    result[x] = near.sort((one, other) => one - other)[near.length >> 1]!
  }
  return result
}
