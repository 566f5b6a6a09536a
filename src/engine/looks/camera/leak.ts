import { chance } from '@/engine/looks/camera/chance'
import { noiseText } from '@/engine/looks/camera/noise'
import type { FaceBox, Leak } from '@/engine/looks/looks'

interface Size {
  readonly width: number
  readonly height: number
}

/** Places that light might come from, of which one is taken. */
const places = 8
/** It keeps this share of the way to the nearest face, and comes at least so far in. */
const shareToFace = 0.33
const leastReach = 0.07

/** How strongly each colour falls in, and how far it reaches. */
const tones = {
  warm: { colour: [1.4, 0.95, 0.42], far: [1.6, 0.85, 0.5] },
  cool: { colour: [0.5, 0.95, 1.4], far: [0.5, 0.9, 1.6] },
  neutral: { colour: [1, 0.96, 0.8], far: [1.15, 1.1, 1] },
} as const

/** Where light gets in: at an edge near a corner, where a lid ends, and no farther than to the people. */
function entranceOf({ seed, faces = [] }: Leak, { width, height }: Size) {
  const side = Math.max(width, height)
  const [wide, high] = [width / side, height / side]
  const random = chance(seed + 77)
  const all = Array.from({ length: places }, () => {
    const corner = 0.28 * random()
    const edge = Math.floor(random() * 4)
    const middle = random() < 0.5 ? corner : 1 - corner
    const [width, far, lean, salt] = [0.14 + 0.22 * random(), 0.1 + 0.12 * random(), random() - 0.5, random()]
    const start = [
      [0, middle * high],
      [wide, middle * high],
      [middle * wide, 0],
      [middle * wide, high],
    ][edge] as [number, number]
    const room = faces.map((face) => {
      const away = Math.hypot((face.x + face.width / 2) * wide - start[0], (face.y + face.height / 2) * high - start[1])
      return Math.max(leastReach, shareToFace * (away - Math.hypot(face.width * wide, face.height * high) / 2))
    })
    return { edge, middle, width, lean, salt, reach: Math.min(far, ...room) }
  })
  // Not always the place with most room: some chance stays.
  return all.reduce((one, other) => (other.reach > one.reach * 1.15 ? other : one))
}

/** Gives a shader `leaked(colour, place)`. Places are in pixels of the whole picture, of which `frame` has the size. */
export const leakText = `
${noiseText}
uniform vec4 entrance; uniform vec3 entered; uniform vec3 leakColour; uniform vec3 leakFar;
uniform vec4 spared[8]; uniform float sparedCount;
vec3 leaked(vec3 c, vec2 place) {
  vec2 side = frame.zw / max(frame.z, frame.w); vec2 at = place / max(frame.z, frame.w);
  float edge = entrance.x; bool across = edge < 1.5;
  float away = edge < 0.5 ? at.x : across ? side.x - at.x : edge < 2.5 ? at.y : side.y - at.y;
  float along = across ? at.y / side.y : at.x / side.x;
  vec2 salt = vec2(entered.z * 251.0, entered.z * 97.0);
  float waves = 1.0 + 0.45 * noiseAt(vec2(along * 2.6, away * 2.0) + salt).r + 0.2 * noiseAt(vec2(along * 7.0, away * 3.0) + salt).g;
  float off = (along - entrance.y - entered.x * away) / entrance.z; float band = exp(-off * off);
  float depth = away / (entrance.w * waves * (0.35 + band));
  float free = 1.0;
  for (int n = 0; n < 8; n++) {
    if (float(n) >= sparedCount) break;
    vec4 face = spared[n];
    free *= 0.3 + 0.7 * smoothstep(0.7, 1.6, length(at - (face.xy + 0.5 * face.zw) * side) / (0.5 * length(face.zw * side)));
  }
  vec3 light = entered.y * free * band * leakColour * exp(-pow(vec3(depth) / leakFar, vec3(1.7)));
  vec3 own = pow(max(c, 0.0), vec3(2.2));
  light = clamp(light, 0.0, 1.0);
  // It burns away what was there: over a bright wall it has its colour too.
  own *= (1.0 - light) * (1.0 - 0.8 * max(light.r, max(light.g, light.b)));
  return pow(light + own, vec3(1.0 / 2.2));
}`

/** What `leakText` asks for. */
export function leakUniforms(leak: Leak, size: Size): Record<string, number | readonly number[]> {
  const { edge, middle, width, lean, salt, reach } = entranceOf(leak, size)
  const { colour, far } = tones[leak.tone]
  const { faces = [] } = leak
  return {
    entrance: [edge, middle, width, reach],
    entered: [lean, leak.strength, salt],
    leakColour: colour,
    leakFar: far,
    spared: boxNumbers(faces),
    sparedCount: Math.min(mostBoxes, faces.length),
  }
}

/** A shader gets no more faces than these: the largest. */
const mostBoxes = 8

export function boxNumbers(boxes: readonly FaceBox[]): number[] {
  const largest = [...boxes].sort((one, other) => other.width * other.height - one.width * one.height)
  const numbers = largest.slice(0, mostBoxes).flatMap(({ x, y, width, height }) => [x, y, width, height])
  return [...numbers, ...new Array<number>(mostBoxes * 4 - numbers.length).fill(0)]
}
