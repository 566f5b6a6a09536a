import { type Layer, passFront } from '@/engine/gpu/gpu'
import { longerSide, type Passes, type Size } from '@/engine/gpu/passes'
import { type OldCamera, oldCameras } from '@/engine/looks/camera/cameras'
import { chance } from '@/engine/looks/camera/chance'
import { boxNumbers } from '@/engine/looks/camera/leak'
import { drawnMarks } from '@/engine/looks/camera/marks'
import { noiseText, noiseTile } from '@/engine/looks/camera/noise'
import type { FaceBox, Taken } from '@/engine/looks/looks'

/** Film runs at this pace: grain and dust change with each of its pictures. */
const filmFps = 18
/** Light that spreads needs no more pixels than these, and what only gets darker towards the corners still fewer. */
const lightSide = 256
const shadeSide = 160
/** No larger than this are marks drawn that change all the time. */
const movingMarksSide = 1000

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
const spreadPixels = 0.8
/** Beyond it a smaller copy is spread: the looks would be too many. */
const widestSpread = 14

/**
 * A soft blur in one pass: looks between pixels, as far as they matter. `shares` says how much each row and column counts.
 * Light spreads as what it is, not as a screen shows it.
 */
const spreadText = (isLight: boolean) => `${passFront}
uniform vec2 step; uniform float shares[${2 * widestSpread}]; uniform int looks;
void main() {
  vec4 sum = vec4(0.0); vec2 start = uv - float(looks - 1) * step;
  for (int y = 0; y < looks; y++) for (int x = 0; x < looks; x++) {
    vec4 c = texture(image, start + 2.0 * vec2(x, y) * step);
    sum += shares[x] * shares[y] * ${isLight ? 'c * c' : 'c'};
  }
  color = ${isLight ? 'sqrt(sum)' : 'sum'};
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

/** Places are in pixels of the whole picture, of which `frame` has the size. */
const front = `${passFront}
precision highp sampler3D;
uniform vec4 frame; uniform vec2 size;
float lightOf(vec3 c) { return dot(c, vec3(0.2126, 0.7152, 0.0722)); }
// Near enough to the curve of a screen, and far cheaper at each pixel of each frame.
vec3 toLight(vec3 c) { return c * c; }
vec3 toSignal(vec3 c) { return sqrt(clamp(c, 0.0, 1.0)); }
float fromMiddle(vec2 place) { return length(place - 0.5 * frame.zw) / (0.5 * length(frame.zw)); }`

/** How much brighter than by night the scene is. */
const dayText = 'float day = 1.25 * lightOf(toLight(texelFetch(scene, ivec2(0), 0).rgb));'

/** The weakest light that the shade below can hold. */
const leastShade = 1 / 8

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
  near = 0.5 * seen * (1.0 - dark); stops += 0.9 * seen * dark;`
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

/** The steps of one camera, written out: each pixel runs only through what this camera does. */
function shaderOf(camera: OldCamera, isMarked: boolean): string {
  const { blur, fringe, flash, glow, halo, grain, tape, sensor, dust } = camera
  const part = (wanted: unknown, text: string) => (wanted ? text : '')
  const spills = glow || halo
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
  ${part(flash, 'light = 1.0 - pow(1.0 - light, vec3(exp2(shaded.b)));')}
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
    `float bright0 = clamp(lightOf(c), 0.0, 1.0); vec2 cell = steps / grain.y;
  // A second layer that lies askew hides the rows of the first.
  vec3 grains = noiseAt(cell + shift) + 0.8 * noiseAt(mat2(0.73, 0.95, -0.95, 0.73) * cell + shift.yx);
  c += grain.x * 2.6 * sqrt(bright0) * (1.0 - bright0) * mix(vec3(grains.g), grains, grain.z);`,
  )}
  c = mix(source.rgb, clamp(c, 0.0, 1.0), strength);
  ${part(isMarked, `vec4 mark = texture(marks, uv)${dust ? ' * (1.0 - shaded.r)' : ''}; c = c * (1.0 - mark.a) + mark.rgb;`)}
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

  const whole = { frame: [0, 0, width, height], size: [width, height] }
  const small = glow || halo || flash ? keep(passes.reduced(source, ...within(source, lightSide))) : null
  const scene = flash || halo ? keep(gpu.draw(meanText, { image: small! }, 1, 1)!) : null
  const faces: readonly FaceBox[] = taken.faces ?? []
  const shade = gpu.draw(
    shadeText(camera),
    {
      ...whole,
      ...(scene && { scene }),
      vignette,
      flash,
      faces: boxNumbers(faces),
      faceCount: Math.min(8, faces.length),
    },
    ...within(source, shadeSide),
  )!
  keep(shade)
  // The picture of a small sensor or a tape is as small, whatever the file is.
  const dots = sensor?.pixels ?? tape?.dots
  const image = dots ? keep(passes.reduced(source, ...within(source, dots))) : source
  const marks = marksOf(passes, taken, source, seconds)
  const film = Math.floor(seconds * filmFps)
  const layer = gpu.draw(
    shaderOf(camera, marks !== null),
    {
      ...whole,
      image,
      shade,
      strength: taken.strength,
      lut: { table },
      shift: [(taken.seed * 0.618 + film * 37.7) % 251, (taken.seed * 0.414 + film * 91.3) % 241],
      chances: noiseTile(gpu),
      fringe,
      ...(blur && { soft: keep(spreadOut(passes, source, blur.width * side)), blur: [blur.middle, blur.corners] }),
      ...((glow || halo) && { spilled: keep(spilled(passes, camera, small!, scene)) }),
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

function spilled(passes: Passes, camera: OldCamera, small: Layer, scene: Layer | null): Layer {
  const { glow, halo } = camera
  const { gpu } = passes
  const { width, height } = small
  const lamps = gpu.draw(lampsText, { image: small }, width, height)!
  const spread = (share: number) => spreadOut(passes, lamps, share * longerSide(lamps), true)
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
  const light = gpu.draw(spilledText(camera), uniforms, width, height)!
  for (const layer of [lamps, ...Object.values(layers)]) gpu.release(layer)
  return light
}

/** A blur for every frame of a camera: one pass, on as few pixels as it needs. */
function spreadOut(passes: Passes, layer: Layer, deviation: number, isLight = false): Layer {
  const size = (scale: number) => [Math.ceil(layer.width * scale), Math.ceil(layer.height * scale)] as const
  const first = Math.min(1, widestSpread / deviation)
  const image = passes.reduced(layer, ...size(first))
  const own = Math.max(0.6, deviation * first)
  const shares = sharesOf(own)
  // Two looks are a blur as wide as they are apart.
  const step = shares.length === 2 ? own : 1
  const uniforms = { image, step: [step / image.width, step / image.height], shares, looks: shares.length }
  const spread = passes.gpu.draw(spreadText(isLight), uniforms, ...size(Math.min(1, spreadPixels / deviation)))!
  if (image !== layer) passes.gpu.release(image)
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

/** Moving film shows so many different pictures of its dust, in no order: nobody sees one come again. */
const dustPictures = 10

/** Those of the last shot, by the moment: a date stays the same for a whole clip. */
const lastMarks = new WeakMap<Passes, { readonly name: string; readonly layers: Map<number, Layer> }>()

function marksOf(passes: Passes, taken: Taken, size: Size, seconds: number): Layer | null {
  const { dust, date, frame } = oldCameras[taken.camera]!
  if (!dust && !date) return null
  // Only the reel runs through its dust; a slide or a print keeps it.
  const moment = dust && frame === 'gate' ? Math.floor(dustPictures * chance(Math.floor(seconds * filmFps))()) : 0
  const [width, height] = seconds > 0 && dust ? within(size, movingMarksSide) : [size.width, size.height]
  const { camera, seed, on, strength } = taken
  const name = JSON.stringify([camera, seed, on, dust ? strength : 1, width, height])
  let last = lastMarks.get(passes)
  if (last?.name !== name) {
    for (const layer of last?.layers.values() ?? []) passes.gpu.release(layer)
    last = { name, layers: new Map() }
    lastMarks.set(passes, last)
  }
  const known = last.layers.get(moment)
  if (known) return known
  const canvas = drawnMarks(taken, width, height, moment)!
  const layer = passes.gpu.upload(canvas.transferToImageBitmap())
  last.layers.set(moment, layer)
  return layer
}
