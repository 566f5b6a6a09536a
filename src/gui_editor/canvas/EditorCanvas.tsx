import { type CSSProperties, useEffect, useLayoutEffect, useRef } from 'react'
import styles from '@/gui_editor/canvas/EditorCanvas.module.css'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { PanZoomView } from '@/gui_widgets/images/PanZoomView'
import type { PanZoomController } from '@/gui_widgets/images/panZoom'
import { useValue } from '@/platform/notifier'

/** A picture is enlarged at most so far: a pixel is then as wide as a finger can aim. */
const largestScale = 16

interface EditorCanvasProps {
  session: EditSession
  controller: PanZoomController
  /** Gets the layer over the picture. */
  onOverlay: (element: HTMLElement | null) => void
}

/** The picture that is being edited; two fingers, the wheel or a double tap zoom and move it. */
export function EditorCanvas({ session, controller, onOverlay }: EditorCanvasProps) {
  const shown = useValue(session.shown)
  const compared = useValue(session.compared)
  const live = useValue(session.live)
  if (!shown) return <div className={styles.canvas} />
  const { width, height } = shown
  return (
    <PanZoomView className={styles.canvas} controller={controller} maxScale={largestScale}>
      <div className={styles.stage}>
        <div className={styles.picture} style={{ '--width': width, '--height': height } as CSSProperties}>
          <Picture image={compared ?? shown.image} />
          {live && !compared && <LivePicture key="live" mount={(host) => live.mount(host)} />}
          <div ref={onOverlay} className={styles.overlay} hidden={compared !== null} />
        </div>
      </div>
    </PanZoomView>
  )
}

function Picture({ image }: { image: ImageBitmap }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const { current } = canvas
    if (!current) return
    // Setting the size also clears the canvas, which transparent pictures need.
    current.width = image.width
    current.height = image.height
    current.getContext('2d')!.drawImage(image, 0, 0)
  }, [image])
  return <canvas ref={canvas} className={styles.image} data-testid="picture" />
}

function LivePicture({ mount }: { mount: (host: HTMLElement) => () => void }) {
  const host = useRef<HTMLDivElement>(null)
  const start = useRef(mount)
  useEffect(() => start.current(host.current!), [])
  return <div ref={host} className={styles.image} />
}
