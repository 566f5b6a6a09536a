import { type Layer, passFront } from '@/engine/gpu/gpu'
import { type Frame, longerSide, type Passes, type Size } from '@/engine/gpu/passes'
import type { Bokeh, BokehShape } from '@/engine/looks/looks'

const bokehSamples = 160
/** A blurred background needs no more pixels than make this radius. */
const bokehPixels = 20

const brightness = 'float brightness(vec4 c) { return dot(c.rgb, vec3(0.2126, 0.7152, 0.0722)); }'

/** Halves a picture without losing its small lights. */
const lightsText = `${passFront}${brightness}
void main() {
  vec2 side = 0.5 / vec2(textureSize(image, 0));
  vec4 sum = vec4(0.0); float whole = 0.0;
  for (int at = 0; at < 4; at++) {
    vec4 c = texture(image, uv + side * vec2(at % 2 * 2 - 1, at / 2 * 2 - 1));
    float light = 1.0 + 20.0 * pow(brightness(c), 6.0);
    sum += c * light;
    whole += light;
  }
  color = sum / whole;
}`

/**
 * Each pixel gathers light through an opening of the chosen shape. Lamps, which are far brighter than a photo can show, take
 * that shape: they stand out from what is around them, as no sky does. The mask covers the whole picture, of which `part`
 * is drawn here.
 */
const gatherText = `${passFront}${brightness}
uniform sampler2D mask; uniform sampler2D soft; uniform vec4 part; uniform vec2 opening[${bokehSamples}]; uniform vec2 reach;
void main() {
  vec4 sum = texture(image, uv) * 0.01;
  float whole = 0.01;
  for (int at = 0; at < ${bokehSamples}; at++) {
    vec2 place = uv + opening[at] * reach;
    vec4 c = texture(image, place);
    // What stays sharp must not glow into what is behind it.
    float light = 1.0 + 12.0 * pow(brightness(c), 6.0) + 80.0 * smoothstep(0.4, 0.8, brightness(c) - brightness(texture(soft, place)));
    light *= 1.0 - texture(mask, part.xy + place * part.zw).r;
    sum += c * light;
    whole += light;
  }
  color = sum / whole;
}`

const behindText = `${passFront}
uniform sampler2D mask; uniform vec4 part; uniform sampler2D behind;
void main() { color = mix(texture(behind, uv), texture(image, uv), texture(mask, part.xy + uv * part.zw).r); }`

/** How far around a pixel the blurred background looks, as a share of the longer side. */
export const reachOfBokeh = (radius: number): number => (radius / 100) * bokehShare * 2.6
const bokehShare = 1 / 20

/** Whether a point belongs to an opening that reaches from -1 to 1. */
const openings: Readonly<Record<BokehShape, (x: number, y: number) => boolean>> = {
  circle: (x, y) => x * x + y * y <= 1,
  triangle: (x, y) => y >= -0.5 && y <= 1 - Math.abs(x) * Math.sqrt(3),
  rectangle: (x, y) => Math.max(Math.abs(x), Math.abs(y)) <= 0.8,
  hexagon: (x, y) => Math.abs(x) <= 0.866 && Math.abs(y) <= 1 - Math.abs(x) * 0.577,
  heart: (x, y) => {
    const [u, v] = [x * 1.2, y * 1.2 + 0.1]
    return (u * u + v * v - 1) ** 3 - u * u * v ** 3 <= 0
  },
}

/** Points spread evenly over an opening, as x and y in turn. */
function openingPoints(shape: BokehShape): number[] {
  const points: number[] = []
  for (let at = 1; points.length < 2 * bokehSamples; at++) {
    // Fractions of two irrational steps fill a square without gaps or clusters.
    const [x, y] = [((at * 0.7548776662) % 1) * 2 - 1, ((at * 0.5698402909) % 1) * 2 - 1]
    if (openings[shape](x, y)) points.push(x, y)
  }
  return points
}

/** Blurs what the mask of the whole picture leaves out. A radius of 100 is a twentieth of the longer side. */
export function blurredBackground(
  passes: Passes,
  image: Layer,
  mask: Layer,
  { shape, radius }: Bokeh,
  frame: Frame,
): Layer | null {
  const { gpu } = passes
  const { width, height } = image
  const reach = (radius / 100) * longerSide(frame) * bokehShare
  const scale = Math.min(1, bokehPixels / reach)
  const sized = (layer: Layer, size: Size, text?: string) =>
    passes.reduced(
      layer,
      Math.max(1, Math.round(size.width * scale)),
      Math.max(1, Math.round(size.height * scale)),
      text,
    )
  const [small, smallMask] = [sized(image, image, lightsText), sized(mask, frame)]
  const soft = passes.blurred(small, (reach * scale) / 2)
  const part = [frame.x / frame.width, frame.y / frame.height, width / frame.width, height / frame.height]
  const openings = { opening: openingPoints(shape), reach: [reach / width, reach / height] }
  const gathered = gpu.draw(
    gatherText,
    { image: small, mask: smallMask, soft, part, ...openings },
    small.width,
    small.height,
  )!
  gpu.release(soft)
  if (small !== image) gpu.release(small)
  if (smallMask !== mask) gpu.release(smallMask)
  // Between the points of the opening a small light would show as grain.
  const behind = passes.blurred(gathered, (reach * scale) / 10)
  gpu.release(gathered)
  const layer = gpu.draw(behindText, { image, mask, part, behind }, width, height)
  gpu.release(behind)
  return layer
}
