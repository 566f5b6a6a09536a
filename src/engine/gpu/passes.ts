import type { Params } from '@/engine/compositor/types'
import { type Gpu, type Layer, passFront } from '@/engine/gpu/gpu'
import { looksSoft } from '@/engine/gpu/kernelText'
import { tuneMatrix } from '@/engine/gpu/tune'
import type { bokehShapes } from '@/engine/vision/codes'
import { PlatformError } from '@/platform/errors'

/** The place of a layer in its picture, and the picture's size: all in pixels. */
export interface Frame {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

type Size = { readonly width: number; readonly height: number }

const wholeOf = ({ width, height }: Layer): Frame => ({ x: 0, y: 0, width, height })

/** The whole of a picture's adjustments; those that are absent or 0 change nothing. */
export type Tune = Params & { vignette?: number }

/** Where white becomes brighter than white, light parts lean towards it from here on: cut off, faces would lose their features. */
const shoulder = 0.75

const tuneText = `${passFront}
uniform vec3 red; uniform vec3 green; uniform vec3 blue; uniform float light; uniform float contrast; uniform float vignette;
uniform vec4 frame;
vec3 curved(vec3 c, float steep) { return c * steep / (1.0 + c * (steep - 1.0)); }
vec3 leaning(vec3 c, vec3 white) {
  vec3 room = max(white, 1.0) - ${shoulder};
  vec3 above = clamp((c - ${shoulder}) / room, 0.0, 1.0);
  return mix(c, 1.0 - ${1 - shoulder} * pow(1.0 - above, room / ${1 - shoulder}), step(${shoulder}, c));
}
void main() {
  vec4 c = texture(image, uv);
  vec3 own = clamp(c.a > 0.0 ? c.rgb / c.a : c.rgb, 0.0, 1.0);
  // Halfway between a curve for each channel, which turns hues, and one for all, which leaves strong colours dark.
  vec3 most = vec3(max(max(own.r, own.g), max(own.b, 0.001)));
  vec3 away = curved(own, light) + own * curved(most, light) / most - 1.0;
  mat3 colours = transpose(mat3(red, green, blue));
  vec3 tuned = colours * (0.5 + 0.5 * sign(away) * curved(abs(away), contrast));
  tuned = clamp(leaning(tuned, colours * vec3(1.0)), 0.0, 1.0);
  vec2 place = frame.xy + uv * vec2(textureSize(image, 0)) - frame.zw * 0.5;
  float edge = smoothstep(0.35, 1.05, length(place) / length(frame.zw * 0.5));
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
const longerSide = ({ width, height }: Size): number => Math.max(width, height)

/** How far around a pixel a tune looks, as a share of the longer side. */
export const reachOfTune = ({ blur = 0, sharpness = 0 }: Tune): number =>
  blurReach * ((sharpness > 0 ? sharpShare : 0) + (blur / 100) * softShare)

const sharpenText = `${passFront}
uniform sampler2D soft; uniform float amount;
void main() {
  vec4 c = texture(image, uv);
  color = vec4(clamp(c.rgb + amount * (c.rgb - texture(soft, uv).rgb), 0.0, c.a), c.a);
}`

/** What effects see as the picture out of focus, as a share of the longer side. */
const softKernelShare = 1 / 90

/** Reads between pixels without softening: on a pixel it gives exactly that pixel. `at` is in pixels of `image`. */
const sharpText = `
vec4 sharpAt(vec2 at) {
  vec2 size = vec2(textureSize(image, 0));
  vec2 pixel = floor(at - 0.5) + 0.5; vec2 f = at - pixel;
  vec2 w0 = f * (-0.5 + f * (1.0 - 0.5 * f)); vec2 w1 = 1.0 + f * f * (1.5 * f - 2.5);
  vec2 w2 = f * (0.5 + f * (2.0 - 1.5 * f)); vec2 w3 = f * f * (0.5 * f - 0.5);
  vec2 near = w1 + w2; vec2 low = (pixel - 1.0) / size; vec2 middle = (pixel + w2 / near) / size; vec2 high = (pixel + 2.0) / size;
  vec4 c = near.y * (w0.x * texture(image, vec2(low.x, middle.y)) + near.x * texture(image, middle) + w3.x * texture(image, vec2(high.x, middle.y)))
    + w0.y * (w0.x * texture(image, low) + near.x * texture(image, vec2(middle.x, low.y)) + w3.x * texture(image, vec2(high.x, low.y)))
    + w3.y * (w0.x * texture(image, vec2(low.x, high.y)) + near.x * texture(image, vec2(middle.x, high.y)) + w3.x * texture(image, high));
  c.a = clamp(c.a, 0.0, 1.0);
  return vec4(clamp(c.rgb, 0.0, c.a), c.a);
}`

/** Each place shows what lies as far away as the grid says, in shares of the longer side. */
const warpText = `${passFront}
uniform sampler2D moves; uniform vec4 frame;
${sharpText}
vec2 moveAt(vec2 place) {
  vec2 last = vec2(textureSize(moves, 0) - 1);
  vec2 at = clamp(place, 0.0, 1.0) * last; ivec2 low = ivec2(at); ivec2 high = min(low + 1, ivec2(last)); vec2 f = at - vec2(low);
  return mix(mix(texelFetch(moves, low, 0).rg, texelFetch(moves, ivec2(high.x, low.y), 0).rg, f.x),
    mix(texelFetch(moves, ivec2(low.x, high.y), 0).rg, texelFetch(moves, high, 0).rg, f.x), f.y);
}
void main() {
  vec2 at = uv * vec2(textureSize(image, 0));
  vec2 move = moveAt((frame.xy + at) / frame.zw) * max(frame.z, frame.w);
  color = move == vec2(0.0) ? texture(image, uv) : sharpAt(at + move);
}`

/** Over so long a move, as a share of the longer side, the picture without people comes in. */
const softMove = 0.003

/** The same where only people move: `behind` is the picture without them, `cover` tells where that is needed. */
const apartText = `${warpText.slice(0, warpText.indexOf('void main'))}
uniform sampler2D people; uniform sampler2D cover; uniform sampler2D behind;
vec4 behindAt(vec2 at, float needed) {
  vec2 place = (frame.xy + at) / frame.zw;
  return mix(sharpAt(at), texture(behind, place), smoothstep(0.02, 0.12, texture(cover, place).r) * needed);
}
void main() {
  vec2 at = uv * vec2(textureSize(image, 0));
  vec2 move = moveAt((frame.xy + at) / frame.zw);
  if (move == vec2(0.0)) { color = texture(image, uv); return; }
  vec2 from = at + move * max(frame.z, frame.w);
  // Where the picture begins to move, what was drawn behind people must not end in an edge.
  float needed = smoothstep(0.0, ${softMove}, length(move));
  float person = texture(people, (frame.xy + from) / frame.zw).r;
  vec4 c = sharpAt(from);
  vec4 rest = behindAt(at, needed);
  // At a soft edge what was behind it is exchanged. Beyond it nothing may follow, or lines would leave shadows.
  vec3 edge = clamp(c.rgb + (1.0 - person) * (rest - behindAt(from, needed)).rgb, 0.0, c.a);
  color = mix(rest, vec4(edge, c.a), smoothstep(0.03, 0.35, person));
}`

/** People in white on black, and the picture without them; both may be smaller than the picture. */
export interface Apart {
  readonly people: Blob
  readonly behind: Blob
}

interface ApartLayers {
  readonly people: Layer
  readonly cover: Layer
  readonly behind: Layer
}

/** How far loose hair and soft edges stand off people, as a share of the longer side. */
const coverShare = 0.012

/** Shows a turned and mirrored part of the picture. */
const turnText = `${passFront}
uniform vec2 start; uniform vec2 across; uniform vec2 down; uniform vec2 size;
${sharpText}
void main() { color = sharpAt(start + uv.x * size.x * across + uv.y * size.y * down); }`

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
uniform sampler2D mask; uniform vec4 part; uniform sampler2D behind; uniform float intensity;
void main() {
  float away = (1.0 - texture(mask, part.xy + uv * part.zw).r) * intensity;
  color = mix(texture(image, uv), texture(behind, uv), away);
}`

/** How far around a pixel the blurred background looks, as a share of the longer side. */
export const reachOfBokeh = (radius: number): number => (radius / 100) * bokehShare * 2.6
const bokehShare = 1 / 20

export interface Bokeh {
  readonly shape: BokehShape
  readonly radius: number
  readonly intensity: number
}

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
    values: { intensity: number; seconds?: number; table?: WebGLTexture; people?: Layer | null },
    frame = wholeOf(from),
  ): Layer {
    const { width, height } = from
    const uniforms = {
      inputImage: from,
      kernelFrame: [frame.x, frame.y, frame.width, frame.height],
      uResX: frame.width,
      uResY: frame.height,
      uTime: values.seconds ?? 0,
      uIntensity: values.intensity,
      peopleKnown: values.people ? 1 : 0,
      ...(values.people && { personImage: values.people }),
    }
    const soft = looksSoft(text) ? this.blurred(from, longerSide(frame) * softKernelShare) : null
    const all = {
      ...uniforms,
      ...(values.table && { uLut: { table: values.table } }),
      ...(soft && { softImage: soft }),
    }
    const layer = this.#next(from, source, () => this.gpu.draw(text, all, width, height))
    if (soft) this.gpu.release(soft)
    return layer
  }

  tune(from: Layer, source: Layer, tune: Tune, frame = wholeOf(from)): Layer {
    const { width, height } = from
    const { blur = 0, sharpness = 0, ...colors } = tune
    let layer = from
    if (Object.values(colors).some((value) => value !== 0)) {
      const { brightness = 0, contrast = 0, vignette = 0 } = colors
      const [red, green, blue] = tuneMatrix(colors)
      const place = [frame.x, frame.y, frame.width, frame.height]
      const uniforms = {
        ...{ image: layer, red, green, blue, vignette: vignette / 50, frame: place },
        ...{ light: 2 ** (brightness / 32), contrast: 2 ** (contrast / 40) },
      }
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
  #reduced(from: Layer, width: number, height: number, text = copyText): Layer {
    let layer = from
    while (layer.width > width || layer.height > height) {
      const half = [Math.max(width, Math.ceil(layer.width / 2)), Math.max(height, Math.ceil(layer.height / 2))] as const
      layer = this.#next(layer, from, () => this.gpu.draw(text, { image: layer }, ...half))
    }
    return layer
  }

  /** Blurs what the mask leaves out. A radius of 100 is a twentieth of the longer side. */
  bokeh(from: Layer, source: Layer, mask: Layer, { shape, radius, intensity }: Bokeh, frame = wholeOf(from)): Layer {
    const { gpu } = this
    const { width, height } = from
    const reach = (radius / 100) * longerSide(frame) * bokehShare
    const scale = Math.min(1, bokehPixels / reach)
    const sized = (layer: Layer, size: Size, text?: string) =>
      this.#reduced(
        layer,
        Math.max(1, Math.round(size.width * scale)),
        Math.max(1, Math.round(size.height * scale)),
        text,
      )
    const [small, smallMask] = [sized(from, from, lightsText), sized(mask, frame)]
    const soft = this.blurred(small, (reach * scale) / 2)
    const part = [frame.x / frame.width, frame.y / frame.height, width / frame.width, height / frame.height]
    const gathered = gpu.draw(
      gatherText,
      {
        image: small,
        mask: smallMask,
        soft,
        part,
        opening: openingPoints(shape),
        reach: [reach / width, reach / height],
      },
      small.width,
      small.height,
    )!
    gpu.release(soft)
    if (small !== from) gpu.release(small)
    if (smallMask !== mask) gpu.release(smallMask)
    // Between the points of the opening a small light would show as grain.
    const behind = this.blurred(gathered, (reach * scale) / 10)
    gpu.release(gathered)
    const uniforms = { image: from, mask, part, behind, intensity }
    const layer = this.#next(from, source, () => gpu.draw(behindText, uniforms, width, height))
    gpu.release(behind)
    return layer
  }

  /** Moves the picture's parts as a grid of the whole picture says; with `apart` only people. */
  warp(from: Layer, source: Layer, moves: Layer, frame = wholeOf(from), apart?: ApartLayers | null): Layer {
    const uniforms = { image: from, moves, frame: [frame.x, frame.y, frame.width, frame.height], ...apart }
    return this.#next(from, source, () =>
      this.gpu.draw(apart ? apartText : warpText, uniforms, from.width, from.height),
    )
  }

  async uploadApart({ people, behind }: Apart): Promise<ApartLayers> {
    const [mask, rest] = (await Promise.all(
      [people, behind].map(async (picture) => {
        const bitmap = await createImageBitmap(picture, { premultiplyAlpha: 'premultiply' })
        const layer = this.gpu.upload(bitmap)
        bitmap.close()
        return layer
      }),
    )) as [Layer, Layer]
    return { people: mask, cover: this.blurred(mask, longerSide(mask) * coverShare), behind: rest }
  }

  releaseApart({ people, cover, behind }: ApartLayers): void {
    for (const layer of [people, cover, behind]) this.gpu.release(layer)
  }

  /** A part of the layer: `start` is its upper left corner there, `across` and `down` are its directions. */
  turned(from: Layer, place: Readonly<Record<'start' | 'across' | 'down', readonly number[]>>, size: Size): Layer {
    const layer = this.gpu.draw(
      turnText,
      { image: from, ...place, size: [size.width, size.height] },
      size.width,
      size.height,
    )
    if (!layer) throw new PlatformError('failed', 'The graphics card could not turn the picture')
    return layer
  }
}
