import type { Gpu, Layer } from '@/engine/gpu/gpu'
import { noiseText } from '@/engine/gpu/kernelText'

/** What a transition can use. Both pictures go on beyond their edges as in a mirror, so that nothing smears. */
const front = `#version 300 es
precision highp float; precision highp int; precision highp sampler2D;
uniform sampler2D leavingImage; uniform sampler2D comingImage; uniform float progress; uniform float ratio;
in vec2 uv; out vec4 mixedColor;
vec2 picturePlace(vec2 p) { p = abs(mod(p + 1.0, 2.0) - 1.0); return vec2(p.x, 1.0 - p.y); }
vec4 getFromColor(vec2 p) { return texture(leavingImage, picturePlace(p)); }
vec4 getToColor(vec2 p) { return texture(comingImage, picturePlace(p)); }
${noiseText}
// From 0 to 1: slow, very fast in the middle, slow.
float rushing(float t) { return t < 0.5 ? 8.0 * t * t * t * t : 1.0 - 8.0 * pow(1.0 - t, 4.0); }
// The next clip pushes the first one out, smeared while it is fast.
vec4 pushed(vec2 uv, vec2 direction) {
  float now = rushing(progress), before = rushing(max(progress - 0.035, 0.0)), shift = randomAt(gl_FragCoord.xy);
  vec4 sum = vec4(0.0);
  for (float n = 0.0; n < 12.0; n++) {
    vec2 p = uv - direction * mix(now, before, (n + shift) / 12.0);
    sum += all(lessThan(abs(p - 0.5), vec2(0.5))) ? getFromColor(p) : getToColor(p + direction);
  }
  return sum / 12.0;
}
// Flies into the first picture, or back out of it, and arrives in the next one.
vec4 zoomed(vec2 uv, float depth) {
  float now = rushing(progress), before = rushing(max(progress - 0.04, 0.0)), shift = randomAt(gl_FragCoord.xy);
  vec4 sum = vec4(0.0);
  for (float n = 0.0; n < 16.0; n++) {
    float way = mix(now, before, (n + shift) / 16.0);
    sum += way < 0.5 ? getFromColor((uv - 0.5) * exp2(-depth * way) + 0.5) : getToColor((uv - 0.5) * exp2(depth * (1.0 - way)) + 0.5);
  }
  return sum / 16.0;
}
// How far this place lies outside a picture with round corners; below 0 it is inside.
float cardAt(vec2 p, float corner) {
  vec2 away = abs((p - 0.5) * vec2(ratio, 1.0)) - vec2(ratio, 1.0) * 0.5 + corner;
  return length(max(away, 0.0)) + min(max(away.x, away.y), 0.0) - corner;
}
`

/** The shader of a transition, whose text defines `vec4 transition(vec2 uv)`, y upwards. At its ends exactly the pictures show. */
export const transitionText = (source: string): string => `${front}${source}
void main() {
  vec2 p = vec2(uv.x, 1.0 - uv.y);
  mixedColor = progress <= 0.0 ? getFromColor(p) : progress >= 1.0 ? getToColor(p) : transition(p);
}`

/** For a transition that cannot be drawn. */
export const fadeText = 'vec4 transition(vec2 uv) { return mix(getFromColor(uv), getToColor(uv), progress); }'

type Values = Readonly<Record<string, number | boolean | readonly number[]>>

/** The picture so far on the way from one clip to the next. A broken transition becomes a fade. */
export function drawTransition(
  gpu: Gpu,
  source: string,
  [leavingImage, comingImage]: readonly [Layer, Layer],
  progress: number,
  values: Values = {},
): Layer {
  const { width, height } = leavingImage
  const own = Object.entries(values).map(([name, value]) => [name, typeof value === 'boolean' ? Number(value) : value])
  const shared = { leavingImage, comingImage, ratio: width / height, progress }
  const uniforms = { ...Object.fromEntries(own), ...shared }
  return (
    gpu.draw(transitionText(source), uniforms, width, height) ??
    gpu.draw(transitionText(fadeText), shared, width, height)!
  )
}
