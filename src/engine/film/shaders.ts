import type { Corners } from '@/engine/film/place'
import { screenEnds } from '@/engine/film/scene'
import { type Layer, passFront } from '@/engine/gpu/gpu'
import { type Planes, planesText, planesUniforms } from '@/engine/looks/planes'

const layerText = `
uniform vec2 start; uniform vec2 across; uniform vec2 down;
vec4 sourceAt() {
  vec4 c = texture(image, start + uv.x * across + uv.y * down);
  return c.a > 0.0 ? vec4(c.rgb / c.a, c.a) : c;
}`

/** Gives a shader `sourceAt()`: the straight colour at `uv` of a picture that `sourceUniforms` name. */
export const sourceText = (source: Layer | Planes): string => ('planes' in source ? planesText(source) : layerText)

export const sourceUniforms = (source: Layer | Planes, part: Corners) =>
  'planes' in source ? planesUniforms({ ...source, part }) : { image: source, ...part }

/** How green a colour is, or how blue where the screen is: `key` is the screen's own colour. */
export const greennessText = `
uniform vec3 green;
vec3 turned(vec3 c) { return green.b > green.g ? c.rbg : c; }
float greenness(vec3 c) { return c.g - max(c.r, c.b); }`

/** The colours beside this place of what is behind and of who is before it, and how surely they are known. */
const plateText = `
uniform sampler2D plate; uniform sampler2D front; uniform vec2 plateStart; uniform vec2 plateAcross; uniform vec2 plateDown;
vec4 plateAt(sampler2D plate) { return texture(plate, plateStart + uv.x * plateAcross + uv.y * plateDown); }`

/**
 * Takes the colour of a screen out of the picture, and what of it shines on edges. Cameras smear colours over edges: there
 * somebody is as green as they are beside it, and what hardly shows has their colour.
 */
const withoutGreenText = `${greennessText}${plateText}
vec4 withoutGreen(vec4 c) {
  vec4 near = plateAt(plate);
  vec3 key = turned((near.rgb + 0.03 * green) / (near.a + 0.03));
  vec3 own = turned(c.rgb);
  float alpha = 1.0 - clamp((greenness(own) / max(greenness(key), 0.01) - ${screenEnds.from}) / ${screenEnds.over}, 0.0, 1.0);
  own = clamp((own - (1.0 - alpha) * key) / max(alpha, 0.01), 0.0, 1.0);
  vec4 before = plateAt(front);
  vec3 side = turned(before.rgb / max(before.a, 0.01));
  float isKnown = smoothstep(0.02, 0.1, before.a);
  own = mix(own, side, isKnown * (1.0 - smoothstep(0.1, 0.6, alpha)));
  float grey = 0.5 * (own.r + own.b);
  float sideGrey = 0.5 * (side.r + side.b);
  float beside = grey * mix(1.0, clamp(side.g / max(sideGrey, 0.02), 0.5, 2.0), isKnown);
  float edge = max(clamp(3.0 * (1.0 - alpha), 0.0, 1.0), smoothstep(0.03, 0.2, near.a));
  float most = mix(max(own.r, own.b), min(beside, max(own.r, own.b)), edge);
  return vec4(turned(vec3(own.r, min(own.g, most), own.b)), c.a * alpha);
}`

export const matteText = `
uniform sampler2D matte; uniform vec2 matteStart; uniform vec2 matteAcross; uniform vec2 matteDown; uniform vec2 matteLevels;
float matteAt(vec2 aside) {
  float grey = texture(matte, matteStart + uv.x * matteAcross + uv.y * matteDown + aside).r;
  return clamp((grey - matteLevels.x) * matteLevels.y, 0.0, 1.0);
}
float matteAt() { return matteAt(vec2(0.0)); }`
export type MatteUniforms = Readonly<
  Record<'matte' | 'matteStart' | 'matteAcross' | 'matteDown' | 'matteLevels', Layer | readonly number[]>
>

/**
 * Cuts by a matte. Near its edge the colours know better how much of the old room shines through, wherever that differs from
 * somebody's own; and what does is replaced by the colour beside it, or a light room would leave a rim.
 */
const cutText = `${matteText}${plateText}
vec4 cut(vec4 c) {
  float known = matteAt();
  vec2 size = vec2(textureSize(matte, 0));
  float around = 0.0;
  for (float at = 0.0; at < 8.0; at++)
    around += matteAt(0.006 * max(size.x, size.y) / size * vec2(cos(at * 0.7854), sin(at * 0.7854))) / 8.0;
  vec4 behind = plateAt(plate); vec4 before = plateAt(front);
  vec3 room = behind.rgb / max(behind.a, 0.01);
  vec3 way = before.rgb / max(before.a, 0.01) - room;
  float near = smoothstep(0.02, 0.1, behind.a) * smoothstep(0.02, 0.1, before.a);
  float far = dot(way, way);
  float own = min(known, clamp(dot(c.rgb - room, way) / max(far, 0.001), 0.0, 1.0));
  float telling = near * smoothstep(0.06, 0.25, far) * smoothstep(0.0, 0.4, 1.0 - around);
  float alpha = mix(known, min(known, smoothstep(0.1, 0.9, own)), telling);
  return vec4(clamp(c.rgb + near * (1.0 - mix(known, own, telling)) * way, 0.0, 1.0), c.a * alpha);
}`

/** A picture in its place, with edges as soft as a pixel. */
export const placedText = (source: Layer | Planes, { green, matte }: { green: boolean; matte: boolean }): string =>
  `${passFront}
${sourceText(source)}
${green ? withoutGreenText : ''}
${matte ? cutText : ''}
uniform vec2 cornerStart; uniform vec2 cornerAcross; uniform vec2 cornerDown; uniform vec2 size; uniform float opacity;
void main() {
  vec2 place = cornerStart + uv.x * cornerAcross + uv.y * cornerDown;
  vec2 edge = clamp(min(place, 1.0 - place) * size + 0.5, 0.0, 1.0);
  vec4 c = sourceAt();
  ${green ? 'c = withoutGreen(c);' : ''}
  ${matte ? 'c = cut(c);' : ''}
  c.a *= edge.x * edge.y * opacity;
  color = vec4(c.rgb * c.a, c.a);
}`

export const copyText = `${passFront}uniform float opacity;
void main() { color = texture(image, uv) * opacity; }`
