/** The same numbers for the same places on every card; `noiseAt` goes softly from one to the next. */
export const noiseText = `
float randomAt(vec2 cell) {
  uvec2 q = uvec2(ivec2(floor(cell))) * uvec2(1597334673u, 3812015801u);
  uint n = (q.x ^ q.y) * 1597334673u; n = (n ^ (n >> 15)) * 2246822519u; n ^= n >> 13;
  return float(n) / 4294967295.0;
}
float noiseAt(vec2 place) {
  vec2 f = fract(place); f = f * f * (3.0 - 2.0 * f);
  return mix(mix(randomAt(place), randomAt(place + vec2(1.0, 0.0)), f.x),
    mix(randomAt(place + vec2(0.0, 1.0)), randomAt(place + vec2(1.0, 1.0)), f.x), f.y);
}
`

/*
 * Filters and effects come as compute kernels that each write their own pixel. WebGL has no compute stage, but that is
 * exactly what a fragment shader does: these lines give it the names that a kernel uses.
 */
const front = `#version 300 es
precision highp float; precision highp int; precision highp sampler2D; precision highp sampler3D;
uniform sampler2D inputImage; uniform sampler2D softImage; out vec4 kernelColor;
uniform vec4 kernelFrame;  // the place of this layer in the whole picture, and the picture's size
#define imageSize(image) ivec2(kernelFrame.zw)
#define imageLoad(image, at) kernelLoad(at)
#define imageStore(image, at, color) kernelStore(color)
vec4 kernelLoad(ivec2 at) {  // textures are premultiplied, kernels see straight colour
  vec4 c = texelFetch(inputImage, clamp(at - ivec2(kernelFrame.xy), ivec2(0), textureSize(inputImage, 0) - 1), 0);
  return c.a > 0.0 ? vec4(c.rgb / c.a, c.a) : c;
}
vec4 softLoad(ivec2 at) {  // the same place out of focus, for glows and haze
  vec4 c = texture(softImage, (vec2(at) - kernelFrame.xy + 0.5) / vec2(textureSize(inputImage, 0)));
  return c.a > 0.0 ? vec4(c.rgb / c.a, c.a) : c;
}
// Patterns lie in shares of the longer side: they look the same at every size.
vec2 placeOf(ivec2 at) { return (vec2(at) + 0.5) / max(kernelFrame.z, kernelFrame.w); }
vec4 loadAt(vec2 place) {
  vec4 c = texture(inputImage, (place * max(kernelFrame.z, kernelFrame.w) - kernelFrame.xy) / vec2(textureSize(inputImage, 0)));
  return c.a > 0.0 ? vec4(c.rgb / c.a, c.a) : c;
}
float lightOf(vec3 c) { return dot(c, vec3(0.2126, 0.7152, 0.0722)); }
${noiseText}// From here on for effects that move. Each of their paths has a number of its own.
const float beatSeconds = 0.5;
vec2 pictureSize() { return kernelFrame.zw / max(kernelFrame.z, kernelFrame.w); }
vec4 mirroredAt(vec2 place) {  // beyond its edges the picture goes on as in a mirror
  vec2 size = pictureSize();
  return loadAt(size - abs(size - mod(place, 2.0 * size)));
}
vec3 softAt(vec2 place) { return softLoad(ivec2(place * max(kernelFrame.z, kernelFrame.w))).rgb; }
vec3 shineOn(vec3 below, vec3 light) { return 1.0 - (1.0 - below) * (1.0 - clamp(light, 0.0, 1.0)); }
float hill(float x) { return exp(-x * x); }
mat2 turnBy(float angle) { return mat2(cos(angle), sin(angle), -sin(angle), cos(angle)); }
float wander(float path, float seconds) {  // between -1 and 1, never the same way twice
  vec2 step = vec2(seconds, path * 17.3); float f = fract(seconds);
  return 2.0 * mix(randomAt(step), randomAt(step + vec2(1.0, 0.0)), f * f * (3.0 - 2.0 * f)) - 1.0;
}
float cloudAt(vec2 place) { return 0.57 * noiseAt(place) + 0.28 * noiseAt(place * 2.1 + 5.2) + 0.15 * noiseAt(place * 4.3 + 9.1); }
void kernelStore(vec4 c) { kernelColor = vec4(c.rgb * c.a, c.a); }
`

/** What a hook gets: the pixel before and after the effect, and how much of it is a person. */
const hookFront = `
uniform sampler2D personImage; uniform float peopleKnown;
vec3 hook(ivec2 at, vec3 before, vec3 made, float person);
void hookedStore(ivec2 at, vec4 c) {
  float person = peopleKnown > 0.0 ? texture(personImage, (vec2(at) + 0.5) / kernelFrame.zw).r : 0.0;
  kernelStore(vec4(hook(at, kernelLoad(at).rgb, c.rgb, person), c.a));
}
#undef imageStore
#define imageStore(image, at, color) hookedStore(at, color)
`

/** A compute kernel as a fragment shader. A hook has the last word on each pixel, since it knows where people stand. */
export const kernelText = (source: string, hook = ''): string =>
  front +
  (hook && hookFront) +
  source
    .replace(/^[ \t]*#version.*$/gm, '')
    .replace(/\bprecision\s+\w+\s+\w+\s*;/g, '')
    .replace(/\blayout\s*\([^)]*\)[^;]*;/g, '')
    .replace(/\bgl_GlobalInvocationID\b/g, 'uvec3(gl_FragCoord.xy + kernelFrame.xy, 0)') +
  hook

/** Whether a kernel looks at the picture out of focus, too. */
export const looksSoft = (text: string): boolean => /\bsoft(Load|At)\(/.test(text.slice(front.length))

/** How much larger than on the picture an effect's pattern stands on a small sample, where nobody would see it. */
export const sampleZoom = (source: string): number => Number(/#define sampleZoom ([\d.]+)/.exec(source)?.[1] ?? 1)
