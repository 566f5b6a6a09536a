import type { FacePlace } from '@/engine/vision/visionEngine'
import { onStep } from '@/gui_widgets/animated/frames'
import type { PanZoomController, PanZoomValue } from '@/gui_widgets/images/panZoom'
import type { Stop } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** So much of the face's width shows on each side of it. */
const around = 0.5
const largestScale = 5
const whole: PanZoomValue = { scale: 1, position: { x: 0, y: 0 } }
const moveMs = 200

export const showFace = (face: FacePlace, overlay: HTMLElement, zoom: PanZoomController): void =>
  moveView(zoom, viewOf(face, overlay))

export const showWhole = (zoom: PanZoomController): void => moveView(zoom, whole)

/** A person who zooms meanwhile has their way. */
function moveView(zoom: PanZoomController, to: PanZoomValue): void {
  const from = zoom.value
  let [shown, share] = [from, 0]
  const between = (one: number, other: number) => one + (other - one) * share
  const stop = onStep((elapsed) => {
    if (zoom.value !== shown) return stop()
    share = Math.min(1, share + elapsed / moveMs)
    const position = { x: between(from.position.x, to.position.x), y: between(from.position.y, to.position.y) }
    shown = { scale: between(from.scale, to.scale), position }
    zoom.value = shown
    if (share === 1) stop()
  })
}

/**
 * Brings a face close until the answer is called, and again when panels change the room. Once a person zooms, that counts.
 * `overlay` lies exactly over the picture.
 */
export function holdFaceClose(face: FacePlace, overlay: HTMLElement, zoom: PanZoomController): Stop {
  let scale = zoom.value.scale
  const observer = new ResizeObserver(() => {
    // Hidden while a person compares.
    if (!overlay.offsetWidth) return
    if (zoom.value.scale !== scale) return observer.disconnect()
    zoom.value = viewOf(face, overlay)
    scale = zoom.value.scale
  })
  observer.observe(overlay)
  return () => {
    observer.disconnect()
    zoom.value = whole
  }
}

function viewOf(face: FacePlace, overlay: HTMLElement): PanZoomValue {
  const stage = overlay.parentElement!.parentElement!
  const [width, height] = [overlay.offsetWidth, overlay.offsetHeight]
  const room = face.width * width * around
  const scale = clamp(
    Math.min(
      stage.offsetWidth / (face.width * width + 2 * room),
      stage.offsetHeight / (face.height * height + 2 * room),
    ),
    1,
    largestScale,
  )
  // No empty border beside the picture.
  const along = (place: number, size: number, view: number) => {
    const reach = Math.max(0, (size * scale - view) / 2)
    return clamp((0.5 - place) * size * scale, -reach, reach)
  }
  return {
    scale,
    position: { x: along(face.x, width, stage.offsetWidth), y: along(face.y, height, stage.offsetHeight) },
  }
}
