import { type Gpu, type Layer, passFront } from '@/engine/gpu/gpu'
import { looksSoft } from '@/engine/gpu/kernelText'
import { PlatformError } from '@/platform/errors'

/** The place of a layer in its picture, and the picture's size: all in pixels. */
export interface Frame {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export type Size = { readonly width: number; readonly height: number }

export const wholeOf = ({ width, height }: Size): Frame => ({ x: 0, y: 0, width, height })
export const longerSide = ({ width, height }: Size): number => Math.max(width, height)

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
export const blurReach = 3

/** What kernels see as the picture out of focus, as a share of the longer side. */
const softKernelShare = 1 / 90

/** Reads between pixels without softening: on a pixel it gives exactly that pixel. `at` is in pixels of `image`. */
export const sharpText = `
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

/** Shows a turned and mirrored part of the picture. */
const turnText = `${passFront}
uniform vec2 start; uniform vec2 across; uniform vec2 down; uniform vec2 size;
${sharpText}
void main() { color = sharpAt(start + uv.x * size.x * across + uv.y * size.y * down); }`

interface KernelValues {
  readonly intensity: number
  /** Counted from where the effect begins. */
  readonly seconds?: number
  /** Where people stand in the whole picture, for hooks. */
  readonly people?: Layer | null
}

/** Draws pictures out of pictures. Each answer is a layer of its own, which the caller releases. */
export class Passes {
  constructor(readonly gpu: Gpu) {}

  /** Null when the card refuses the kernel. */
  kernel(image: Layer, text: string, values: KernelValues, frame = wholeOf(image)): Layer | null {
    const { intensity, seconds = 0, people } = values
    const soft = looksSoft(text) ? this.blurred(image, longerSide(frame) * softKernelShare) : null
    const uniforms = {
      inputImage: image,
      kernelFrame: [frame.x, frame.y, frame.width, frame.height],
      uResX: frame.width,
      uResY: frame.height,
      uTime: seconds,
      uIntensity: intensity,
      peopleKnown: people ? 1 : 0,
      ...(people && { personImage: people }),
      ...(soft && { softImage: soft }),
    }
    const layer = this.gpu.draw(text, uniforms, image.width, image.height)
    if (soft) this.gpu.release(soft)
    return layer
  }

  /** A Gaussian blur. A wide one is made on a smaller copy and stays as small: nobody sees the difference. */
  blurred(image: Layer, deviation: number): Layer {
    const { gpu } = this
    const scale = Math.min(1, largestDeviation / deviation)
    const [width, height] = [
      Math.max(1, Math.round(image.width * scale)),
      Math.max(1, Math.round(image.height * scale)),
    ]
    const small = this.reduced(image, width, height)
    const along = (from: Layer, step: [number, number]) =>
      gpu.draw(blurText, { image: from, step, deviation: deviation * scale }, width, height)!
    const half = along(small, [1 / width, 0])
    if (small !== image) gpu.release(small)
    const whole = along(half, [0, 1 / height])
    gpu.release(half)
    return whole
  }

  /**
   * Halved step by step: one big step would read a few pixels only and leave out those between them. Answers the layer
   * itself when it is as small already.
   */
  reduced(image: Layer, width: number, height: number, text = copyText): Layer {
    let layer = image
    while (layer.width > width || layer.height > height) {
      const half = [Math.max(width, Math.ceil(layer.width / 2)), Math.max(height, Math.ceil(layer.height / 2))] as const
      const next = this.gpu.draw(text, { image: layer }, ...half)!
      if (layer !== image) this.gpu.release(layer)
      layer = next
    }
    return layer
  }

  /** A picture in another size. */
  copied(image: Layer, { width, height }: Size): Layer {
    return this.gpu.draw(copyText, { image }, width, height)!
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
