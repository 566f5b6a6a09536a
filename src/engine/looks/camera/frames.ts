import { type Gpu, type Layer, passFront } from '@/engine/gpu/gpu'
import { longerSide, type Passes, type Size } from '@/engine/gpu/passes'
import type { FrameStyle } from '@/engine/looks/camera/cameras'
import { noiseText, noiseTile } from '@/engine/looks/camera/noise'

interface Frame {
  /** Top, right, bottom, left, and the corners of the opening: shares of the picture's longer side. */
  readonly margins: readonly [number, number, number, number]
  readonly round: number
  readonly colour: readonly [number, number, number]
  /** How far its edge wanders, and how rough its paper is. */
  readonly rough?: number
  readonly paper?: number
}

const frames: Readonly<Record<FrameStyle, Frame>> = {
  instant: { margins: [0.05, 0.045, 0.17, 0.045], round: 0.004, colour: [0.953, 0.941, 0.91], paper: 0.012 },
  print: { margins: [0.028, 0.028, 0.028, 0.028], round: 0, colour: [0.937, 0.902, 0.824], paper: 0.03 },
  deckle: { margins: [0.035, 0.035, 0.035, 0.035], round: 0, colour: [0.945, 0.922, 0.871], rough: 0.006, paper: 0.03 },
  slide: { margins: [0.012, 0.012, 0.012, 0.012], round: 0.016, colour: [0.027, 0.024, 0.027] },
  gate: { margins: [0.012, 0.02, 0.012, 0.02], round: 0.03, colour: [0.043, 0.031, 0.024], rough: 0.001 },
}

const frameText = `${passFront}
uniform vec2 whole; uniform vec4 opening; uniform vec4 ground; uniform vec2 edges; uniform vec2 inner; uniform vec2 start;
${noiseText}
void main() {
  vec2 place = uv * whole; float side = max(inner.x, inner.y);
  vec2 middle = opening.xy + 0.5 * opening.zw; float round = edges.x * side;
  vec2 off = abs(place - middle) - 0.5 * opening.zw + round;
  float away = length(max(off, 0.0)) + min(max(off.x, off.y), 0.0) - round;
  vec4 c = texture(image, (place - start) / inner);
  // Within the opening there is nothing to draw.
  if (away < -1.0 - 2.0 * edges.y * side) { color = c; return; }
  vec3 paper = ground.rgb * (1.0 + ground.a * noiseAt(place / side * 420.0).g + 0.5 * ground.a * noiseAt(place / side * 9.0).r);
  // The paper of a card is pressed down along the picture.
  if (ground.a > 0.0) paper *= 1.0 - 0.10 * exp(-max(away, 0.0) / (0.0022 * side));
  // What was torn shows white fibres at its outer edge.
  float outer = min(min(place.x, place.y), min(whole.x - place.x, whole.y - place.y));
  if (edges.y > 0.002) paper *= 1.0 - 0.16 * smoothstep(edges.y * side * (0.55 + 0.45 * noiseAt(place / side * 60.0).b), 0.0, outer);
  else away += edges.y * side * noiseAt(place / side * 90.0).b;
  color = mix(vec4(paper, 1.0), c, clamp(0.5 - away, 0.0, 1.0));
}`

/** How large a picture is with its frame around it, and where it stands there. */
export function framedSize(
  { width, height }: Size,
  style: FrameStyle,
): Size & { readonly x: number; readonly y: number } {
  const [top, right, bottom, left] = frames[style].margins.map((share) =>
    Math.round(share * Math.max(width, height)),
  ) as [number, number, number, number]
  return { width: width + left + right, height: height + top + bottom, x: left, y: top }
}

/** A picture in a frame that is drawn already. */
const laidText = `${passFront}
uniform sampler2D mount; uniform vec2 whole; uniform vec2 inner; uniform vec2 start;
void main() {
  vec4 over = texture(mount, uv);
  color = over + (1.0 - over.a) * texture(image, (uv * whole - start) / inner);
}`

/** Around the picture, or inside where the size must stay. */
type Lies = 'inside' | 'around'

function placed(passes: Passes, image: Size, style: FrameStyle, lies: Lies) {
  const { margins, round, colour, rough = 0, paper = 0 } = frames[style]
  const around = framedSize(image, style)
  const side = longerSide(image)
  const [top, right, bottom, left] = margins.map((share) => share * side) as [number, number, number, number]
  const isInside = lies === 'inside'
  const { width, height } = isInside ? image : around
  return {
    width,
    height,
    uniforms: {
      whole: [width, height],
      opening: isInside
        ? [left, top, image.width - left - right, image.height - top - bottom]
        : [around.x, around.y, image.width, image.height],
      ground: [...colour, paper],
      edges: [round, rough],
      inner: [image.width, image.height],
      start: isInside ? [0, 0] : [around.x, around.y],
      chances: noiseTile(passes.gpu),
    },
  }
}

/** Larger ones belong to a single photo. */
const mostKept = 4_000_000
const kept = new WeakMap<Passes, { readonly name: string; readonly mount: Layer }>()

/** What draws a picture into its frame. Frames stay as they are while pictures move: one is kept, with nothing in it. */
function framing(passes: Passes, image: Layer, style: FrameStyle, lies: Lies): Parameters<Gpu['draw']> {
  const { gpu } = passes
  const { width, height, uniforms } = placed(passes, image, style, lies)
  if (width * height > mostKept) return [frameText, { image, ...uniforms }, width, height]
  const name = `${style} ${lies} ${image.width} ${image.height}`
  let last = kept.get(passes)
  if (last?.name !== name) {
    if (last) gpu.release(last.mount)
    const nothing = gpu.blank(1, 1, [0, 0, 0, 0])
    last = { name, mount: gpu.draw(frameText, { image: nothing, ...uniforms }, width, height)! }
    gpu.release(nothing)
    kept.set(passes, last)
  }
  return [laidText, { image, mount: last.mount, ...uniforms }, width, height]
}

/** Puts a picture into its frame. */
export const framed = (passes: Passes, image: Layer, style: FrameStyle, lies: Lies): Layer | null =>
  passes.gpu.draw(...framing(passes, image, style, lies))

/** The same around a picture, on the canvas itself. */
export const showFramed = (passes: Passes, image: Layer, style: FrameStyle): boolean =>
  passes.gpu.showDrawn(...framing(passes, image, style, 'around'))
