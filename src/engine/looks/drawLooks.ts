import { type Layer, passFront } from '@/engine/gpu/gpu'
import { type Frame, type Passes, type Size, wholeOf } from '@/engine/gpu/passes'
import { bent } from '@/engine/looks/bend'
import { blurredBackground, reachOfBokeh } from '@/engine/looks/bokeh'
import { framed } from '@/engine/looks/camera/frames'
import { leakText, leakUniforms } from '@/engine/looks/camera/leak'
import type { LastLight } from '@/engine/looks/camera/light'
import { noiseTile } from '@/engine/looks/camera/noise'
import { takenWith } from '@/engine/looks/camera/takenWith'
import { farthestMove, gridOf } from '@/engine/looks/grid'
import { filesOf } from '@/engine/looks/lookFiles'
import type { Leak, Looks, Tune } from '@/engine/looks/looks'
import { type Planes, planesText, planesUniforms } from '@/engine/looks/planes'
import { reachOfTune, sharpened, softened, tuneText, tuneUniforms } from '@/engine/looks/tune'
import { PlatformError } from '@/platform/errors'

/** The moment and the part of a picture that is drawn. */
export interface LooksFrame extends Frame {
  /** Counted from where the looks begin: what moves depends on this alone. A photo stands at 0. */
  readonly seconds?: number
  /** Where people stand in the whole picture, white on black; absent while nobody knows. */
  readonly people?: Layer | null
  /** Of frames that come one after the other, to be handed on from each to the next. */
  readonly lastLight?: LastLight
}

/** Reads the files that a record names and makes its effect ready. What was read stays for the next frames. */
export const loadLooks = (passes: Passes, looks: Looks): Promise<void> => filesOf(passes).load(looks)

/**
 * Draws a picture as the record says: the live preview, a tile of a whole photo, a frame of a film or of the camera. What
 * `loadLooks` has not brought yet, or could not, is left out. Answers `source` itself when nothing changes it, else a layer
 * that the caller releases; the source stays.
 */
export function drawLooks(
  passes: Passes,
  source: Layer | Planes,
  looks: Looks,
  frame: LooksFrame = wholeOf(source),
): Layer {
  const files = filesOf(passes)
  const { taken, table, effect, tune = {}, leak, bokeh, moves = [], apart } = looks
  const { seconds, people } = frame
  const kernel = effect && effect.strength > 0 ? files.kernel(effect) : null
  const lut = table && table.strength > 0 ? files.table(table) : null
  const film = taken && files.table({ path: taken.table })
  const plain = { lut: null, strength: 0, tune: {} }
  const mapped = { ...plain, lut, strength: table?.strength ?? 0 }
  const last = { tune, leak: leak && leak.strength > 0 ? leak : undefined }

  let layer = coloured(passes, source, film ? plain : kernel ? mapped : { ...mapped, ...last }, frame)
  const next = (made: Layer | null) => {
    if (!made || made === layer) return
    if (layer !== source) passes.gpu.release(layer)
    layer = made
  }
  if (film) {
    next(takenWith(passes, layer, taken, film, frame))
    next(coloured(passes, layer, kernel ? mapped : { ...mapped, ...last }, frame))
  }
  if (kernel) {
    next(passes.kernel(layer, kernel, { intensity: effect!.strength, seconds, people }, frame))
    next(coloured(passes, layer, { ...plain, ...last }, frame))
  }
  if (tune.sharpness) next(sharpened(passes, layer, tune.sharpness, frame))
  if (tune.blur) next(softened(passes, layer, tune.blur, frame))
  const sharp = bokeh && bokeh.radius > 0 ? (bokeh.mask ? files.mask(bokeh.mask) : people) : null
  if (sharp) next(blurredBackground(passes, layer, sharp, bokeh!, frame))
  if (moves.length)
    next(bent(passes, layer, files.grid(moves, frame.width / frame.height), frame, apart && files.apart(apart)))
  if (looks.frame) next(framed(passes, layer, looks.frame, 'inside'))
  return layer
}

/** How far around a pixel the looks reach, as a share of the longer side: so much a tile needs around it. */
export function reachOfLooks({ taken, effect, tune, bokeh, moves = [] }: Looks, { width, height }: Size): number {
  return (
    // A lamp shines over all of it.
    (taken ? 1 : 0) +
    // An effect may look anywhere.
    (effect && effect.strength > 0 ? 1 : 0) +
    (tune ? reachOfTune(tune) : 0) +
    (bokeh ? reachOfBokeh(bokeh.radius) : 0) +
    (moves.length ? farthestMove(gridOf(moves, width / height)) : 0)
  )
}

interface Colours {
  readonly lut: WebGLTexture | null
  readonly strength: number
  readonly tune: Tune
  readonly leak?: Leak
}

const layerText = `
vec4 sourceAt() {
  vec4 c = texture(image, uv);
  return c.a > 0.0 ? vec4(c.rgb / c.a, c.a) : c;
}`
const tableText = `
uniform sampler3D lut; uniform float strength;
vec3 mapped(vec3 c) {  // texel centres, so that an identity table changes nothing
  float steps = float(textureSize(lut, 0).x);
  return mix(c, texture(lut, (c * (steps - 1.0) + 0.5) / steps).rgb, strength);
}`

/** All that changes each pixel's colour by itself, in one pass: without a graphics card a second one costs as much again. */
function coloured(passes: Passes, source: Layer | Planes, { lut, strength, tune, leak }: Colours, frame: Frame): Layer {
  const tuning = tuneUniforms(tune)
  const planes = 'planes' in source ? source : null
  if (!planes && !lut && !tuning && !leak) return source as Layer
  const { width, height } = source
  const text = `${passFront}
precision highp sampler3D;
uniform vec4 frame; uniform vec2 size;
${planes ? planesText(planes) : layerText}
${lut ? tableText : ''}
${tuning ? tuneText : ''}
${leak ? leakText : ''}
void main() {
  vec4 c = sourceAt();
  c.rgb = clamp(c.rgb, 0.0, 1.0);
  ${lut ? 'c.rgb = mapped(c.rgb);' : ''}
  ${tuning ? 'c.rgb = tuned(c.rgb, frame.xy + uv * size);' : ''}
  ${leak ? 'c.rgb = leaked(c.rgb, frame.xy + uv * size);' : ''}
  color = vec4(c.rgb * c.a, c.a);
}`
  const uniforms = {
    frame: [frame.x, frame.y, frame.width, frame.height],
    size: [width, height],
    ...(planes ? planesUniforms(planes) : { image: source as Layer }),
    ...(lut && { lut: { table: lut }, strength }),
    ...tuning,
    ...(leak && { ...leakUniforms(leak, frame), chances: noiseTile(passes.gpu) }),
  }
  const layer = passes.gpu.draw(text, uniforms, width, height)
  if (!layer) throw new PlatformError('failed', 'The graphics card could not draw the colours')
  return layer
}
