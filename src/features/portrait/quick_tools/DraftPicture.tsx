import { useLayoutEffect, useRef } from 'react'
import styles from '@/features/portrait/quick_tools/ToolDialog.module.css'

/** A picture that lies in no file, since a better one will soon take its place. */
export function DraftPicture({ image }: { image: ImageBitmap }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    canvas.current!.getContext('2d')!.drawImage(image, 0, 0)
  }, [image])
  return <canvas ref={canvas} className={styles.draft} width={image.width} height={image.height} aria-hidden />
}
