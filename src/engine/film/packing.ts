import { type Gpu, type Layer, passFront } from '@/engine/gpu/gpu'

/**
 * Encoders want brightness first, then the two colours at half the size. Four bytes share a pixel of the card, so that a
 * fifth of the bytes come back.
 */
const lightText = `${passFront}
void main() {
  ivec2 p = ivec2(gl_FragCoord.xy) * ivec2(4, 1); int last = textureSize(image, 0).x - 1;
  color = vec3(0.1826, 0.6142, 0.0620) * mat4x3(texelFetch(image, ivec2(min(p.x, last), p.y), 0).rgb,
    texelFetch(image, ivec2(min(p.x + 1, last), p.y), 0).rgb, texelFetch(image, ivec2(min(p.x + 2, last), p.y), 0).rgb,
    texelFetch(image, ivec2(min(p.x + 3, last), p.y), 0).rgb) + 0.0627;
}`
const tintText = `${passFront}
uniform vec2 size;
void main() {
  vec2 at = floor(gl_FragCoord.xy); bool second = at.y >= size.y * 0.5;
  // Between four pixels: one look brings their mean.
  vec2 p = (vec2(at.x * 8.0, (second ? at.y - size.y * 0.5 : at.y) * 2.0) + 1.0) / size; vec2 next = vec2(2.0 / size.x, 0.0);
  color = (second ? vec3(0.4392, -0.3989, -0.0403) : vec3(-0.1006, -0.3386, 0.4392)) * mat4x3(textureLod(image, p, 0.0).rgb,
    textureLod(image, p + next, 0.0).rgb, textureLod(image, p + next * 2.0, 0.0).rgb, textureLod(image, p + next * 3.0, 0.0).rgb) + 0.502;
}`

/** The colours of every frame that is written. */
const colorSpace = { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709', fullRange: false } as const

/** Turns a picture into what encoders take. The card works on it while the next frame is decoded. */
export function packed(gpu: Gpu, image: Layer): Layer[] {
  const { width, height } = image
  // Whole pixels of the card: a few columns too many, which the frame does not show.
  const eighths = Math.ceil(width / 8)
  const layers = [
    gpu.draw(lightText, { image }, eighths * 2, height)!,
    gpu.draw(tintText, { image, size: [width, height] }, eighths, height)!,
  ]
  gpu.gl.flush()
  return layers
}

/** Fetches a packed picture as a frame that is `width` wide. What was drawn after it would be waited for, too. */
export function packedFrame(gpu: Gpu, [light, tint]: Layer[], width: number, timestamp: number, duration: number) {
  const [codedWidth, height] = [light!.width * 4, light!.height]
  const data = new Uint8ClampedArray(codedWidth * height * 1.5)
  gpu.read(light!, data)
  gpu.read(tint!, data, codedWidth * height)
  for (const layer of [light!, tint!]) gpu.release(layer)
  return new VideoFrame(data, {
    format: 'I420',
    codedWidth,
    codedHeight: height,
    visibleRect: { x: 0, y: 0, width, height },
    // In microseconds.
    timestamp: Math.round(timestamp * 1e6),
    duration: Math.round(duration * 1e6),
    colorSpace,
  })
}
