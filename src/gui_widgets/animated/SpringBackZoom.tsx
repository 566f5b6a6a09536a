/*
 * Wraps its children in a pan and zoom view that doesn't keep its place: the end of a scale
 * gesture starts a short tween of the shared controller back to scale 1 and position 0.
 */
import { type ReactNode, useState } from 'react'
import { tween } from '@/gui_widgets/animated/clock'
import { easeOut, lerp } from '@/gui_widgets/animated/curves'
import { PanZoomView } from '@/gui_widgets/images/PanZoomView'
import { PanZoomController } from '@/gui_widgets/images/panZoom'

const backMs = 200

/** Lets two fingers look closer; released, everything springs back into place. */
export function SpringBackZoom({ children }: { children: ReactNode }) {
  const [controller] = useState(() => new PanZoomController())
  const springBack = () => {
    // Read once, before the tween writes to the controller, so that every frame eases from the
    // point of release.
    const { scale, position } = controller.value
    tween(backMs, (t) => {
      const share = easeOut(t)
      controller.value = {
        scale: lerp(scale, 1, share),
        position: { x: lerp(position.x, 0, share), y: lerp(position.y, 0, share) },
      }
    })
  }
  return (
    <PanZoomView controller={controller} minScale={1} maxScale={4} onScaleEnd={springBack}>
      {children}
    </PanZoomView>
  )
}
