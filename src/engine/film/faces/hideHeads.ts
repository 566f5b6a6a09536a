import type { Cover } from '@/engine/film/faces/cover'
import type { Laid } from '@/engine/film/place'
import type { Place } from '@/engine/film/scene'
import { type Box, type Layer, passFront } from '@/engine/gpu/gpu'
import type { Passes } from '@/engine/gpu/passes'
import { faceSoftness } from '@/engine/vision/face/softness'

const partText = `${passFront}uniform vec2 start; uniform vec2 size;
void main() { color = texture(image, start + uv * size); }`

/** Within an ellipse, soft at its very edge, and only where its picture lies: beside that are other things. */
const coverText = `${passFront}uniform vec2 size; uniform vec2 axes; uniform vec2 lean;
uniform vec2 middle; uniform vec2 reach; uniform vec2 turn;
vec2 turned(vec2 way, vec2 by) { return vec2(way.x * by.x + way.y * by.y, way.y * by.x - way.x * by.y); }
void main() {
  vec2 away = (uv - 0.5) * size;
  float far = length(turned(away, lean) / axes);
  bool isInPicture = all(lessThan(abs(turned(away - middle, turn)), reach));
  color = isInPicture ? texture(image, uv) * (1.0 - smoothstep(0.92, 1.0, far)) : vec4(0.0);
}`

/** A cover is so much wider than half of a face. */
const coverRoom = 0.72
/** What is known of nobody's face yet is hidden as a whole. */
const wholeSoftness = 0.05

/** Brings a cover from the shares of a picture to where that lies, in pixels. */
export function laidCover(cover: Cover, place: Laid, { crop, mirrored }: Pick<Place, 'crop' | 'mirrored'>): Cover {
  const { middle, width, height, rotation } = place
  const across = (cover.x - crop.left) / (crop.right - crop.left) - 0.5
  const x = (mirrored ? -across : across) * width
  const y = ((cover.y - crop.top) / (crop.bottom - crop.top) - 0.5) * height
  const [cos, sin] = [Math.cos(rotation), Math.sin(rotation)]
  const scale = width / (crop.right - crop.left)
  return {
    x: middle[0] + x * cos - y * sin,
    y: middle[1] + x * sin + y * cos,
    across: cover.across * scale,
    down: cover.down * scale,
    angle: (mirrored ? -cover.angle : cover.angle) + rotation,
  }
}

/** Blurs what lies under a cover of a picture, both in pixels of the layer. */
export function hideHead(
  passes: Passes,
  layer: Layer,
  picture: Laid,
  { x, y, across, down, angle }: Cover,
  strength: number,
): void {
  // Sizes that come again share their memory.
  const reach = 16 * Math.ceil((Math.max(across, down) + 1) / 16)
  const box = { x: Math.round(x) - reach, y: Math.round(y) - reach, width: 2 * reach, height: 2 * reach }
  const isSeen = box.x < layer.width && box.y < layer.height && box.x + box.width > 0 && box.y + box.height > 0
  if (!isSeen) return
  const lean = [Math.cos(angle), Math.sin(angle)]
  const softness = faceSoftness(strength) * (across / coverRoom)
  drawBlurred(passes, layer, picture, box, softness, { axes: [across, down], lean })
}

/** Blurs all of a picture. */
export function hideAll(passes: Passes, layer: Layer, picture: Laid): void {
  const box = { x: 0, y: 0, width: layer.width, height: layer.height }
  const far = 9 * Math.max(box.width, box.height)
  const softness = wholeSoftness * Math.max(box.width, box.height)
  drawBlurred(passes, layer, picture, box, softness, { axes: [far, far], lean: [1, 0] })
}

function drawBlurred(
  passes: Passes,
  layer: Layer,
  { middle, width, height, rotation }: Laid,
  box: Box,
  softness: number,
  shape: Readonly<Record<'axes' | 'lean', readonly number[]>>,
): void {
  const { gpu } = passes
  const start = [box.x / layer.width, box.y / layer.height]
  const size = [box.width / layer.width, box.height / layer.height]
  const part = gpu.draw(partText, { image: layer, start, size }, box.width, box.height)!
  const blurred = passes.blurred(part, Math.max(0.5, softness))
  gpu.release(part)
  const picture = {
    middle: [middle[0] - box.x - box.width / 2, middle[1] - box.y - box.height / 2],
    // Pixels at its edge are its own in part.
    reach: [width / 2 + 1, height / 2 + 1],
    turn: [Math.cos(rotation), Math.sin(rotation)],
  }
  gpu.drawOver(layer, coverText, { image: blurred, size: [box.width, box.height], ...shape, ...picture }, box)
  gpu.release(blurred)
}
