import { useLayoutEffect, useRef } from 'react'

/** Shows a decoded picture over the whole of its place. */
export function Bitmap({ image, className }: { image: ImageBitmap; className?: string }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const { width, height } = image
    // Setting the size also clears the canvas, which transparent pictures need.
    Object.assign(canvas.current!, { width, height })
    canvas.current!.getContext('2d')!.drawImage(image, 0, 0)
  }, [image])
  const fill = { display: 'block', inlineSize: '100%', blockSize: '100%' }
  return <canvas ref={canvas} className={className} style={fill} />
}
