import type { Layer } from '@/engine/gpu/gpu'

/** A frame as its decoder left it, uploaded with one channel for each layer, or two where a value takes two bytes. */
export interface Planes {
  readonly planes: readonly [light: Layer, blue: Layer, red: Layer]
  /** The size that is drawn; the planes may have any other. */
  readonly width: number
  readonly height: number
  readonly bits: 8 | 10 | 12
  readonly colorSpace: Pick<VideoColorSpaceInit, 'matrix' | 'fullRange' | 'transfer'>
  /** What shows where the frame is turned, mirrored or cut: a corner and the two sides from there, in shares of the frame. */
  readonly part?: { readonly start: Corner; readonly across: Corner; readonly down: Corner }
}
type Corner = readonly [x: number, y: number]

const whole = { start: [0, 0], across: [1, 0], down: [0, 1] } as const

type Curve = 'pq' | 'hlg'

/**
 * Films for bright screens tell light, not shades of a screen: 1.0 is white paper (203 nits), lamps go up to 1000. Paper
 * takes half the light of the screen and what is brighter the rest, as browsers do it on a canvas.
 */
const light: Readonly<Record<Curve, string>> = {
  pq: `
  vec3 p = pow(c, vec3(1.0 / 78.84375));
  return pow(max(p - 0.8359375, 0.0) / (18.8515625 - 18.6875 * p), vec3(1.0 / 0.1593017578125)) * (10000.0 / 203.0);`,
  hlg: `
  vec3 scene = mix(c * c / 3.0, (exp((c - 0.55991073) / 0.17883277) + 0.28466892) / 12.0, step(0.5, c));
  return scene * pow(dot(scene, vec3(0.2627, 0.678, 0.0593)), 0.2) * brightest;`,
}
const brightText = (curve: Curve) => `
const float brightest = 1000.0 / 203.0;
vec3 lightOf(vec3 c) {${light[curve]}
}
vec3 shown(vec3 c) {
  c = lightOf(c);
  float most = max(max(c.r, c.g), max(c.b, 0.00001));
  float over = clamp((most - 1.0) / (brightest - 1.0), 0.0, 1.0);
  c *= (0.5 * min(most, 1.0) + 1.45 * over / (1.0 + 1.9 * over)) / most;
  c = clamp(mat3(1.6605, -0.1246, -0.0182, -0.5876, 1.1329, -0.1006, -0.0728, -0.0083, 1.1187) * c, 0.0, 1.0);
  return mix(c * 12.92, 1.055 * pow(c, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, c));
}`

/** Gives a shader `sourceAt()`, the straight colour at `uv`. */
export function planesText({ colorSpace: { transfer } }: Planes): string {
  const curve = transfer as string
  return `
uniform sampler2D blues; uniform sampler2D reds; uniform mat3 colours; uniform vec3 black; uniform vec2 bytes;
uniform vec2 start; uniform vec2 across; uniform vec2 down;
float valueOf(vec4 texel) { return dot(texel.rg, bytes); }
${curve === 'pq' || curve === 'hlg' ? brightText(curve) : 'vec3 shown(vec3 c) { return c; }'}
vec4 sourceAt() {
  vec2 at = start + uv.x * across + uv.y * down;
  vec3 c = vec3(valueOf(texture(image, at)), valueOf(texture(blues, at)), valueOf(texture(reds, at)));
  return vec4(shown(clamp(colours * (c - black), 0.0, 1.0)), 1.0);
}`
}

/** What makes red, green and blue of light and two tints, column by column, and where each of the three begins. */
export function coloursOf({ matrix, fullRange }: Pick<VideoColorSpaceInit, 'matrix' | 'fullRange'>) {
  // Films without a note are small ones, which are BT.601 by custom.
  const [red, blue] =
    matrix === 'bt709' ? [0.2126, 0.0722] : (matrix as string) === 'bt2020-ncl' ? [0.2627, 0.0593] : [0.299, 0.114]
  const green = 1 - red - blue
  const [light, tint] = fullRange ? [1, 1] : [255 / 219, 255 / 224]
  const [reddest, bluest] = [2 * (1 - red) * tint, 2 * (1 - blue) * tint]
  return {
    colours: [light, light, light, 0, (-bluest * blue) / green, bluest, reddest, (-reddest * red) / green, 0],
    black: [fullRange ? 0 : 16 / 255, 128 / 255, 128 / 255],
  } as const
}

export function planesUniforms({ planes: [image, blues, reds], bits, colorSpace, part = whole }: Planes) {
  // Black and white stand at the same levels in ten and twelve bits, with zeros behind them.
  const white = 255 * 2 ** (bits - 8)
  return {
    ...{ image, blues, reds, ...part },
    ...coloursOf(colorSpace),
    bytes: bits === 8 ? [1, 0] : [255 / white, (255 * 256) / white],
  }
}
