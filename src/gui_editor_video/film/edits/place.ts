import type { CanvasTransform, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { valueAt } from '@/engine/film/keyframes'
import type { Placement } from '@/engine/vision/visionEngine'
import { straightened } from '@/gui_editor_video/film/canvasShapes'
import { scalesTurned } from '@/gui_editor_video/film/edits/canvas'
import { setValues } from '@/gui_editor_video/film/edits/values'
import { find } from '@/gui_editor_video/film/timeline'

/**
 * Moves, scales and turns something on the picture by as much as lies between two boxes. It takes the change and not the
 * new place: what lies there may have got another shape meanwhile.
 */
export function placeAnew(
  film: VideoProjectDocument,
  id: string,
  [from, to]: readonly [from: Placement, to: Placement],
  seconds: number,
  reach?: number,
): VideoProjectDocument {
  const found = find(film, id)
  if (!found) return film
  const { item, list } = found
  const at = (key: Parameters<typeof valueAt>[1]) => valueAt(item, key, seconds - item.startSec)
  const [dx, dy, scale, turn] = [to.x - from.x, to.y - from.y, to.width / from.width, to.angle - from.angle]
  if (list === 'videoClips') {
    const values = {
      canvasPosX: at('canvasPosX') + dx,
      canvasPosY: at('canvasPosY') + dy,
      canvasScale: at('canvasScale') * scale,
      canvasRotation: at('canvasRotation') + turn,
    }
    return setValues(film, id, values, seconds, reach)
  }
  const [width, height] = [at('sizeW'), at('sizeH')]
  const values = {
    posX: at('posX') + dx - (width * (scale - 1)) / 2,
    posY: at('posY') + dy - (height * (scale - 1)) / 2,
    sizeW: width * scale,
    sizeH: height * scale,
    rotation: at('rotation') + turn,
  }
  return setValues(film, id, values, seconds, reach)
}

/** From here on a clip that fills the canvas is larger than one that fits. */
const leastFill = 1.01
const still = 0.01

/** A clip that shows whole and straight fills the canvas next, any other shows whole again. It lies as it lay. */
export function filledOrWhole(film: VideoProjectDocument, clip: TimelineItem): CanvasTransform {
  const { dx, dy, scale, rotation } = clip.transform
  const { angle } = straightened(rotation)
  const { whole, fill } = scalesTurned(film, clip, angle)
  const isWhole =
    Math.hypot(dx, dy) < still && Math.abs(scale / whole - 1) < still && Math.abs(rotation - angle) < still
  const next = isWhole && fill / whole > leastFill ? fill : whole
  return { ...clip.transform, dx: 0, dy: 0, scale: next, rotation: angle }
}
