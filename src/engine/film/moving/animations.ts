import type { Box, Gpu, Layer } from '@/engine/gpu/gpu'
import { noiseText } from '@/engine/gpu/kernelText'
import type { Size } from '@/engine/media/frameSize'

/** What an animation can use. Pictures come and are returned premultiplied, so that blurred edges stay clean; y grows upwards. */
const front = `#version 300 es
precision highp float; precision highp int; precision highp sampler2D;
uniform sampler2D image; uniform float uTime; uniform float uResX; uniform float uResY; in vec2 uv; out vec4 animated;
// So far a film that fills the canvas goes on as in a mirror: where it swings past its place, no gap opens. What is far
// from its place ends at its own edges.
uniform float uBeyond; float beyond;
void stray(float far) { beyond = uBeyond * (1.0 - smoothstep(0.12, 0.3, far)); }
uniform vec4 uBox;  // where the picture lies on the canvas: lower left corner and size, in shares
// So many of its own heights or widths must it go to leave the canvas.
#define above ((1.0 - uBox.y) / uBox.w)
#define below ((uBox.y + uBox.w) / uBox.w)
#define rightwards ((1.0 - uBox.x) / uBox.z)
#define leftwards ((uBox.x + uBox.z) / uBox.z)
#define time uTime
#define ratio (uResX / uResY)
vec4 getVideoColor(vec2 at) {
  vec2 edge = clamp((min(at, 1.0 - at) + beyond) * vec2(uResX, uResY) + 0.5, 0.0, 1.0);
  at = 1.0 - abs(1.0 - abs(at));
  return texture(image, vec2(at.x, 1.0 - at.y)) * edge.x * edge.y;
}
${noiseText}// From 0 to 1: fast, a little too far, and back. The larger the stiffness, the less too far.
float spring(float t, float stiffness) {
  t = clamp(t, 0.0, 1.0);
  return 1.0 - pow(1.0 - t, stiffness) * cos(5.0 * t);
}
// From 0 to 1: a little back first, then ever faster.
float launch(float t) { t = clamp(t, 0.0, 1.0); return t * t * (1.9 * t - 0.9); }
// Where on a sheet one looks that is turned in space by this angle about its line y = 0.
vec2 leaning(vec2 away, float angle) {
  float down = away.y / (cos(angle) - 0.45 * away.y * sin(angle));
  float near = 1.0 + 0.45 * down * sin(angle);
  return near > 0.0 && abs(cos(angle)) > 0.001 ? vec2(away.x * near, down) : vec2(9.0);
}
float hill(float x) { return exp(-x * x); }
float slowing(float t) { return 1.0 - pow(1.0 - clamp(t, 0.0, 1.0), 4.0); }
`

/**
 * For animations that move the picture as a whole: `pose` tells at each time the shift, the size and the turn. What moves
 * fast is smeared along its way; what stands still costs one look.
 */
const poseFront = `
vec4 pose(float t);
vec2 posed(vec2 at, vec4 p) {
  vec2 away = (at - 0.5 - p.xy) * vec2(ratio, 1.0);
  away = mat2(cos(p.w), -sin(p.w), sin(p.w), cos(p.w)) * away / max(p.z, 0.001);
  return away / vec2(ratio, 1.0) + 0.5;
}
vec4 moving(vec2 at, float shutter) {
  vec4 now = pose(time), way = now - pose(clamp(time - shutter, 0.0, 1.0));
  float far = length(way.xy) + 0.5 * abs(way.z) + 0.5 * abs(way.w);
  stray(max(1.0 - now.z, 0.0) + abs(now.w) + length(now.xy));
  if (far < 0.003) return getVideoColor(posed(at, now));
  float many = clamp(ceil(far * 90.0), 3.0, 14.0), shift = randomAt(gl_FragCoord.xy);
  vec4 sum = vec4(0.0);
  for (float n = 0.0; n < many; n++) sum += getVideoColor(posed(at, pose(clamp(time - shutter * (n + shift) / many, 0.0, 1.0))));
  return sum / many;
}
`

/** The shader of an animation, whose text defines `vec4 animate(vec2 uv)`. It draws on the whole canvas: it may leave its box. */
export const animationText = (source: string): string =>
  `${front}${/\bpose\(/.test(source) ? poseFront : ''}${source}
void main() { beyond = uBeyond; animated = animate((vec2(uv.x, 1.0 - uv.y) - uBox.xy) / uBox.zw); }`

/** How long an animation takes by itself, which its text tells. */
export const ownSeconds = (source: string): number => Number(/^#define seconds ([\d.]+)/m.exec(source)?.[1] ?? 1)

/** How far an animation is, from 0 to 1, so many `seconds` after its start. What repeats runs in whole laps. */
export function animationTime(
  source: string,
  { seconds, of, repeats }: { readonly seconds: number; readonly of: number; readonly repeats: boolean },
): number {
  if (!repeats) return Math.min(seconds / of, 1)
  const laps = Math.max(1, Math.round(of / ownSeconds(source)))
  return ((seconds / of) * laps) % 1
}

/** So much of itself a film that fills the canvas shows beyond its edges while it swings. */
const beyondShare = 0.15

/**
 * The whole canvas with a picture that is so far in its animation; null when the animation is broken. `box` is where the
 * picture lies, in pixels from the upper left corner; without it, the picture fills the canvas.
 */
export function drawAnimation(
  gpu: Gpu,
  source: string,
  image: Layer,
  time: number,
  canvas: Size,
  box?: Box,
): Layer | null {
  const { x, y, width, height } = box ?? { x: 0, y: 0, ...canvas }
  const lower = canvas.height - y - height
  const uniforms = {
    image,
    uTime: time,
    uResX: width,
    uResY: height,
    uBeyond: box ? 0 : beyondShare,
    uBox: [x / canvas.width, lower / canvas.height, width / canvas.width, height / canvas.height],
  }
  return gpu.draw(animationText(source), uniforms, canvas.width, canvas.height)
}
