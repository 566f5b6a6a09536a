import type { Gpu, Layer } from '@/engine/gpu/gpu'
import { noiseText } from '@/engine/gpu/kernelText'

/** What a transition can use. Both pictures go on beyond their edges as in a mirror, so that nothing smears. */
const front = (fit: string) => `#version 300 es
precision highp float; precision highp int; precision highp sampler2D;
uniform sampler2D leavingImage; uniform sampler2D comingImage; uniform float progress; uniform float ratio;
in vec2 uv; out vec4 mixedColor;
vec2 pictureFit() { return ${fit}; }
vec2 picturePlace(vec2 p) { p = abs(mod((p - 0.5) / pictureFit() + 1.5, 2.0) - 1.0); return vec2(p.x, 1.0 - p.y); }
vec4 getFromColor(vec2 p) { return texture(leavingImage, picturePlace(p)); }
vec4 getToColor(vec2 p) { return texture(comingImage, picturePlace(p)); }
${noiseText}
// From 0 to 1: slow, very fast in the middle, slow.
float rushing(float t) { return t < 0.5 ? 8.0 * t * t * t * t : 1.0 - 8.0 * pow(1.0 - t, 4.0); }
`

/**
 * The shader of a transition, whose text defines `vec4 transition(vec2 uv)`, y upwards. With "#define square" it sees a
 * square around the pictures, and its shapes stay round. At its ends exactly the pictures show.
 */
export const transitionText = (source: string): string => `${front(
  /^#define square\b/m.test(source) ? 'vec2(ratio, 1.0) / max(ratio, 1.0)' : 'vec2(1.0)',
)}${source}
void main() {
  vec2 p = (vec2(uv.x, 1.0 - uv.y) - 0.5) * pictureFit() + 0.5;
  mixedColor = progress <= 0.0 ? getFromColor(p) : progress >= 1.0 ? getToColor(p) : transition(p);
}`

/** For a transition that cannot be drawn. */
export const fadeText = 'vec4 transition(vec2 uv) { return mix(getFromColor(uv), getToColor(uv), progress); }'

/** How far a transition is. Its text may say "#define pace inOut" (slow, fast, slow) or "out"; others have their own pace. */
export function pacedProgress(source: string, share: number): number {
  const pace = /^#define pace (\w+)/m.exec(source)?.[1]
  if (pace === 'out') return 1 - (1 - share) ** 3
  if (pace === 'inOut') return share < 0.5 ? 4 * share ** 3 : 1 - 4 * (1 - share) ** 3
  return share
}

type Values = Readonly<Record<string, number | boolean | readonly number[]>>

/** The picture after a share of the way from one clip to the next. A broken transition becomes a fade. */
export function drawTransition(
  gpu: Gpu,
  source: string,
  [leavingImage, comingImage]: readonly [Layer, Layer],
  share: number,
  values: Values = {},
): Layer {
  const { width, height } = leavingImage
  const own = Object.entries(values).map(([name, value]) => [name, typeof value === 'boolean' ? Number(value) : value])
  const shared = { leavingImage, comingImage, ratio: width / height }
  const uniforms = { ...Object.fromEntries(own), ...shared, progress: pacedProgress(source, share) }
  return (
    gpu.draw(transitionText(source), uniforms, width, height) ??
    gpu.draw(transitionText(fadeText), { ...shared, progress: share }, width, height)!
  )
}
