import { service } from '@/app/environment'
import { PanZoomController, type Point } from '@/gui_widgets/images/panZoom'
import type { Stop } from '@/platform/notifier'

/** The zoom of the editors' canvas, one for the app: the canvas draws by it, and tools move it. */
class CanvasZoom {
  controller = new PanZoomController()
  /** What the controller last reported; nothing before the first gesture. */
  scale: number | null = null
  position: Point = { x: 0, y: 0 }
  /** Holds the canvas at scale 1. */
  zoomLocked = false
  viewGesturesDisabled = false
  #stop: Stop = this.#follow()

  /** A fresh controller for the next picture. */
  reset(): void {
    this.#stop()
    this.scale = null
    this.zoomLocked = false
    this.viewGesturesDisabled = false
    this.controller = new PanZoomController()
    this.#stop = this.#follow()
  }

  #follow(): Stop {
    return this.controller.listen(({ scale, position }) => {
      this.scale = scale
      this.position = position
    })
  }
}

export const canvasZoom = service(() => new CanvasZoom())
