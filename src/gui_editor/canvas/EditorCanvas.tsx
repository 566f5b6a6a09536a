import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import type { LivePhoto } from '@/engine/looks/livePhoto'
import { Bitmap } from '@/gui_editor/canvas/Bitmap'
import styles from '@/gui_editor/canvas/EditorCanvas.module.css'
import type { Shown } from '@/gui_editor/session/StepPictures'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { PanZoomView } from '@/gui_widgets/images/PanZoomView'
import type { PanZoomController } from '@/gui_widgets/images/panZoom'
import { useValue, type Value } from '@/platform/notifier'

/** A picture is enlarged at most so far: a pixel is then as wide as a finger can aim. */
const largestScale = 16
/** From here on the copy as large as the screen shows its pixels. */
const closeScale = 1.5

interface EditorCanvasProps {
  session: {
    readonly shown: Value<Shown | null>
    readonly compared: Value<ImageBitmap | null>
    readonly live: Value<LivePhoto | null>
  }
  controller: PanZoomController
  /** Gets the layer over the picture. */
  onOverlay: (element: HTMLElement | null) => void
}

/** The picture that is being edited; two fingers, the wheel or a double tap zoom and move it. */
export function EditorCanvas({ session, controller, onOverlay }: EditorCanvasProps) {
  const shown = useValue(session.shown)
  const compared = useValue(session.compared)
  const live = useValue(session.live)
  const sharp = useWholePicture(shown, controller)
  const picture = useRef<HTMLDivElement>(null)
  // What lies over the picture keeps its size on the screen by this.
  useLayoutEffect(() => {
    const note = ({ scale }: { scale: number }) => picture.current?.style.setProperty('--zoom', String(scale))
    note(controller.value)
    return controller.listen(note)
  })
  if (!shown) return <ProgressRing size={40} className={styles.waiting} />
  const { width, height } = shown
  return (
    <PanZoomView className={styles.canvas} controller={controller} shape={width / height} maxScale={largestScale}>
      <div className={styles.stage}>
        <div ref={picture} className={styles.picture} style={{ '--width': width, '--height': height } as CSSProperties}>
          <Bitmap image={compared ?? shown.image} className={styles.image} />
          {sharp && <WholePicture image={sharp} hidden={compared !== null || live !== null} />}
          {live && !compared && <LivePicture live={live} />}
          <div ref={onOverlay} className={styles.overlay} hidden={compared !== null} data-own-touches />
        </div>
      </div>
    </PanZoomView>
  )
}

/** The picture in all its pixels, once somebody looks so closely that the small copy would blur. */
function useWholePicture(shown: Shown | null, controller: PanZoomController): ImageBitmap | null {
  const [whole, setWhole] = useState<{ of: ImageBitmap; image: ImageBitmap } | null>(null)
  useEffect(() => {
    if (!shown?.path || shown.image.width >= shown.width) return
    const { path, image: of } = shown
    let [closed, asked] = [false, false]
    const look = async () => {
      if (asked || controller.value.scale < closeScale) return
      asked = true
      const image = await platform()
        .codec.decode(path)
        .catch(() => null)
      if (closed) image?.close()
      else if (image) setWhole({ of, image })
    }
    void look()
    const stop = controller.listen(() => void look())
    return () => {
      closed = true
      stop()
      setWhole(null)
    }
  }, [shown, controller])
  return whole && whole.of === shown?.image ? whole.image : null
}

function WholePicture({ image, hidden }: { image: ImageBitmap; hidden: boolean }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    // Handed over without a copy: drawing this many pixels would hold up the fingers.
    canvas.current!.getContext('bitmaprenderer')!.transferFromImageBitmap(image)
  }, [image])
  return <canvas ref={canvas} className={styles.image} hidden={hidden} />
}

function LivePicture({ live }: { live: LivePhoto }) {
  const host = useRef<HTMLDivElement>(null)
  useEffect(() => live.mount(host.current!), [live])
  return <div ref={host} className={styles.image} />
}
