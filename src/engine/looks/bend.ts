import { type Layer, passFront } from '@/engine/gpu/gpu'
import { type Frame, type Passes, sharpText } from '@/engine/gpu/passes'

/** Each place shows what lies as far away as the grid says, in shares of the longer side. */
const warpText = `${passFront}
uniform sampler2D moves; uniform vec4 frame;
${sharpText}
vec2 moveAt(vec2 place) {
  vec2 last = vec2(textureSize(moves, 0) - 1);
  vec2 at = clamp(place, 0.0, 1.0) * last; ivec2 low = ivec2(at); ivec2 high = min(low + 1, ivec2(last)); vec2 f = at - vec2(low);
  return mix(mix(texelFetch(moves, low, 0).rg, texelFetch(moves, ivec2(high.x, low.y), 0).rg, f.x),
    mix(texelFetch(moves, ivec2(low.x, high.y), 0).rg, texelFetch(moves, high, 0).rg, f.x), f.y);
}
void main() {
  vec2 at = uv * vec2(textureSize(image, 0));
  vec2 move = moveAt((frame.xy + at) / frame.zw) * max(frame.z, frame.w);
  color = move == vec2(0.0) ? texture(image, uv) : sharpAt(at + move);
}`

/** Over so long a move, as a share of the longer side, the picture without people comes in. */
const softMove = 0.003

/** The same where only people move: `behind` is the picture without them, `cover` tells where that is needed. */
const apartText = `${warpText.slice(0, warpText.indexOf('void main'))}
uniform sampler2D people; uniform sampler2D cover; uniform sampler2D behind;
vec4 behindAt(vec2 at, float needed) {
  vec2 place = (frame.xy + at) / frame.zw;
  return mix(sharpAt(at), texture(behind, place), smoothstep(0.02, 0.12, texture(cover, place).r) * needed);
}
void main() {
  vec2 at = uv * vec2(textureSize(image, 0));
  vec2 move = moveAt((frame.xy + at) / frame.zw);
  if (move == vec2(0.0)) { color = texture(image, uv); return; }
  vec2 from = at + move * max(frame.z, frame.w);
  // Where the picture begins to move, what was drawn behind people must not end in an edge.
  float needed = smoothstep(0.0, ${softMove}, length(move));
  float person = texture(people, (frame.xy + from) / frame.zw).r;
  vec4 c = sharpAt(from);
  vec4 rest = behindAt(at, needed);
  // At a soft edge what was behind it is exchanged. Beyond it nothing may follow, or lines would leave shadows.
  vec3 edge = clamp(c.rgb + (1.0 - person) * (rest - behindAt(from, needed)).rgb, 0.0, c.a);
  color = mix(rest, vec4(edge, c.a), smoothstep(0.03, 0.35, person));
}`

/** How far loose hair and soft edges stand off people, as a share of the longer side. */
export const coverShare = 0.012

/** People, the parts around them that need what is behind, and the picture without people. */
export interface ApartLayers {
  readonly people: Layer
  readonly cover: Layer
  readonly behind: Layer
}

/** Moves the picture's parts as a grid of the whole picture says; with `apart` only people. */
export function bent(
  { gpu }: Passes,
  image: Layer,
  grid: Layer,
  frame: Frame,
  apart?: ApartLayers | null,
): Layer | null {
  const uniforms = { image, moves: grid, frame: [frame.x, frame.y, frame.width, frame.height], ...apart }
  return gpu.draw(apart ? apartText : warpText, uniforms, image.width, image.height)
}
