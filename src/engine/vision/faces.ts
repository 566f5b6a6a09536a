import { type DetailModels, withDetails } from '@/engine/vision/faceDetails'
import { personAround } from '@/engine/vision/personAround'
import type { Model } from '@/engine/vision/runtime'
import { modelInput, type Region, reduced } from '@/engine/vision/sampling'
import type { Box, Face } from '@/engine/vision/seen'
import type { Pixels } from '@/platform/codec'

const detectorSide = 128
const meshSide = 192
/** The detector misses faces under an eighth of what it sees: it also looks at squares of half and quarter size. */
const tileShares = [1, 1 / 2, 1 / 4]
/** Neighbouring squares share this much, the largest face that only they can find. */
const tileOverlap = 1 / 4
/** Enough for the detector in the smallest squares. */
const searchSide = 512
/** How sure the detector must be before the landmark model is asked. */
const candidateScore = 0.5
/** Faces that are still too small leave a trace: there the detector looks closer, at so many places at most. */
const traceScore = 0.08
const closerLooks = 20
const closerSide = 2048
/** What a closer look shows, in widths of the trace. */
const closerRoom = 4
/** Seen from so near, a real face leaves little doubt. */
const closeScore = 0.75
const meshScore = 0.7
/** A face that is surer than this needs no look at the picture upside down. */
const certainScore = 0.8
/** Above this a face of a person counts without landmarks too: the landmark model refuses full profiles. */
const profileScore = 0.75
/** So much of its place belongs to a person. */
const personShare = 0.6
/** The landmark model expects the face with this much around it. */
const meshMargin = 1.5

interface Candidate {
  box: Box
  angle: number
  score: number
}

/** Centres of the detector's 896 answers, as shares of its input. */
const anchors = [
  { cells: 16, each: 2 },
  { cells: 8, each: 6 },
].flatMap(({ cells, each }) =>
  Array.from({ length: cells * cells * each }, (_, index) => {
    const cell = Math.floor(index / each)
    return { x: ((cell % cells) + 0.5) / cells, y: (Math.floor(cell / cells) + 0.5) / cells }
  }),
)

type OpenModel = () => Promise<Model>

export interface FaceModels {
  readonly detector: Model
  readonly mesh: Model
  /** Not every picture needs these. */
  readonly segmenter: OpenModel
  readonly details: () => Promise<DetailModels>
}

export async function findFaces(picture: Pixels, models: FaceModels, breathe: () => Promise<void>): Promise<Face[]> {
  const { detector } = models
  const small = reduced(picture, searchSide)
  const scale = picture.width / small.width
  let sharp: Pixels | null = null
  const faces: Face[] = []
  // Faces on their head look like uncertain upright ones: then the picture is turned, and the surer answer counts.
  for (const angle of [0, Math.PI]) {
    const candidates: Candidate[] = []
    const traces: Candidate[] = []
    for (const tile of searchTiles(small.width, small.height, angle)) {
      await breathe()
      const input = modelInput(small, tile, detectorSide, -1, 1)
      const [places, scores] = await detector(input, [1, detectorSide, detectorSide, 3])
      const found = readCandidates(places!, scores!, tile)
      candidates.push(...found.filter(({ score }) => score >= candidateScore))
      traces.push(...found.filter(({ score }) => score < candidateScore))
    }
    const known = strongest(candidates)
    const fresh = strongest([...known, ...traces]).filter((trace) => trace.score < candidateScore)
    for (const { box } of fresh.slice(0, closerLooks)) {
      await breathe()
      const size = Math.max(box.width, box.height) * closerRoom
      const region = { x: box.x + box.width / 2, y: box.y + box.height / 2, size, angle }
      sharp ??= reduced(picture, closerSide)
      const zoom = sharp.width / small.width
      const view = { ...region, x: region.x * zoom, y: region.y * zoom, size: size * zoom }
      const [places, scores] = await detector(modelInput(sharp, view, detectorSide, -1, 1), [
        1,
        detectorSide,
        detectorSide,
        3,
      ])
      candidates.push(...readCandidates(places!, scores!, region).filter(({ score }) => score >= closeScore))
    }
    for (const { box, ...rest } of strongest(candidates)) {
      await breathe()
      const full = { x: box.x * scale, y: box.y * scale, width: box.width * scale, height: box.height * scale }
      const face = await measuredFace(picture, { ...rest, box: full }, angle, models)
      if (face) faces.push(face)
    }
    if (faces.some((face) => face.score >= certainScore)) break
  }
  const found = strongest(faces).sort((one, other) => centreOf(one.box) - centreOf(other.box))
  for (const face of found) {
    if (!face.landmarks) continue
    await breathe()
    const region = regionOf(face.landmarks, face.angle)
    Object.assign(face, await withDetails(picture, region, face.landmarks, await models.details()))
  }
  return found
}

/** How sure a single look must be, and by how much its box leaves out forehead and chin. */
const glanceScore = 0.65
const glanceRoom = 0.15

/** Upright faces of some size, in a few looks: for pictures that move. */
export async function glancedFaces(picture: Pixels, detector: Model): Promise<Box[]> {
  const small = reduced(picture, searchSide)
  const scale = picture.width / small.width
  const candidates: Candidate[] = []
  for (const tile of searchTiles(small.width, small.height, 0, tileShares.slice(0, 2))) {
    const [places, scores] = await detector(modelInput(small, tile, detectorSide, -1, 1), [
      1,
      detectorSide,
      detectorSide,
      3,
    ])
    candidates.push(...readCandidates(places!, scores!, tile).filter(({ score }) => score >= glanceScore))
  }
  return strongest(candidates).map(({ box: { x, y, width, height } }) => ({
    x: x * scale,
    y: (y - glanceRoom * height) * scale,
    width: width * scale,
    height: height * (1 + glanceRoom) * scale,
  }))
}

const centreOf = (box: Box): number => box.x + box.width / 2

function searchTiles(width: number, height: number, angle: number, shares = tileShares): Region[] {
  return shares.flatMap((share) => {
    const size = Math.max(width, height) * share
    const centres = (length: number) => {
      const count = Math.max(1, Math.ceil((length - size) / (size * (1 - tileOverlap))) + 1)
      if (count === 1) return [length / 2]
      return Array.from({ length: count }, (_, index) => size / 2 + (index * (length - size)) / (count - 1))
    }
    return centres(height).flatMap((y) => centres(width).map((x) => ({ x, y, size, angle })))
  })
}

function readCandidates(places: Float32Array, scores: Float32Array, tile: Region): Candidate[] {
  const found: Candidate[] = []
  const [cos, sin] = [Math.cos(tile.angle) * tile.size, Math.sin(tile.angle) * tile.size]
  for (let index = 0; index < scores.length; index++) {
    const score = sigmoid(scores[index]!)
    if (score < traceScore) continue
    // Each answer is centre, size and six points, the eyes first, counted from its anchor.
    const at = index * 16
    const anchor = anchors[index]!
    const point = (offset: number) => {
      const u = places[at + offset]! / detectorSide + anchor.x - 0.5
      const v = places[at + offset + 1]! / detectorSide + anchor.y - 0.5
      return { x: tile.x + u * cos - v * sin, y: tile.y + u * sin + v * cos }
    }
    const centre = point(0)
    const width = (places[at + 2]! / detectorSide) * tile.size
    const height = (places[at + 3]! / detectorSide) * tile.size
    const [eye, otherEye] = [point(4), point(6)]
    found.push({
      box: { x: centre.x - width / 2, y: centre.y - height / 2, width, height },
      angle: Math.atan2(otherEye.y - eye.y, otherEye.x - eye.x),
      score,
    })
  }
  return found
}

function regionAround(box: Box, angle: number): Region {
  return {
    x: box.x + box.width / 2,
    y: box.y + box.height / 2,
    size: Math.max(box.width, box.height) * meshMargin,
    angle,
  }
}

/** Around a leaning head a box with level sides is too large and lies beside its middle. */
function regionOf(landmarks: Float32Array, angle: number): Region {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const { x, y, width, height } = boundsOf(
    landmarks.map((value, at) => {
      if (at % 3 === 0) return value * cos + landmarks[at + 1]! * sin
      return at % 3 === 1 ? value * cos - landmarks[at - 1]! * sin : value
    }),
  )
  const [u, v] = [x + width / 2, y + height / 2]
  return { x: u * cos - v * sin, y: u * sin + v * cos, size: Math.max(width, height) * meshMargin, angle }
}

/** The second look at the landmarks is centred on the face itself, which the detector only met roughly. */
async function measuredFace(
  picture: Pixels,
  candidate: Candidate,
  upright: number,
  { mesh, segmenter }: FaceModels,
): Promise<Face | null> {
  // In a profile both eyes lie in one place, and their line tells nothing.
  for (const angle of [candidate.angle, upright]) {
    const first = await readMesh(picture, regionAround(candidate.box, angle), mesh)
    const second = first && (await readMesh(picture, regionOf(first.landmarks!, first.angle), mesh))
    if (second) return { ...second, score: candidate.score }
  }
  if (candidate.score < profileScore) return null
  const { x, y, width, height } = candidate.box
  const place = { x: x + width / 2, y: y + height / 2, size: Math.max(width, height), angle: upright }
  const isPerson = (await personAround(picture, place, await segmenter())) > personShare
  return isPerson ? { ...candidate, landmarks: null } : null
}

async function readMesh(picture: Pixels, region: Region, mesh: Model): Promise<Face | null> {
  const outputs = await mesh(modelInput(picture, region, meshSide, 0, 1), [1, meshSide, meshSide, 3])
  const points = outputs.find((output) => output.length > 1)!
  const score = sigmoid(outputs.find((output) => output.length === 1)![0]!)
  if (score < meshScore) return null
  const step = region.size / meshSide
  const [cos, sin] = [Math.cos(region.angle) * step, Math.sin(region.angle) * step]
  const landmarks = new Float32Array(points.length)
  for (let at = 0; at < points.length; at += 3) {
    const u = points[at]! - meshSide / 2
    const v = points[at + 1]! - meshSide / 2
    landmarks[at] = region.x + u * cos - v * sin
    landmarks[at + 1] = region.y + u * sin + v * cos
    landmarks[at + 2] = points[at + 2]! * step
  }
  return { box: boundsOf(landmarks), angle: leanOf(landmarks), score, landmarks }
}

function boundsOf(landmarks: Float32Array): Box {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (let at = 0; at < landmarks.length; at += 3) {
    left = Math.min(left, landmarks[at]!)
    right = Math.max(right, landmarks[at]!)
    top = Math.min(top, landmarks[at + 1]!)
    bottom = Math.max(bottom, landmarks[at + 1]!)
  }
  return { x: left, y: top, width: right - left, height: bottom - top }
}

/** The slope of the line through the outer corners of the eyes. */
function leanOf(landmarks: Float32Array): number {
  const [one, other] = [33 * 3, 263 * 3]
  return Math.atan2(landmarks[other + 1]! - landmarks[one + 1]!, landmarks[other]! - landmarks[one]!)
}

/** Of several answers for one face, the surest. */
function strongest<T extends Candidate>(all: T[]): T[] {
  const kept: T[] = []
  for (const candidate of [...all].sort((one, other) => other.score - one.score)) {
    if (!kept.some((other) => sameFace(candidate.box, other.box))) kept.push(candidate)
  }
  return kept
}

function sameFace(one: Box, other: Box): boolean {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x)
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y)
  if (width <= 0 || height <= 0) return false
  return width * height > 0.4 * Math.min(one.width * one.height, other.width * other.height)
}

const sigmoid = (value: number): number => 1 / (1 + Math.exp(-value))
