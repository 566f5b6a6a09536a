import { type Layer, passFront } from '@/engine/gpu/gpu'
import { longerSide, type Passes, type Size } from '@/engine/gpu/passes'
import { type OldCamera, oldCameras } from '@/engine/looks/camera/cameras'
import { chance } from '@/engine/looks/camera/chance'
import {
  front,
  type LastLight,
  leastShade,
  lightIn,
  mostFlash,
  sized,
  spreadPixels,
  within,
} from '@/engine/looks/camera/light'
import { drawnMarks, shownDate } from '@/engine/looks/camera/marks'
import { noiseSide, noiseText, noiseTile } from '@/engine/looks/camera/noise'
import type { Taken } from '@/engine/looks/looks'

/** Film runs at this pace: grain and dust change with each of its pictures. */
const filmFps = 18
/** No larger than this are marks drawn that change all the time. */
const movingMarksSide = 1000

/** Five looks are a blur that is no wider than this many pixels. */
const widestSoft = 1.5
const softText = `${passFront}
uniform vec2 step;
void main() {
  vec2 other = vec2(step.x, -step.y);
  color = 0.2 * (texture(image, uv) + texture(image, uv + step) + texture(image, uv - step) + texture(image, uv + other) + texture(image, uv - other));
}`

/** In a face nothing gets colder or greener than it was, nor much more colourful: no table can tell dark skin from a shadow. */
const kindText = `
vec3 kind(vec3 own, vec3 made, float face) {
  float lighter = min(1.3, lightOf(made) / max(0.01, lightOf(own)));
  float colder = face * clamp((own.r - own.b) * lighter - (made.r - made.b), 0.0, 0.15);
  float greener = face * clamp(made.g - 0.5 * (made.r + made.b) - (own.g - 0.5 * (own.r + own.b)) * lighter, 0.0, 0.15);
  made = clamp(made + colder * vec3(0.45, -0.08, -0.55) + greener * vec3(0.5, -0.2, 0.5), 0.0, 1.0);
  vec3 span = vec3(max(own.r, max(own.g, own.b)) - min(own.r, min(own.g, own.b)), max(made.r, max(made.g, made.b)), min(made.r, min(made.g, made.b)));
  float kept = mix(1.0, min(1.0, (1.2 * span.x * max(1.0, lighter) + 0.02) / max(0.001, span.y - span.z)), face);
  float grey = lightOf(made);
  return grey + (made - grey) * kept;
}`

/** A second layer that lies askew hides the rows of the first. */
const coarseGrains = 'noiseAt(cell) + 0.8 * noiseAt(mat2(0.73, 0.95, -0.95, 0.73) * cell + shift.yx)'
/** Grains of hardly a pixel show no rows and no shape: one look is as good, and as strong. */
const fineGrains = `2.86 * texture(chances, cell / ${noiseSide}.0).rgb - 1.43`
const finestGrain = 1.6

/** The steps of one camera, written out: each pixel runs only through what this camera does at this size. */
function shaderOf(camera: OldCamera, side: number, isMarked: boolean): string {
  const { blur, fringe, flash, glow, halo, grain, tape, sensor, dust } = camera
  const part = (wanted: unknown, text: string) => (wanted ? text : '')
  const spills = glow || halo
  const isFine = grain !== undefined && grain.size * side < finestGrain
  return `${front}${noiseText}${kindText}
uniform float strength; uniform sampler3D lut; uniform sampler2D shade; uniform vec2 shift;
${part(blur, 'uniform sampler2D soft; uniform vec2 blur;')} ${part(fringe, 'uniform float fringe;')}
${part(spills, 'uniform sampler2D spilled;')} ${part(grain, 'uniform vec3 grain;')}
${part(tape, 'uniform sampler2D smeared; uniform vec2 lines;')} ${part(sensor, 'uniform vec2 sensor;')}
${part(isMarked, 'uniform sampler2D marks;')}
vec3 mapped(vec3 c) {
  float steps = float(textureSize(lut, 0).x);
  return texture(lut, (clamp(c, 0.0, 1.0) * (steps - 1.0) + 0.5) / steps).rgb;
}
void main() {
  vec4 source = texture(image, uv); vec4 shaded = texture(shade, uv);
  vec2 place = frame.xy + uv * size; float side = max(frame.z, frame.w);
  vec3 c = source.rgb;
  ${part(
    blur && !tape && !sensor,
    `float away = fromMiddle(place);
  float share = mix(blur.x, blur.y, smoothstep(0.35, 0.95, away) * (1.0 - 0.85 * shaded.r));
  c = mix(c, texture(soft, uv).rgb, share);`,
  )}
  ${part(
    fringe,
    `vec2 part = away * fringe * side * (place - 0.5 * frame.zw) / (0.5 * length(frame.zw)) / size;
  c.r = mix(texture(image, uv - part).r, texture(soft, uv - part).r, share);
  c.b = mix(texture(image, uv + part).b, texture(soft, uv + part).b, share);`,
  )}
  ${part(
    tape,
    `float wider = lightOf(texture(soft, uv).rgb); float bright = lightOf(c);
  vec3 tint = texture(smeared, uv - vec2(0.3 / lines.y * side / frame.z, 0.0)).rgb;
  c = bright + 0.75 * (bright - wider) + tint - lightOf(tint);`,
  )}
  ${part(sensor, 'c += clamp(lightOf(c) - lightOf(texture(soft, uv).rgb), -0.1, 0.1);')}
  vec3 light = toLight(clamp(c, 0.0, 1.0));
  // What a flash adds burns no face out: light parts gain less.
  ${part(
    flash,
    `float lit = ${mostFlash.toFixed(1)} * shaded.b * (1.0 - 0.8 * smoothstep(0.05, 0.5, lightOf(light)));
  light = 1.0 - pow(1.0 - light, vec3(exp2(lit)));`,
  )}
  light *= ${leastShade} + ${1 - leastShade} * shaded.a;
  ${part(spills, 'light = 1.0 - (1.0 - light) * (1.0 - toLight(texture(spilled, uv).rgb));')}
  vec3 exposed = toSignal(light);
  c = mapped(exposed);
  ${part(!grain || grain.colour > 0, 'if (shaded.g > 0.0) c = kind(exposed, c, shaded.g);')}
  vec2 steps = place / side;
  ${part(
    tape,
    `float line = floor(steps.y * lines.x);
  vec2 streak = 0.02 * noiseAt(vec2(steps.x * 26.0, line * 3.1) + shift).rg;
  c += 0.025 * noiseAt(vec2(steps.x * 240.0, line * 7.3) + shift).b + vec3(streak.r, 0.0, streak.g);
  // Lines show only where the picture has pixels for them.
  c *= 1.0 - 0.03 * smoothstep(1.5, 3.0, side / lines.x) * cos(steps.y * lines.x * 6.28318);`,
  )}
  ${part(
    sensor,
    `float loud = sensor.y * (1.0 - 0.75 * smoothstep(0.1, 0.7, lightOf(c)));
  vec3 blotches = noiseAt(steps * sensor.x * 0.25 + shift);
  c += loud * (0.6 * noiseAt(steps * sensor.x * 0.8 + shift).g + vec3(blotches.r, 0.0, 1.2 * blotches.b));`,
  )}
  ${part(
    grain,
    `float bright0 = clamp(lightOf(c), 0.0, 1.0); vec2 cell = steps / grain.y + shift;
  vec3 grains = ${isFine ? fineGrains : coarseGrains};
  c += grain.x * (2.6 - 0.9 * shaded.g) * sqrt(bright0) * (1.0 - bright0) * mix(vec3(grains.g), grains, grain.z);`,
  )}
  c = mix(source.rgb, clamp(c, 0.0, 1.0), strength);
  ${part(isMarked, `vec4 mark = texture(marks, uv)${dust ? ' * (1.0 - shaded.r)' : ''}; c = c * (1.0 - mark.a) + mark.rgb;`)}
  color = vec4(c, 1.0);
}`
}

/** The moment of a picture: seconds count from the clip's start, a photo stands at 0. */
interface Moment {
  readonly seconds?: number
  readonly lastLight?: LastLight
}

/** Draws a picture as an old camera takes it, whole. */
export function takenWith(
  passes: Passes,
  source: Layer,
  taken: Taken,
  table: WebGLTexture,
  { seconds = 0, lastLight }: Moment = {},
): Layer | null {
  if (taken.strength <= 0) return null
  const camera = oldCameras[taken.camera]
  const { gpu } = passes
  const { width, height } = source
  const side = longerSide(source)
  const { blur, fringe = 0, grain, tape, sensor } = camera
  const made: Layer[] = []
  const keep = (layer: Layer) => {
    if (layer !== source) made.push(layer)
    return layer
  }

  const [{ shade, spilled }, freeLight] = lightIn(passes, source, taken, lastLight)
  // The picture of a small sensor or a tape is as small, whatever the file is.
  const dots = sensor?.pixels ?? tape?.dots
  const image = dots ? keep(passes.reduced(source, ...within(source, dots))) : source
  const marks = marksOf(passes, taken, source, seconds)
  const film = Math.floor(seconds * filmFps)
  const layer = gpu.draw(
    shaderOf(camera, side, marks !== null),
    {
      frame: [0, 0, width, height],
      size: [width, height],
      image,
      shade,
      strength: taken.strength,
      lut: { table },
      shift: [(taken.seed * 0.618 + film * 37.7) % 251, (taken.seed * 0.414 + film * 91.3) % 241],
      chances: noiseTile(gpu),
      fringe,
      ...(blur && { soft: keep(softened(passes, source, blur.width * side)), blur: [blur.middle, blur.corners] }),
      ...(spilled && { spilled }),
      // Grain finer than a pixel partly cancels itself out.
      ...(grain && { grain: [grain.amount * Math.min(1, 1.3 * grain.size * side), grain.size, grain.colour] }),
      ...(tape && {
        smeared: keep(passes.reduced(source, ...smearedSize(source, tape))),
        lines: [tape.lines, tape.colours],
      }),
      ...(sensor && { sensor: [sensor.pixels, sensor.noise] }),
      ...(marks && { marks }),
    },
    width,
    height,
  )
  for (const one of made) gpu.release(one)
  freeLight()
  return layer
}

/** What a lens leaves unsharp: halved until few looks are enough, and drawn on as few pixels as it needs. */
function softened(passes: Passes, layer: Layer, deviation: number): Layer {
  const halvings = Math.max(0, Math.ceil(Math.log2(deviation / widestSoft)))
  const image = passes.reduced(layer, ...sized(layer, 0.5 ** halvings))
  // The looks in the corners count for four fifths.
  const away = Math.sqrt(1.25) * deviation * 0.5 ** halvings
  const step = [away / image.width, away / image.height]
  const soft = passes.gpu.draw(softText, { image, step }, ...sized(layer, Math.min(1, spreadPixels / deviation)))!
  if (image !== layer) passes.gpu.release(image)
  return soft
}

/** So few colours stand beside each other on a tape, and about as many below each other as it has lines. */
function smearedSize(size: Size, { lines, colours }: NonNullable<OldCamera['tape']>): [number, number] {
  const side = longerSide(size)
  return [
    Math.min(size.width, Math.max(1, Math.round((2 * colours * size.width) / side))),
    Math.min(size.height, Math.max(1, Math.round((0.5 * lines * size.height) / side))),
  ]
}

/** Moving film shows so many different pictures of its dust, in no order: nobody sees one come again. */
const dustPictures = 10

/** Those of the last shot, by the moment: a clock writes something else only each minute. */
const lastMarks = new WeakMap<Passes, { readonly name: string; readonly layers: Map<number, Layer> }>()

function marksOf(passes: Passes, taken: Taken, size: Size, seconds: number): Layer | null {
  const { dust, date, frame } = oldCameras[taken.camera]
  if (!dust && !date) return null
  // Only the reel runs through its dust; a slide or a print keeps it.
  const moment = dust && frame === 'gate' ? Math.floor(dustPictures * chance(Math.floor(seconds * filmFps))()) : 0
  const [width, height] = seconds > 0 && dust ? within(size, movingMarksSide) : [size.width, size.height]
  const { camera, seed, strength } = taken
  const text = shownDate(taken, seconds)
  const name = JSON.stringify([camera, seed, text, dust ? strength : 1, width, height])
  let last = lastMarks.get(passes)
  if (last?.name !== name) {
    for (const layer of last?.layers.values() ?? []) passes.gpu.release(layer)
    last = { name, layers: new Map() }
    lastMarks.set(passes, last)
  }
  const known = last.layers.get(moment)
  if (known) return known
  const canvas = drawnMarks(taken, text, width, height, moment)
  const layer = passes.gpu.upload(canvas.transferToImageBitmap())
  last.layers.set(moment, layer)
  return layer
}
