import { type Layer, passFront } from '@/engine/gpu/gpu'
import { blurReach, type Frame, longerSide, type Passes } from '@/engine/gpu/passes'
import type { Tune } from '@/engine/looks/looks'

/** How a colour changes: what red, green and blue take of each. */
export type ColorMatrix = readonly [Row, Row, Row]
type Row = readonly [red: number, green: number, blue: number]

const rec709 = [0.2126, 0.7152, 0.0722] as const
const unchanged: ColorMatrix = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
]

/** First `one`, then `next`. */
function followedBy(one: ColorMatrix, next: ColorMatrix): ColorMatrix {
  const row = (factors: Row) =>
    [0, 1, 2].map((column) =>
      one.reduce((sum, source, at) => sum + factors[at]! * source[column]!, 0),
    ) as unknown as Row
  return [row(next[0]), row(next[1]), row(next[2])]
}

const each = (factors: readonly number[]): ColorMatrix =>
  unchanged.map((row, at) => row.map((value) => value * factors[at]!)) as unknown as ColorMatrix

/** Mixes every channel with `grey`, a weight for each source channel: 1 keeps the colour, 0 leaves the grey. */
const towards = (grey: readonly number[], share: number): ColorMatrix =>
  unchanged.map((row) => grey.map((weight, at) => row[at]! * share + weight * (1 - share))) as unknown as ColorMatrix

/** Turns colours around the grey axis and keeps how bright they look. */
function turned(degrees: number): ColorMatrix {
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)]
  const [r, g, b] = rec709
  return [
    [r + cos * (1 - r) - sin * r, g - cos * g - sin * g, b - cos * b + sin * (1 - b)],
    [r - cos * r + sin * 0.143, g + cos * (1 - g) + sin * 0.14, b - cos * b - sin * 0.283],
    [r - cos * r - sin * (1 - r), g - cos * g + sin * g, b + cos * (1 - b) + sin * b],
  ]
}

/** How a tune changes the colours of a pixel. The same formula serves previews and results. */
export function tuneMatrix(values: Tune): ColorMatrix {
  const { saturation = 0, hue = 0, warmth = 0, colorRed = 0, colorGreen = 0, colorBlue = 0 } = values
  const steps: ColorMatrix[] = [
    towards(rec709, 1 + saturation / 50),
    turned(hue * 3.6),
    each([1 + warmth / 250, 1, 1 - warmth / 250]),
    each([1 + colorRed / 100, 1 + colorGreen / 100, 1 + colorBlue / 100]),
  ]
  return steps.reduce(followedBy)
}

/** Where white becomes brighter than white, light parts lean towards it from here on: cut off, faces would lose their features. */
const shoulder = 0.75

/** Gives a shader `tuned(colour, place)`. Places are in pixels of the whole picture, of which `frame` has the size. */
export const tuneText = `
uniform vec3 red; uniform vec3 green; uniform vec3 blue; uniform float light; uniform float contrast; uniform float vignette;
vec3 curved(vec3 c, float steep) { return c * steep / (1.0 + c * (steep - 1.0)); }
vec3 leaning(vec3 c, vec3 white) {
  vec3 room = max(white, 1.0) - ${shoulder};
  vec3 above = clamp((c - ${shoulder}) / room, 0.0, 1.0);
  return mix(c, 1.0 - ${1 - shoulder} * pow(1.0 - above, room / ${1 - shoulder}), step(${shoulder}, c));
}
vec3 tuned(vec3 own, vec2 place) {
  // Halfway between a curve for each channel, which turns hues, and one for all, which leaves strong colours dark.
  vec3 most = vec3(max(max(own.r, own.g), max(own.b, 0.001)));
  vec3 away = curved(own, light) + own * curved(most, light) / most - 1.0;
  mat3 colours = transpose(mat3(red, green, blue));
  vec3 c = colours * (0.5 + 0.5 * sign(away) * curved(abs(away), contrast));
  c = clamp(leaning(c, colours * vec3(1.0)), 0.0, 1.0);
  float edge = smoothstep(0.35, 1.05, length(place - frame.zw * 0.5) / length(frame.zw * 0.5));
  return vignette > 0.0 ? c * (1.0 - vignette * edge) : c + (1.0 - c) * -vignette * edge;
}`

/** What `tuneText` asks for; null when the colours stay as they are. */
export function tuneUniforms({
  blur: _,
  sharpness: __,
  ...colours
}: Tune): Record<string, number | readonly number[]> | null {
  if (!Object.values(colours).some(Boolean)) return null
  const { brightness = 0, contrast = 0, vignette = 0 } = colours
  const [red, green, blue] = tuneMatrix(colours)
  return { red, green, blue, light: 2 ** (brightness / 32), contrast: 2 ** (contrast / 40), vignette: vignette / 50 }
}

/** Sharpening lifts details of this size, and the strongest blur is this wide, both as shares of the longer side. */
const sharpShare = 1 / 1200
const softShare = 1 / 50

/** How far around a pixel a tune looks, as a share of the longer side. */
export const reachOfTune = ({ blur = 0, sharpness = 0 }: Tune): number =>
  blurReach * ((sharpness > 0 ? sharpShare : 0) + (blur / 100) * softShare)

const sharpenText = `${passFront}
uniform sampler2D soft; uniform float amount;
void main() {
  vec4 c = texture(image, uv);
  color = vec4(clamp(c.rgb + amount * (c.rgb - texture(soft, uv).rgb), 0.0, c.a), c.a);
}`

export function sharpened(passes: Passes, image: Layer, sharpness: number, frame: Frame): Layer | null {
  const soft = passes.blurred(image, longerSide(frame) * sharpShare)
  const layer = passes.gpu.draw(sharpenText, { image, soft, amount: sharpness / 40 }, image.width, image.height)
  passes.gpu.release(soft)
  return layer
}

export function softened(passes: Passes, image: Layer, blur: number, frame: Frame): Layer {
  const soft = passes.blurred(image, (blur / 100) * longerSide(frame) * softShare)
  const layer = passes.copied(soft, image)
  passes.gpu.release(soft)
  return layer
}
