/*
 * Shows a list of pictures in an endless round, either fading in place or moving past in a row.
 * Both ways take a clock's share of the round and write styles straight to the elements, so no
 * frame needs a render. The fading one gets its opacities from a pure function of that share.
 */
import { useRef } from 'react'
import { useClock } from '@/gui_widgets/animated/clock'
import styles from '@/gui_widgets/animated/Slideshow.module.css'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { clamp } from '@/platform/numbers'

interface SlideshowProps {
  srcs: readonly string[]
  /** "marquee" moves the pictures past; anything else fades from one to the next. */
  mode: string
  intervalMs: number
  fadeMs: number
  itemWidth: number
  itemHeight: number
  gap: number
  radius: number
  durationMs: number
}

/** The opacity of each of `count` pictures at `t` of the whole round. */
export function slideshowOpacities(t: number, count: number, intervalMs: number, fadeMs: number): number[] {
  // The whole part picks the picture, the fraction is how much of its interval has passed.
  const place = t * count
  // The remainder brings t = 1 back to the first picture.
  const shown = Math.floor(place) % count
  const time = (place - Math.floor(place)) * intervalMs
  // The fade fills the end of the interval. With 3 pictures, 4000 ms each and a fade of 1000, t =
  // 0.3 gives place 0.9 and time 3600: the first picture is at 0.4 and the second at 0.6. A fade
  // of 0 ends in the first branch and never divides.
  const fade = time <= intervalMs - fadeMs ? 0 : clamp((time - (intervalMs - fadeMs)) / fadeMs)
  return Array.from({ length: count }, (_, index) =>
    index === shown ? 1 - fade : index === (shown + 1) % count ? fade : 0,
  )
}

export function Slideshow(props: SlideshowProps) {
  // Keeps an empty list out of both, where a count of 0 would give a round without length.
  if (props.srcs.length === 0) return null
  return props.mode === 'marquee' ? <Marquee {...props} /> : <CrossFade {...props} />
}

function CrossFade({ srcs, intervalMs, fadeMs }: SlideshowProps) {
  const host = useRef<HTMLDivElement>(null)
  const pictures = useRef<(HTMLDivElement | null)[]>([])
  const count = srcs.length
  useClock(host, { durationMs: intervalMs * count, repeat: true }, (t) => {
    const opacities = slideshowOpacities(t, count, intervalMs, fadeMs)
    for (const [index, picture] of pictures.current.entries())
      if (picture) {
        picture.style.opacity = `${opacities[index] ?? 0}`
        // Pictures at opacity 0 are hidden altogether, which leaves at most two visible.
        picture.style.visibility = opacities[index] ? '' : 'hidden'
      }
  })
  return (
    <div ref={host} className={styles.frame}>
      {srcs.map((src, index) => (
        <div
          key={`${index} ${src}`}
          ref={(picture) => {
            pictures.current[index] = picture
          }}
          className={styles.picture}
        >
          <MediaImage src={src} fit="cover" />
        </div>
      ))}
    </div>
  )
}

function Marquee({ srcs, itemWidth, itemHeight, gap, radius, durationMs }: SlideshowProps) {
  const host = useRef<HTMLDivElement>(null)
  const row = useRef<HTMLDivElement>(null)
  // One round, with the gap after its last item, so that a shift by it puts the second copy
  // exactly where the first began and the restart isn't seen. Five items of 110 with a gap of 10
  // make 600, which asks for 2400 / 600 + 1 = 5 copies below.
  const way = srcs.length * (itemWidth + gap)
  useClock(host, { durationMs, repeat: true }, (t) => {
    row.current!.style.transform = `translateX(${-t * way}px)`
  })
  // Wide screens show more than two rounds of a short list.
  const rounds = Math.max(2, Math.ceil(2400 / Math.max(way, 1)) + 1)
  return (
    <div ref={host} className={styles.lane} style={{ height: itemHeight }}>
      <div ref={row} className={styles.row} style={{ gap }}>
        {Array.from({ length: rounds }, () => srcs)
          .flat()
          .map((src, index) => (
            <span key={index} className={styles.item} style={{ width: itemWidth, height: itemHeight }}>
              <MediaImage src={src} fit="cover" radius={radius} />
            </span>
          ))}
      </div>
    </div>
  )
}
