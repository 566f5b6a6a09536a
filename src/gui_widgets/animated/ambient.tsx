/*
 * Decorations that move by themselves: a swelling glow, a slowly zooming picture and drifting
 * dots. Each hands a clock a callback that changes its element directly, without a render. The
 * dots are computed afresh from the elapsed time on every frame, so nothing about them is stored
 * between frames; the glow and the dots are hidden from screen readers.
 */
import { type ReactNode, useRef } from 'react'
import styles from '@/gui_widgets/animated/ambient.module.css'
import { useClock } from '@/gui_widgets/animated/clock'
import { easeInOut, lerp } from '@/gui_widgets/animated/curves'
import { type Painter, paintable, repaint } from '@/gui_widgets/animated/Painting'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { clamp } from '@/platform/numbers'

interface HaloProps {
  color: string
  color2: string
  /** One swell; it goes there and back. */
  durationMs: number
  opacity0: number
  opacity1: number
}

const faded = (color: string, percent: number) => `color-mix(in srgb, ${color} ${percent}%, transparent)`

/** A softly pulsing glow that fills its box. */
export function Halo({ color, color2, durationMs, opacity0, opacity1 }: HaloProps) {
  const host = useRef<HTMLDivElement>(null)
  // Eased on the way there and back, so the glow slows down at both ends instead of turning
  // sharply.
  useClock(host, { durationMs, repeat: true, reverse: true, restAt: 0.5 }, (t) => {
    host.current!.style.opacity = `${lerp(opacity0, opacity1, easeInOut(t))}`
  })
  return (
    <div ref={host} className={styles.halo} aria-hidden>
      <span
        style={{
          background: `radial-gradient(circle 70cqmin, ${faded(color, 55)}, ${faded(color2, 22)} 45%, transparent 70%)`,
        }}
      />
    </div>
  )
}

interface KenBurnsProps {
  src: string
  durationMs: number
  maxScale: number
  mask: boolean
  radius: number
  child?: ReactNode
}

/** A picture that slowly zooms in and out. */
export function KenBurns({ src, durationMs, maxScale, mask, radius, child }: KenBurnsProps) {
  const host = useRef<HTMLDivElement>(null)
  const picture = useRef<HTMLDivElement>(null)
  useClock(host, { durationMs, repeat: true, reverse: true }, (t) => {
    picture.current!.style.transform = `scale(${lerp(1, maxScale, easeInOut(t))})`
  })
  return (
    <div ref={host} className={styles.frame} style={{ borderRadius: Math.max(radius, 0) }}>
      <div ref={picture} className={styles.picture}>
        <MediaImage src={src} fit="cover" />
      </div>
      {mask && <span className={styles.mask} />}
      {child}
    </div>
  )
}

export interface ParticleSpec {
  /**
   * A share of the width, while `bottom` is a length in logical pixels; `dur` and `delay` are in
   * milliseconds.
   */
  x: number
  bottom: number
  dur: number
  delay: number
  /**
   * A diameter; undefined takes the common `size`.
   */
  size: number | undefined
}

interface ParticlesProps {
  count: number
  color: string
  /**
   * If empty, `count` free dots in `color` are drawn instead of bubbles.
   */
  positions: readonly ParticleSpec[]
  size: number
  color0: string
  color1: string
  travel: number
}

const riseMs = 7000
const minute = 60_000

export interface Particle {
  x: number
  y: number
  opacity: number
}

/** Dot `index` of `count` on its way from the bottom to the top; x and y are shares of the room. */
export function freeParticle(index: number, count: number, elapsedMs: number): Particle {
  // The dots are spread evenly over one rise. Dot 1 of 4 at 3500 ms has phase 0.5 + 0.25 = 0.75,
  // so y is 0.25 and it has begun to fade.
  const phase = ((elapsedMs % riseMs) / riseMs + index / count) % 1
  // The step of 0.37 scatters neighbours: 0.13, 0.5, 0.87, 0.24. The sine makes a dot invisible at
  // both ends, where it jumps from top to bottom.
  return { x: (index * 0.37 + 0.13) % 1, y: 1 - phase, opacity: clamp(Math.sin(phase * Math.PI)) * 0.85 }
}

/** A placed bubble: how far it has risen, from 0 to 1, and how clearly it shows. */
export function bubble({ dur, delay }: ParticleSpec, elapsedMs: number): { risen: number; opacity: number } {
  // Keeps a duration of 0 from dividing by 0.
  const life = Math.max(dur, 1)
  // The second remainder turns a negative one positive. At 0 ms, a delay of 1000 in a life of 4000
  // gives 3000 / 4000 = 0.75: a delay shifts the phase, and the bubble doesn't wait for it.
  const risen = clamp(((((elapsedMs - delay) % life) + life) % life) / life)
  // Three lines that meet at their ends: up to 0.85 at 0.12, down to 0.5 at 0.8, and out to 0 at
  // 1, so the opacity doesn't jump, not even at the restart.
  const opacity =
    risen < 0.12
      ? (risen / 0.12) * 0.85
      : risen < 0.8
        ? 0.85 - ((risen - 0.12) / 0.68) * 0.35
        : (1 - (risen - 0.8) / 0.2) * 0.5
  return { risen, opacity: clamp(opacity) }
}

const paintParticles =
  ({ count, color, positions, size, color0, color1, travel }: ParticlesProps, elapsedMs: number): Painter =>
  (canvas, width, height) => {
    const circle = (x: number, y: number, radius: number) => {
      canvas.beginPath()
      // `arc` throws on a negative radius.
      canvas.arc(x, y, Math.max(radius, 0), 0, 2 * Math.PI)
      canvas.fill()
    }
    if (positions.length === 0) {
      canvas.fillStyle = color
      for (let index = 0; index < count; index++) {
        const { x, y, opacity } = freeParticle(index, count, elapsedMs)
        canvas.globalAlpha = opacity
        circle(x * width, y * height, 2.5)
      }
      return
    }
    for (const spec of positions) {
      const { risen, opacity } = bubble(spec, elapsedMs)
      const radius = (spec.size ?? size) / 2
      // The canvas counts y downwards, so `bottom` and the risen way are taken off the height.
      const [x, y] = [spec.x * width, height - spec.bottom - travel * risen]
      // Gradient points belong to the canvas and not to the shape, so each bubble needs its own at
      // its present place.
      const fill = canvas.createLinearGradient(x - radius, y - radius, x + radius, y + radius)
      fill.addColorStop(0, color0)
      fill.addColorStop(1, color1)
      canvas.globalAlpha = opacity
      canvas.fillStyle = fill
      circle(x, y, radius)
    }
  }

/** Glowing dots that drift upwards and let every touch through. */
export function Particles(props: ParticlesProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // Filled on the first frame after a render and kept until the next render, so that computed
  // styles aren't read on every frame. A changed CSS variable therefore shows after the next
  // render.
  let colors: Pick<ParticlesProps, 'color' | 'color0' | 'color1'> | undefined
  useClock(canvas, { durationMs: minute, repeat: true, restAt: 0.03 }, (t) => {
    colors ??= {
      color: paintable(canvas.current!, props.color),
      color0: paintable(canvas.current!, props.color0),
      color1: paintable(canvas.current!, props.color1),
    }
    // The share of the minute becomes elapsed milliseconds; `repaint` resets the context first, so
    // no alpha or fill is left from the last frame.
    repaint(canvas.current!, paintParticles({ ...props, ...colors }, t * minute))
  })
  return <canvas ref={canvas} className={styles.particles} aria-hidden />
}
