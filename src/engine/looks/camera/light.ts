import { type Layer, passFront } from '@/engine/gpu/gpu'
import { longerSide, type Passes, type Size } from '@/engine/gpu/passes'
import { type OldCamera, oldCameras } from '@/engine/looks/camera/cameras'
import { boxNumbers } from '@/engine/looks/camera/leak'
import type { Taken } from '@/engine/looks/looks'

/** Light that spreads needs no more pixels than these, and what only gets darker towards the corners still fewer. */
const lightSide = 256
const shadeSide = 160

/** Places are in pixels of the whole picture, of which `frame` has the size. */
export const front = `${passFront}
precision highp sampler3D;
uniform vec4 frame; uniform vec2 size;
float lightOf(vec3 c) { return dot(c, vec3(0.2126, 0.7152, 0.0722)); }
// Near enough to the curve of a screen, and far cheaper at each pixel of each frame.
vec3 toLight(vec3 c) { return c * c; }
vec3 toSignal(vec3 c) { return sqrt(clamp(c, 0.0, 1.0)); }
float fromMiddle(vec2 place) { return length(place - 0.5 * frame.zw) / (0.5 * length(frame.zw)); }`

/**
 * What shines: far brighter than a photo can show it. Light is kept as a screen would show it: so eight bits are enough, which
 * are read far faster than halves without a graphics card.
 */
const lampsText = `${passFront}
void main() {
  vec3 c = texture(image, uv).rgb;
  color = vec4(c * sqrt(smoothstep(0.45, 0.95, dot(c * c, vec3(0.2126, 0.7152, 0.0722)))), 1.0);
}`

/** What is as soft as this many pixels needs no more of them. */
export const spreadPixels = 0.8
/** Beyond it a smaller copy is spread: the looks would be too many. */
const widestSpread = 14

/**
 * Light that spreads, in one pass: looks between pixels, as far as they matter. `shares` says how much each row and column
 * counts. It spreads as what it is, not as a screen shows it.
 */
const spreadText = `${passFront}
uniform vec2 step; uniform float shares[${2 * widestSpread}]; uniform int looks;
void main() {
  vec4 sum = vec4(0.0); vec2 start = uv - float(looks - 1) * step;
  for (int y = 0; y < looks; y++) for (int x = 0; x < looks; x++) {
    vec4 c = texture(image, start + 2.0 * vec2(x, y) * step);
    sum += shares[x] * shares[y] * c * c;
  }
  color = sqrt(sum);
}`

function sharesOf(deviation: number): number[] {
  const looks = Math.max(2, Math.ceil(2 * deviation))
  const weights = Array.from({ length: looks }, (_, at) => Math.exp(-0.5 * ((2 * at - looks + 1) / deviation) ** 2))
  const whole = weights.reduce((sum, weight) => sum + weight)
  return weights.map((weight) => weight / whole)
}

/** The mean of a picture, in one pixel. */
const meanText = `${passFront}
void main() {
  vec3 sum = vec3(0.0);
  for (int at = 0; at < 256; at++) sum += texture(image, (vec2(at % 16, at / 16) + 0.5) / 16.0).rgb;
  color = vec4(sum / 256.0, 1.0);
}`

/** How much brighter than by night the scene is. */
const dayText = 'float day = 1.25 * lightOf(toLight(texelFetch(scene, ivec2(0), 0).rgb));'

/** The most stops by which a flash lights somebody. */
export const mostFlash = 3

/** The weakest light that the shade below can hold. */
export const leastShade = 1 / 8

/**
 * What changes slowly from place to place, once for many pixels: how much a place belongs to a face, with what is around it
 * and without; who stands in the light of a flash, which are faces and what is below them, or without a face the middle; and
 * how much light is left there.
 */
const shadeText = (camera: OldCamera): string => `${front}
uniform vec4 faces[8]; uniform float faceCount; uniform float vignette; uniform float flash; uniform sampler2D scene;
void main() {
  vec2 place = frame.xy + uv * size; vec2 at = place / frame.zw;
  vec2 rest = vec2(1.0); float dark = 1.0;
  for (int n = 0; n < 8; n++) {
    if (float(n) >= max(1.0, faceCount)) break;
    vec4 face = faceCount > 0.5 ? faces[n] : vec4(0.35, 0.25, 0.3, 0.35);
    if (faceCount > 0.5) rest *= smoothstep(vec2(0.55, 0.36), vec2(1.1, 0.66), vec2(length((at - face.xy) / face.zw - 0.5)));
    vec2 away = (at - face.xy - 0.5 * face.zw) / (face.zw * vec2(2.4, at.y > face.y + 0.5 * face.w ? 7.0 : 2.0));
    dark *= 1.0 - exp(-dot(away, away));
  }
  vec2 faced = 1.0 - rest;
  float stops = vignette * smoothstep(0.25, 1.1, fromMiddle(place)) * (1.0 - 0.6 * faced.x);
  float near = 0.0;
  ${
    camera.flash
      ? `${dayText}
  float seen = flash * (1.0 - 0.7 * smoothstep(0.05, 0.18, day));
  near = seen * (1.0 - dark) / ${mostFlash.toFixed(1)}; stops += 0.9 * seen * dark;`
      : ''
  }
  color = vec4(faced, near, max(0.0, (exp2(-stops) - ${leastShade}) / ${1 - leastShade}));
}`

/** The light that lamps add around them. It is as small as what it is made of. */
const spilledText = ({ glow, halo }: OldCamera): string => `${front}
uniform sampler2D wide; uniform sampler2D close; uniform sampler2D around; uniform sampler2D scene;
uniform float glow; uniform vec4 halo;
void main() {
  vec3 more = vec3(0.0);
  ${glow ? 'more += glow * toLight(texture(wide, uv).rgb);' : ''}
  ${
    halo
      ? `${dayText}
  // A wide white sky is no lamp: only what stands out from dark surroundings burns through.
  float near = lightOf(toLight(texture(around, uv).rgb));
  float burnt = max(0.0, lightOf(toLight(texture(close, uv).rgb)) - 0.8 * near) * (1.0 - 0.8 * smoothstep(0.05, 0.3, near));
  more += 2.0 * halo.w * (1.0 - 0.75 * smoothstep(0.06, 0.22, day)) * burnt * halo.rgb;`
      : ''
  }
  color = vec4(toSignal(1.0 - exp(-more)), 1.0);
}`

/** What a picture's faces and lamps do to the light in it. */
interface Light {
  readonly shade: Layer
  /** What lamps add, where the camera shows that. */
  readonly spilled: Layer | null
}

/**
 * The light of the last frame, for whoever draws one after the other: it is soft and changes slowly, so that every other
 * frame can do with that of the frame before.
 */
export interface LastLight {
  made?: { readonly light: Light; readonly name: string }
}

/** Answers the light and how to let go of it. */
export function lightIn(passes: Passes, source: Layer, taken: Taken, last?: LastLight): readonly [Light, () => void] {
  const { gpu } = passes
  const free = ({ shade, spilled }: Light) => {
    gpu.release(shade)
    if (spilled) gpu.release(spilled)
  }
  const name = `${taken.camera} ${source.width} ${source.height}`
  const before = last?.made
  if (last) last.made = undefined
  if (before?.name === name) return [before.light, () => free(before.light)]
  if (before) free(before.light)
  const light = madeLight(passes, source, taken)
  if (!last) return [light, () => free(light)]
  last.made = { light, name }
  return [light, () => {}]
}

function madeLight(passes: Passes, source: Layer, taken: Taken): Light {
  const { gpu } = passes
  const { width, height } = source
  const camera = oldCameras[taken.camera]
  const { vignette = 0, flash = 0, glow, halo } = camera
  const small = glow || halo || flash ? passes.reduced(source, ...within(source, lightSide)) : null
  const scene = flash || halo ? gpu.draw(meanText, { image: small! }, 1, 1)! : null
  const { faces = [] } = taken
  const uniforms = {
    frame: [0, 0, width, height],
    size: [width, height],
    ...(scene && { scene }),
    vignette,
    flash,
    faces: boxNumbers(faces),
    faceCount: Math.min(8, faces.length),
  }
  const shade = gpu.draw(shadeText(camera), uniforms, ...within(source, shadeSide))!
  const spilled = glow || halo ? spilledLight(passes, camera, small!, scene) : null
  for (const layer of [small, scene]) if (layer && layer !== source) gpu.release(layer)
  return { shade, spilled }
}

function spilledLight(passes: Passes, camera: OldCamera, small: Layer, scene: Layer | null): Layer {
  const { glow, halo } = camera
  const { gpu } = passes
  const { width, height } = small
  const lamps = gpu.draw(lampsText, { image: small }, width, height)!
  const spread = (share: number) => spreadOut(passes, lamps, share * longerSide(lamps))
  const [close, wide, around] = [halo && spread(halo.width), glow && spread(glow.width), halo && spread(0.05)]
  const layers = { ...(close && { close }), ...(wide && { wide }), ...(around && { around }) }
  const uniforms = {
    frame: [0, 0, width, height],
    size: [width, height],
    ...layers,
    ...(scene && { scene }),
    ...(glow && { glow: glow.amount }),
    ...(halo && { halo: [...halo.colour, halo.amount] }),
  }
  // As soft as the sharpest of them.
  const { width: across, height: down } = close ?? wide!
  const light = gpu.draw(spilledText(camera), uniforms, across, down)!
  for (const layer of [lamps, ...Object.values(layers)]) gpu.release(layer)
  return light
}

/** Light around lamps, for every frame of a camera: one pass, on as few pixels as it needs. */
function spreadOut(passes: Passes, layer: Layer, deviation: number): Layer {
  const first = Math.min(1, widestSpread / deviation)
  const image = passes.reduced(layer, ...sized(layer, first))
  const own = Math.max(0.6, deviation * first)
  const shares = sharesOf(own)
  // Two looks are a blur as wide as they are apart.
  const step = shares.length === 2 ? own : 1
  const uniforms = { image, step: [step / image.width, step / image.height], shares, looks: shares.length }
  const spread = passes.gpu.draw(spreadText, uniforms, ...sized(layer, Math.min(1, spreadPixels / deviation)))!
  if (image !== layer) passes.gpu.release(image)
  return spread
}

export const sized = ({ width, height }: Size, scale: number) =>
  [Math.ceil(width * scale), Math.ceil(height * scale)] as const

export function within(size: Size, most: number): [number, number] {
  const scale = Math.min(1, most / longerSide(size))
  return [Math.max(1, Math.round(size.width * scale)), Math.max(1, Math.round(size.height * scale))]
}
