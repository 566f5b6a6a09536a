import { passFront } from '@/engine/gpu/gpu'
import { type Planes, planesText } from '@/engine/looks/planes'

const layerText = `
uniform vec2 start; uniform vec2 across; uniform vec2 down;
vec4 sourceAt() {
  vec4 c = texture(image, start + uv.x * across + uv.y * down);
  return c.a > 0.0 ? vec4(c.rgb / c.a, c.a) : c;
}`

/** Takes the colour of a screen out of the picture, and what of it shines on edges. */
const greenText = `
uniform vec3 green;
float greenness(vec3 c) { return c.g - max(c.r, c.b); }
vec4 withoutGreen(vec4 c) {
  float alpha = 1.0 - clamp((greenness(c.rgb) / max(greenness(green), 0.01) - 0.06) / 0.84, 0.0, 1.0);
  vec3 own = clamp((c.rgb - (1.0 - alpha) * green) / max(alpha, 0.01), 0.0, 1.0);
  return vec4(own.r, min(own.g, max(own.r, own.b)), own.b, c.a * alpha);
}`

const matteText = `
uniform sampler2D matte; uniform vec2 matteStart; uniform vec2 matteAcross; uniform vec2 matteDown; uniform vec2 matteLevels;
float matteAt() {
  float grey = texture(matte, matteStart + uv.x * matteAcross + uv.y * matteDown).r;
  return clamp((grey - matteLevels.x) * matteLevels.y, 0.0, 1.0);
}`

/** A picture in its place, with edges as soft as a pixel. */
export const placedText = (planes: Planes | null, { green, matte }: { green: boolean; matte: boolean }): string =>
  `${passFront}
${planes ? planesText(planes) : layerText}
${green ? greenText : ''}
${matte ? matteText : ''}
uniform vec2 cornerStart; uniform vec2 cornerAcross; uniform vec2 cornerDown; uniform vec2 size; uniform float opacity;
void main() {
  vec2 place = cornerStart + uv.x * cornerAcross + uv.y * cornerDown;
  vec2 edge = clamp(min(place, 1.0 - place) * size + 0.5, 0.0, 1.0);
  vec4 c = sourceAt();
  ${green ? 'c = withoutGreen(c);' : ''}
  ${matte ? 'c.a *= matteAt();' : ''}
  c.a *= edge.x * edge.y * opacity;
  color = vec4(c.rgb * c.a, c.a);
}`

export const copyText = `${passFront}uniform float opacity;
void main() { color = texture(image, uv) * opacity; }`
