import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { Vec } from '@server/generator/render/vector'

/** A plain head's front as 468 known places: the start of every drawn face. */
export interface Canon {
  points: readonly Vec[]
  /** Where each place lies on the painted skin, 0 to 1, top row first. */
  uv: readonly (readonly [number, number])[]
  triangles: readonly number[]
}

const source = join(
  dirname(createRequire(import.meta.url).resolve('@mediapipe/face_mesh')),
  'face_mesh_solution_packed_assets',
)
const file = 'geometry_pipeline_metadata_landmarks.binarypb'

export function readCanon(): Canon {
  const range = new RegExp(`/${file}", "start": (\\d+), "end": (\\d+)`).exec(
    readFileSync(`${source}_loader.js`, 'utf8'),
  )
  if (!range) throw new Error(`${source}.data holds no ${file}: look into its loader for the new name`)
  const bytes = readFileSync(`${source}.data`).subarray(Number(range[1]), Number(range[2]))
  const mesh = fieldsOf(bytes).find(({ field }) => field === 1)!.bytes!
  const numbers: number[] = []
  const triangles: number[] = []
  for (const { field, value } of fieldsOf(mesh)) {
    if (field === 3) numbers.push(value)
    if (field === 4) triangles.push(value)
  }
  const points: Vec[] = []
  const uv: [number, number][] = []
  for (let at = 0; at < numbers.length; at += 5) {
    points.push([numbers[at]!, numbers[at + 1]!, numbers[at + 2]!])
    uv.push([numbers[at + 3]!, numbers[at + 4]!])
  }
  return { points, uv, triangles }
}

interface Field {
  field: number
  value: number
  bytes?: Buffer
}

/** The few forms of the packed file that this mesh uses: whole numbers, reals and nested records. */
function fieldsOf(bytes: Buffer): Field[] {
  const fields: Field[] = []
  let at = 0
  const whole = () => {
    let [value, scale] = [0, 1]
    for (;;) {
      const part = bytes[at++]!
      value += (part & 127) * scale
      scale *= 128
      if (part < 128) return value
    }
  }
  while (at < bytes.length) {
    const tag = whole()
    const field = tag >> 3
    switch (tag & 7) {
      case 0:
        fields.push({ field, value: whole() })
        break
      case 2: {
        const size = whole()
        fields.push({ field, value: 0, bytes: bytes.subarray(at, at + size) })
        at += size
        break
      }
      case 5:
        fields.push({ field, value: bytes.readFloatLE(at) })
        at += 4
        break
      default:
        throw new Error(`${file} has a new form; see its field ${field}`)
    }
  }
  return fields
}

/** Outlines, each as the places along it. */
export const outline = {
  face: [
    10, 338, 297, 332, 284, 251, 389, 356, 454, 323, 361, 288, 397, 365, 379, 378, 400, 377, 152, 148, 176, 149, 150,
    136, 172, 58, 132, 93, 234, 127, 162, 21, 54, 103, 67, 109,
  ],
  /** From the outer corner over the upper lid to the inner corner, and back below. */
  leftEye: [263, 466, 388, 387, 386, 385, 384, 398, 362, 382, 381, 380, 374, 373, 390, 249],
  rightEye: [33, 246, 161, 160, 159, 158, 157, 173, 133, 155, 154, 153, 145, 144, 163, 7],
  mouth: [78, 191, 80, 81, 82, 13, 312, 311, 310, 415, 308, 324, 318, 402, 317, 14, 87, 178, 88, 95],
} as const
