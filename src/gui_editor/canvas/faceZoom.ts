import type { FacePlace } from '@/engine/vision/visionEngine'
import type { PanZoomController } from '@/gui_widgets/images/panZoom'
import type { Stop } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/** So much of the face's width shows on each side of it. */
const around = 0.5
const largestScale = 5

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
    zoomToFace(face, overlay, zoom)
    scale = zoom.value.scale
  })
  observer.observe(overlay)
  return () => {
    observer.disconnect()
    zoom.value = { scale: 1, position: { x: 0, y: 0 } }
  }
}

function zoomToFace(face: FacePlace, overlay: HTMLElement, zoom: PanZoomController): void {
  const stage = overlay.parentElement?.parentElement
  if (!stage) return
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
  zoom.value = {
    scale,
    position: { x: along(face.x, width, stage.offsetWidth), y: along(face.y, height, stage.offsetHeight) },
  }
}
