import { type CSSProperties, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { useLatest } from '@/gui_widgets/animated/onScreen'

/** A drawing of its inputs alone: the same inputs paint the same picture. Lengths are in logical pixels. */
export type Painter = (canvas: CanvasRenderingContext2D, width: number, height: number) => void

interface PaintingProps {
  paint: Painter
  className?: string
  style?: CSSProperties
  canvas?: RefObject<HTMLCanvasElement | null>
}

/** Shows a painter in the room it is given. It paints again when it is rendered again or changes its size. */
export function Painting({ paint, className, style, canvas }: PaintingProps) {
  const own = useRef<HTMLCanvasElement>(null)
  const host = canvas ?? own
  const latest = useLatest(paint)
  useLayoutEffect(() => {
    if (host.current) repaint(host.current, paint)
  })
  useEffect(() => {
    const element = host.current
    if (!element) return
    const observer = new ResizeObserver(() => repaint(element, latest.current))
    observer.observe(element)
    // Texts are painted in another font until the app's own has arrived.
    if (document.fonts.status === 'loading') void document.fonts.ready.then(() => repaint(element, latest.current))
    return () => observer.disconnect()
  }, [host, latest])
  return (
    <canvas
      ref={host}
      className={className}
      style={{ display: 'block', width: '100%', height: '100%', ...style }}
      aria-hidden
    />
  )
}

/** Clears the canvas, fits its pixels to its place on the screen, and paints. */
export function repaint(canvas: HTMLCanvasElement, paint: Painter): void {
  const [width, height, ratio] = [canvas.clientWidth, canvas.clientHeight, devicePixelRatio]
  const context = canvas.getContext('2d')
  if (!context || width === 0 || height === 0) return
  const [across, down] = [Math.round(width * ratio), Math.round(height * ratio)]
  if (canvas.width !== across || canvas.height !== down) Object.assign(canvas, { width: across, height: down })
  context.reset()
  context.scale(ratio, ratio)
  paint(context, width, height)
}

/** A canvas knows no CSS variables: a colour with the values that they have at `place`. */
export const paintable = (place: Element, color: string): string =>
  color.replace(/var\((--[\w-]+)\)/g, (_, name: string) => getComputedStyle(place).getPropertyValue(name).trim())
