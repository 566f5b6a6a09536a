import { type Layer, passFront } from '@/engine/gpu/gpu'
import { longerSide, type Passes, type Size } from '@/engine/gpu/passes'
import { type OldCamera, oldCameras } from '@/engine/looks/camera/cameras'
import { boxNumbers } from '@/engine/looks/camera/leak'
import { drawnMarks } from '@/engine/looks/camera/marks'
import { noiseText, noiseTile } from '@/engine/looks/camera/noise'
import type { FaceBox, Taken } from '@/engine/looks/looks'

/** Film runs at this pace: grain and dust change with each of its pictures. */
const filmFps = 18
/** Light that spreads needs no more pixels than these. */
const lightSide = 256
/** No larger than this are marks drawn that change all the time. */
const movingMarksSide = 1000

/** What shines: far brighter than a photo can show it. Kept as light, since that is what spreads. */
const lampsText = `${passFront}
void main() {
  vec3 c = texture(image, uv).rgb; c *= c;
  color = vec4(c * smoothstep(0.45, 0.95, dot(c, vec3(0.2126, 0.7152, 0.0722))), 1.0);
}`

/** Nine looks, each between pixels, make a soft blur of about one pixel. */
const spreadText = `${passFront}
uniform vec2 step; uniform float deviation;
void main() {
  vec4 sum = vec4(0.0); float whole = 0.0;
  for (int at = 0; at < 9; at++) {
    vec2 away = 1.3 * vec2(at % 3 - 1, at / 3 - 1);
    float weight = exp(-0.5 * dot(away, away) / (deviation * deviation));
    sum += weight * texture(image, uv + away * step);
    whole += weight;
  }
  color = sum / whole;
}`
const spreadPixels = 1.2

/** The mean of a picture, in one pixel. */
const meanText = `${passFront}
void main() {
  vec3 sum = vec3(0.0);
  for (int at = 0; at < 256; at++) sum += texture(image, (vec2(at % 16, at / 16) + 0.5) / 16.0).rgb;
  color = vec4(sum / 256.0, 1.0);
}`

const front = `${passFront}
precision highp sampler3D;
uniform vec4 frame; uniform vec2 size; uniform float strength; uniform sampler3D lut;
uniform vec4 faces[8]; uniform float faceCount; uniform vec2 shift;
float lightOf(vec3 c) { return dot(c, vec3(0.2126, 0.7152, 0.0722)); }
// Near enough to the curve of a screen, and far cheaper at each pixel of each frame.
vec3 toLight(vec3 c) { return c * c; }
vec3 toSignal(vec3 c) { return sqrt(clamp(c, 0.0, 1.0)); }
// How much a place belongs to a face, with what is around it and without.
vec2 onFace(vec2 at) {
  vec2 rest = vec2(1.0);
  for (int n = 0; n < 8; n++) {
    if (float(n) >= faceCount) break;
    rest *= smoothstep(vec2(0.55, 0.36), vec2(1.1, 0.66), vec2(length((at - faces[n].xy) / faces[n].zw - 0.5)));
  }
  return 1.0 - rest;
}
vec3 mapped(vec3 c) {
  float steps = float(textureSize(lut, 0).x);
  return texture(lut, (clamp(c, 0.0, 1.0) * (steps - 1.0) + 0.5) / steps).rgb;
}
${noiseText}`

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

/** Who stands in the light of a flash: faces and what is below them; without a face, the middle. */
const flashText = `
float nearFlash(vec2 at) {
  float dark = 1.0;
  for (int n = 0; n < 8; n++) {
    if (float(n) >= max(1.0, faceCount)) break;
    vec4 face = faceCount > 0.5 ? faces[n] : vec4(0.35, 0.25, 0.3, 0.35);
    vec2 away = (at - face.xy - 0.5 * face.zw) / (face.zw * vec2(2.4, at.y > face.y + 0.5 * face.w ? 7.0 : 2.0));
    dark *= 1.0 - exp(-dot(away, away));
  }
  return 1.0 - dark;
}`

/** The steps of one camera, written out: each pixel runs only through what this camera does. */
function shaderOf(camera: OldCamera, isMarked: boolean): string {
  const { blur, fringe, vignette, flash, glow, halo, grain, tape, sensor, dust } = camera
  const part = (wanted: unknown, text: string) => (wanted ? text : '')
  const soft = Boolean(blur)
  const asks = Boolean(flash || halo)
  return `${front}${kindText}${part(flash, flashText)}
${part(soft, 'uniform sampler2D soft; uniform vec2 blur;')}
${part(fringe, 'uniform float fringe;')} ${part(vignette, 'uniform float vignette;')} ${part(flash, 'uniform float flash;')}
${part(glow, 'uniform sampler2D wide; uniform float glow;')}
${part(halo, 'uniform sampler2D close; uniform sampler2D around; uniform vec4 halo;')}
${part(asks, 'uniform sampler2D scene;')} ${part(grain, 'uniform vec3 grain;')} ${part(tape, 'uniform sampler2D smeared; uniform vec2 lines;')}
${part(sensor, 'uniform vec2 sensor;')} ${part(isMarked, 'uniform sampler2D marks;')}
void main() {
  vec4 source = texture(image, uv);
  vec2 place = frame.xy + uv * size; vec2 at = place / frame.zw; float side = max(frame.z, frame.w);
  float away = length(place - 0.5 * frame.zw) / (0.5 * length(frame.zw));
  vec2 faced = onFace(at); float face = faced.x;
  vec3 c = source.rgb;
  ${part(
    soft && !tape && !sensor,
    `float share = mix(blur.x, blur.y, smoothstep(0.35, 0.95, away) * (1.0 - 0.85 * face));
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
  c = clamp(c, 0.0, 1.0);
  vec3 own = c;
  ${part(asks, 'float day = 1.25 * lightOf(toLight(texelFetch(scene, ivec2(0), 0).rgb));')}
  ${part(
    vignette || flash || glow || halo,
    `vec3 light = toLight(c);
  ${part(
    flash,
    `float seen = flash * (1.0 - 0.7 * smoothstep(0.05, 0.18, day)); float near = nearFlash(at);
  // What a flash adds burns no face out: light parts gain less.
  light = 1.0 - pow(1.0 - min(light, 1.0), vec3(exp2(0.5 * seen * near)));
  light *= exp2(-0.9 * seen * (1.0 - near));`,
  )}
  ${part(vignette, 'light *= exp2(-vignette * smoothstep(0.25, 1.1, away) * (1.0 - 0.6 * face));')}
  vec3 more = vec3(0.0);
  ${part(glow, 'more += glow * texture(wide, uv).rgb;')}
  ${part(
    halo,
    `// A wide white sky is no lamp: only what stands out from dark surroundings burns through.
  float near0 = lightOf(texture(around, uv).rgb);
  float burnt = max(0.0, lightOf(texture(close, uv).rgb) - 0.8 * near0) * (1.0 - 0.8 * smoothstep(0.05, 0.3, near0));
  more += 2.0 * halo.w * (1.0 - 0.75 * smoothstep(0.06, 0.22, day)) * burnt * halo.rgb;`,
  )}
  c = toSignal(1.0 - (1.0 - min(light, 1.0)) * exp(-more));`,
  )}
  vec3 exposed = c;
  c = mapped(c);
  ${part(!grain || grain.colour > 0, 'if (faced.y > 0.0) c = kind(exposed, c, faced.y);')}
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
    `float bright0 = clamp(lightOf(c), 0.0, 1.0); vec2 cell = steps / grain.y;
  // A second layer that lies askew hides the rows of the first.
  vec3 grains = noiseAt(cell + shift) + 0.8 * noiseAt(mat2(0.73, 0.95, -0.95, 0.73) * cell + shift.yx);
  c += grain.x * 2.6 * sqrt(bright0) * (1.0 - bright0) * mix(vec3(grains.g), grains, grain.z);`,
  )}
  c = mix(source.rgb, clamp(c, 0.0, 1.0), strength);
  ${part(isMarked, `vec4 mark = texture(marks, uv)${dust ? ' * (1.0 - face)' : ''}; c = c * (1.0 - mark.a) + mark.rgb;`)}
  color = vec4(c, 1.0);
}`
}

/** Draws a picture as an old camera takes it, whole. `seconds` counts from the clip's start; a photo stands at 0. */
export function takenWith(passes: Passes, source: Layer, taken: Taken, table: WebGLTexture, seconds = 0): Layer | null {
  const camera = oldCameras[taken.camera]
  if (!camera || taken.strength <= 0) return null
  const { gpu } = passes
  const { width, height } = source
  const side = longerSide(source)
  const { blur, fringe = 0, vignette = 0, flash = 0, glow, halo, grain, tape, sensor } = camera
  const made: Layer[] = []
  const keep = (layer: Layer) => {
    if (layer !== source) made.push(layer)
    return layer
  }

  const small = glow || halo || flash ? keep(passes.reduced(source, ...within(source, lightSide))) : null
  const lamps =
    small && (glow || halo) ? keep(gpu.draw(lampsText, { image: small }, small.width, small.height, true)!) : null
  const spread = (share: number) => keep(spreadOut(passes, lamps!, share * longerSide(lamps!)))
  // A small sensor's picture is as small, whatever the file is.
  const image = sensor ? keep(passes.reduced(source, ...within(source, sensor.pixels))) : source
  const marks = marksOf(passes, taken, source, seconds)
  const film = Math.floor(seconds * filmFps)
  const shift = [(taken.seed * 0.618 + film * 37.7) % 251, (taken.seed * 0.414 + film * 91.3) % 241]
  const faces: readonly FaceBox[] = taken.faces ?? []
  const layer = gpu.draw(
    shaderOf(camera, marks !== null),
    {
      image,
      frame: [0, 0, width, height],
      size: [width, height],
      strength: taken.strength,
      lut: { table },
      faces: boxNumbers(faces),
      faceCount: Math.min(8, faces.length),
      shift,
      chances: noiseTile(gpu),
      ...{ fringe, vignette, flash },
      ...(blur && { soft: keep(spreadOut(passes, source, blur.width * side)), blur: [blur.middle, blur.corners] }),
      ...((flash || halo) && { scene: keep(gpu.draw(meanText, { image: small! }, 1, 1)!) }),
      ...(glow && { wide: spread(glow.width), glow: glow.amount }),
      ...(halo && { close: spread(halo.width), around: spread(0.05), halo: [...halo.colour, halo.amount] }),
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
  return layer
}

/** A blur for every frame of a camera: on so few pixels that one pass does it. */
function spreadOut(passes: Passes, layer: Layer, deviation: number): Layer {
  const scale = Math.min(1, spreadPixels / deviation)
  const [width, height] = [Math.ceil(layer.width * scale), Math.ceil(layer.height * scale)]
  const small = passes.reduced(layer, width, height)
  const uniforms = { image: small, step: [1 / width, 1 / height], deviation: Math.max(0.4, deviation * scale) }
  const spread = passes.gpu.draw(spreadText, uniforms, width, height, layer.deep)!
  if (small !== layer) passes.gpu.release(small)
  return spread
}

function within(size: Size, most: number): [number, number] {
  const scale = Math.min(1, most / longerSide(size))
  return [Math.max(1, Math.round(size.width * scale)), Math.max(1, Math.round(size.height * scale))]
}

/** So few colours stand beside each other on a tape, and about as many below each other as it has lines. */
function smearedSize(size: Size, { lines, colours }: NonNullable<OldCamera['tape']>): [number, number] {
  const side = longerSide(size)
  return [
    Math.min(size.width, Math.max(1, Math.round((2 * colours * size.width) / side))),
    Math.min(size.height, Math.max(1, Math.round((0.5 * lines * size.height) / side))),
  ]
}

interface Marks {
  readonly name: string
  readonly layer: Layer
}
/** Those of the last picture: a date stays the same for a whole clip. */
const lastMarks = new WeakMap<Passes, Marks>()

function marksOf(passes: Passes, taken: Taken, size: Size, seconds: number): Layer | null {
  const { dust, date, frame } = oldCameras[taken.camera]!
  if (!dust && !date) return null
  // Only the reel runs through its dust; a slide or a print keeps it.
  const moment = dust && frame === 'gate' ? Math.floor(seconds * filmFps) : 0
  const [width, height] = seconds > 0 && dust ? within(size, movingMarksSide) : [size.width, size.height]
  const { camera, seed, on, strength } = taken
  const name = JSON.stringify([camera, seed, on, dust ? strength : 1, moment, width, height])
  const last = lastMarks.get(passes)
  if (last?.name === name) return last.layer
  const canvas = drawnMarks(taken, width, height, moment)!
  const layer = passes.gpu.upload(canvas.transferToImageBitmap())
  if (last) passes.gpu.release(last.layer)
  lastMarks.set(passes, { name, layer })
  return layer
}
