import { faceStudy } from '@server/generator/faces/study'
import { placed } from '@server/generator/pixels/warp'
import type { Sitter } from '@server/generator/portraits/sitter'
import { gathered, type Stand } from '@server/generator/portraits/standing'

/** Places are tried on people of so many pixels from ear to ear, in a frame as wide as this. */
const [triedFace, triedWidth] = [33, 90]

const distances = [0.34, 0.4, 0.46, 0.52]
const sizes = [0.24, 0.28, 0.32]
const lifts = [0.06, 0.12, 0.18]

/**
 * Where two people stand so that both faces are free and the frame is filled: the first one in front, the other behind and
 * a little higher. Hair, shoulders and hats take all kinds of room, so each way is tried out on small copies.
 */
export function pairFor(sitters: readonly Sitter[], width: number, height: number, roomAbove = false): Stand[] {
  const middle = roomAbove ? 0.56 : 0.5
  const small = sitters.map(reduced)
  const tall = Math.round((triedWidth * height) / width)
  let best: { stands: Stand[]; faults: number } | undefined
  for (const distance of distances) {
    for (const face of sizes) {
      for (const lift of lifts) {
        for (const side of [-1, 1]) {
          const stands: Stand[] = [
            { face, x: 0.5 + (side * distance) / 2, y: middle + lift / 2, beside: side < 0 ? 'right' : 'left' },
            {
              face: face * 0.95,
              x: 0.5 - (side * distance) / 2,
              y: middle - lift / 2,
              beside: side < 0 ? 'left' : 'right',
            },
          ]
          const faults = faultsOf(gathered(small, stands, triedWidth, tall, roomAbove))
          if (!best || faults < best.faults) best = { stands, faults }
        }
      }
    }
  }
  return best!.stands
}

/** The smaller, the better a picture of two people is. */
function faultsOf(people: readonly Sitter[]): number {
  const [front, back] = people as [Sitter, Sitter]
  const { width, height } = front.picture
  const [over, under] = [front.picture.alpha!, back.picture.alpha!]
  let [hidden, outside, empty] = [0, 0, 0]
  const edge = width * 0.05
  for (const { face } of people) {
    for (let turn = 0; turn < 24; turn++) {
      const angle = (turn / 24) * 2 * Math.PI
      for (const away of [0.25, 0.5]) {
        // A face is about a third longer than wide.
        const x = Math.round(face.centre.x + Math.cos(angle) * away * face.size)
        const y = Math.round(face.centre.y + Math.sin(angle) * away * face.size * 1.3)
        if (x < edge || y < 2 || x >= width - edge || y >= height) outside += 1 / 96
        else if (face === back.face && over[y * width + x]! > 0.4) hidden += 1 / 48
      }
    }
  }
  for (let at = 0; at < over.length; at++) if (over[at]! + under[at]! < 0.5) empty += 1 / over.length
  const large = (front.face.size + back.face.size) / 2 / width
  return hidden * 8 + outside * 8 + empty * 1.5 - large
}

function reduced(sitter: Sitter): Sitter {
  const { picture, face } = sitter
  const scale = triedFace / face.size
  const [width, height] = [Math.round(picture.width * scale), Math.round(picture.height * scale)]
  const map = { a: scale, b: 0, x: 0, y: 0 }
  const none = new Float32Array(width * height)
  return {
    ...sitter,
    ...{ picture: placed(picture, map, width, height), skin: none, hair: none, depth: none },
    face: faceStudy(face.landmarks.map((value) => value * scale)),
  }
}
