import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import { type Crop, type TimelineItem, wholeCrop } from '@/engine/film/film'
import { isSame } from '@/gui_editor_video/film/isSame'

/** Where the pictures of a clip's file lie in another file that was made of it. */
export interface Carrying {
  /** The second of the old file with which the new one begins. */
  readonly from: number
  /** The old picture, in shares of the new one. */
  readonly box: Crop
}

/** Tells where a place and a moment of the old file lie in the new one. Both can lie outside of it. */
export function carrierFor({ from, box }: Carrying) {
  const [width, height] = [box.right - box.left, box.bottom - box.top]
  return {
    second: (second: number) => second - from,
    x: (x: number) => box.left + x * width,
    y: (y: number) => box.top + y * height,
    /** Lengths, in shares of a side. */
    width: (share: number) => share * width,
    height: (share: number) => share * height,
  }
}

/** The borders around a picture that goes on beyond its edges, in shares of it. */
export const boxWithin = ({ top, right, bottom, left }: Record<'top' | 'right' | 'bottom' | 'left', number>): Crop => {
  const [wide, high] = [1 + left + right, 1 + top + bottom]
  return { left: left / wide, top: top / high, right: (left + 1) / wide, bottom: (top + 1) / high }
}

/** Grey films that tell what stands alone, each with the one that takes its place beside another file. */
export type NewMattes = ReadonlyMap<string, string>

/**
 * All that an item stores about places and moments of its file, for another one. An outline is a film itself: where it has not
 * been made anew, it is gone.
 */
export function carriedTo(item: TimelineItem, carrying: Carrying, mattes: NewMattes): TimelineItem {
  const { second, x, y, width, height } = carrierFor(carrying)
  const { faceBlurConfig: faces, cutOut } = item
  // What begins before the file begins with it.
  const edge = (time: number | undefined) => time && Math.max(0, second(time))
  return {
    ...item,
    cutOut: cutOut && {
      ...cutOut,
      mattePath: cutOut.mattePath && mattes.get(cutOut.mattePath),
      rangeStartPos: edge(cutOut.rangeStartPos),
      rangeEndPos: edge(cutOut.rangeEndPos),
    },
    faceBlurConfig: faces && {
      ...faces,
      targetFaces: faces.targetFaces.map(({ cx, cy, w, h, t = 0 }) => ({
        ...{ cx: x(cx), cy: y(cy), w: width(w), h: height(h) },
        t: second(t),
      })),
      startTime: edge(faces.startTime),
      endTime: edge(faces.endTime),
    },
  }
}

/** Who shows when in a file, and what hides them, for another one: nobody has to be looked for again. */
export function carriedFaces(faces: FilmFaces, carrying: Carrying): FilmFaces {
  const { second, x, y, width, height } = carrierFor(carrying)
  const [across, down] = [faces.width / width(1), faces.height / height(1)]
  return {
    ...{ width: across, height: down },
    seconds: faces.seconds.map(second),
    tracks: faces.tracks.map((track) => ({
      ...track,
      seen: track.seen.map(
        (seen) => seen && { ...seen, x: x(seen.x / faces.width) * across, y: y(seen.y / faces.height) * down },
      ),
      covers: {
        ...track.covers,
        frames: track.covers.frames.map((numbers) =>
          numbers.map((value, at) => [x, y, width, width, (angle: number) => angle][at % 5]!(value)),
        ),
      },
    })),
  }
}

/** Every place and moment is where it was. */
export const inPlace: Carrying = { from: 0, box: wholeCrop }
export const isInPlace = (carrying: Carrying): boolean => isSame(carrying, inPlace)

/** From a file into another one, and from there into a third. */
export function joined(first: Carrying, then: Carrying): Carrying {
  const { x, y } = carrierFor(then)
  const { left, top, right, bottom } = first.box
  return { from: first.from + then.from, box: { left: x(left), top: y(top), right: x(right), bottom: y(bottom) } }
}
