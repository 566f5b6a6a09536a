import type { Params } from '@/engine/compositor/types'
import { type Gpu, type Layer, passFront } from '@/engine/gpu/gpu'
import { tuneMatrix } from '@/engine/gpu/tune'
import type { bokehShapes } from '@/engine/vision/codes'

/** The place of a layer in its picture, and the picture's size: all in pixels. */
export interface Frame {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

const wholeOf = ({ width, height }: Layer): Frame => ({ x: 0, y: 0, width, height })

/** The whole of a picture's adjustments; those that are absent or 0 change nothing. */
export type Tune = Params & { vignette?: number }

const tuneText = `${passFront}
uniform vec4 red; uniform vec4 green; uniform vec4 blue; uniform float vignette; uniform vec4 frame;
void main() {
  vec4 c = texture(image, uv);
  vec4 straight = vec4(c.a > 0.0 ? c.rgb / c.a : c.rgb, 1.0);
  vec3 tuned = clamp(vec3(dot(red, straight), dot(green, straight), dot(blue, straight)), 0.0, 1.0);
  vec2 away = frame.xy + uv * vec2(textureSize(image, 0)) - frame.zw * 0.5;
  float edge = smoothstep(0.35, 1.05, length(away) / length(frame.zw * 0.5));
  tuned = vignette > 0.0 ? tuned * (1.0 - vignette * edge) : tuned + (1.0 - tuned) * -vignette * edge;
  color = vec4(tuned * c.a, c.a);
}`

const copyText = `${passFront}void main() { color = texture(image, uv); }`

/** Half of a Gaussian blur: along one axis, as far as three deviations. */
const blurText = `${passFront}
uniform vec2 step; uniform float deviation;
void main() {
  vec4 sum = texture(image, uv);
  float whole = 1.0;
  for (float at = 1.0; at <= 12.0; at++) {
    float weight = exp(-0.5 * at * at / (deviation * deviation));
    sum += weight * (texture(image, uv + at * step) + texture(image, uv - at * step));
    whole += 2.0 * weight;
  }
  color = sum / whole;
}`
const largestDeviation = 4
/** Where the blur ends, in deviations. */
const blurReach = 3

/** Sharpening lifts details of this size, and the strongest blur is this wide, both as shares of the longer side. */
const sharpShare = 1 / 1200
const softShare = 1 / 50
const longerSide = ({ width, height }: { width: number; height: number }): number => Math.max(width, height)

/** How far around a pixel a tune looks, as a share of the longer side. */
export const reachOfTune = ({ blur = 0, sharpness = 0 }: Tune): number =>
  blurReach * ((sharpness > 0 ? sharpShare : 0) + (blur / 100) * softShare)

const sharpenText = `${passFront}
uniform sampler2D soft; uniform float amount;
void main() {
  vec4 c = texture(image, uv);
  color = vec4(clamp(c.rgb + amount * (c.rgb - texture(soft, uv).rgb), 0.0, c.a), c.a);
}`

const bokehSamples = 96

/** Each pixel gathers light through an opening of the chosen shape; bright spots take that shape. */
const gatherText = `${passFront}
uniform sampler2D mask; uniform vec2 opening[${bokehSamples}]; uniform vec2 reach;
void main() {
  vec4 sum = texture(image, uv) * 0.01;
  float whole = 0.01;
  for (int at = 0; at < ${bokehSamples}; at++) {
    vec2 place = uv + opening[at] * reach;
    vec4 c = texture(image, place);
    // What stays sharp must not glow into what is behind it.
    float light = (1.0 - texture(mask, place).r) * (1.0 + 12.0 * pow(dot(c.rgb, vec3(0.2126, 0.7152, 0.0722)), 6.0));
    sum += c * light;
    whole += light;
  }
  color = sum / whole;
}`

const behindText = `${passFront}
uniform sampler2D mask; uniform sampler2D behind; uniform float intensity;
void main() { color = mix(texture(image, uv), texture(behind, uv), (1.0 - texture(mask, uv).r) * intensity); }`

export type BokehShape = (typeof bokehShapes)[number]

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

/** Draws pictures out of pictures. A step that would change nothing, or that the card refuses, answers what it got. */
export class Passes {
  constructor(readonly gpu: Gpu) {}

  /** Replaces a layer by what `make` draws from it. */
  #next(from: Layer, keep: Layer | null, make: () => Layer | null): Layer {
    const made = make()
    if (!made) return from
    if (from !== keep) this.gpu.release(from)
    return made
  }

  kernel(
    from: Layer,
    source: Layer,
    text: string,
    values: { intensity: number; table?: WebGLTexture },
    frame = wholeOf(from),
  ): Layer {
    const { width, height } = from
    const uniforms = {
      inputImage: from,
      kernelFrame: [frame.x, frame.y, frame.width, frame.height],
      uResX: frame.width,
      uResY: frame.height,
      uTime: 0,
      uIntensity: values.intensity,
    }
    const all = values.table ? { ...uniforms, uLut: { table: values.table } } : uniforms
    return this.#next(from, source, () => this.gpu.draw(text, all, width, height))
  }

  tune(from: Layer, source: Layer, tune: Tune, frame = wholeOf(from)): Layer {
    const { width, height } = from
    const { blur = 0, sharpness = 0, vignette = 0, ...colors } = tune
    let layer = from
    if (vignette !== 0 || Object.values(colors).some((value) => value !== 0)) {
      const [red, green, blue] = tuneMatrix(colors)
      const place = [frame.x, frame.y, frame.width, frame.height]
      const uniforms = { image: layer, red, green, blue, vignette: vignette / 50, frame: place }
      layer = this.#next(layer, source, () => this.gpu.draw(tuneText, uniforms, width, height))
    }
    if (sharpness > 0) {
      const soft = this.blurred(layer, longerSide(frame) * sharpShare)
      const uniforms = { image: layer, soft, amount: sharpness / 40 }
      layer = this.#next(layer, source, () => this.gpu.draw(sharpenText, uniforms, width, height))
      this.gpu.release(soft)
    }
    if (blur > 0) {
      const soft = this.blurred(layer, (blur / 100) * longerSide(frame) * softShare)
      layer = this.#next(layer, source, () => this.gpu.draw(copyText, { image: soft }, width, height))
      this.gpu.release(soft)
    }
    return layer
  }

  /**
   * A layer of its own with a Gaussian blur. A wide one is made on a smaller copy and stays as small: nobody sees the
   * difference.
   */
  blurred(from: Layer, deviation: number): Layer {
    const { gpu } = this
    const scale = Math.min(1, largestDeviation / deviation)
    const [width, height] = [Math.max(1, Math.round(from.width * scale)), Math.max(1, Math.round(from.height * scale))]
    const small = this.#reduced(from, width, height)
    const half = gpu.draw(
      blurText,
      { image: small, step: [1 / width, 0], deviation: deviation * scale },
      width,
      height,
    )!
    if (small !== from) gpu.release(small)
    const whole = gpu.draw(
      blurText,
      { image: half, step: [0, 1 / height], deviation: deviation * scale },
      width,
      height,
    )!
    gpu.release(half)
    return whole
  }

  /** Halved step by step: one big step would read a few pixels only and leave out those between them. */
  #reduced(from: Layer, width: number, height: number): Layer {
    let layer = from
    while (layer.width > width || layer.height > height) {
      const half = [Math.max(width, Math.ceil(layer.width / 2)), Math.max(height, Math.ceil(layer.height / 2))] as const
      layer = this.#next(layer, from, () => this.gpu.draw(copyText, { image: layer }, ...half))
    }
    return layer
  }

  /** Blurs what the mask leaves out. A radius of 100 is a twentieth of the longer side. */
  bokeh(
    from: Layer,
    source: Layer,
    mask: Layer,
    bokeh: { shape: BokehShape; radius: number; intensity: number },
  ): Layer {
    const { width, height } = from
    const reach = ((bokeh.radius / 100) * Math.max(width, height)) / 20
    const opening = openingPoints(bokeh.shape)
    const gathered = this.gpu.draw(
      gatherText,
      { image: from, mask, opening, reach: [reach / width, reach / height] },
      width,
      height,
    )!
    // Between the points of the opening a small light would show as grain.
    const behind = this.blurred(gathered, reach / 10)
    this.gpu.release(gathered)
    const uniforms = { image: from, mask, behind, intensity: bokeh.intensity }
    const layer = this.#next(from, source, () => this.gpu.draw(behindText, uniforms, width, height))
    this.gpu.release(behind)
    return layer
  }
}
