import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { useReducedMotion } from '@/gui_widgets/animated/clock'
import { useIsCurrentFlowPage } from '@/gui_widgets/animated/flowPageScope'
import { useLatest, watchOnScreen } from '@/gui_widgets/animated/onScreen'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useMediaUrl } from '@/gui_widgets/video/mediaUrl'

interface LottieViewProps {
  src: string
  width?: number
  height?: number
  fit?: 'contain' | 'cover' | 'fill'
  repeat?: boolean
  /** When its first picture is drawn. */
  onReady?: () => void
  /** At the end of a single run. */
  onEnd?: () => void
  /** In place of the mark that stands for a file that cannot be shown. */
  onFail?: () => void
}

const aspects = { contain: 'xMidYMid meet', cover: 'xMidYMid slice', fill: 'none' }

// The light build runs no expressions: nothing in a file is evaluated as code.
export const loadPlayer = async () => (await import('lottie-web/build/player/lottie_light')).default

const loadedTexts = service(() => new Map<string, Promise<string>>())

/** Every file is fetched once, unless that fails. */
function animationText(url: string): Promise<string> {
  const texts = loadedTexts()
  const loading =
    texts.get(url) ??
    fetch(url).then(async (response) => {
      if (!response.ok) throw new Error(`The host answered ${response.status}`)
      return response.text()
    })
  texts.set(url, loading)
  loading.catch(() => texts.delete(url))
  return loading
}

/** A vector animation from a file. It rests while nobody can see it. */
export function LottieView({ src, width, height, fit = 'contain', repeat = true, ...events }: LottieViewProps) {
  const host = useRef<HTMLSpanElement>(null)
  const url = useMediaUrl(src)
  const current = useIsCurrentFlowPage()
  const still = useReducedMotion()
  const latest = useLatest(events)
  const [failedUrl, setFailedUrl] = useState<string>()

  // One that is not looked at stands still; it goes on from there.
  const plays = useRef(() => {})
  const moves = current && !still
  const latestMoves = useLatest(moves)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what it reads is the newest value
  useEffect(() => plays.current(), [moves])

  useEffect(() => {
    if (!url || !host.current) return
    const container = host.current
    let stop = () => {}
    let stopped = false
    const show = async () => {
      const [lottie, text] = await Promise.all([loadPlayer(), animationText(url)])
      // The player writes into what it gets: each view has a copy of its own.
      const animationData = JSON.parse(text)
      if (stopped) return
      const animation = lottie.loadAnimation({
        container,
        animationData,
        renderer: 'svg',
        loop: repeat,
        autoplay: false,
        rendererSettings: { preserveAspectRatio: aspects[fit] },
      })
      animation.addEventListener('DOMLoaded', () => latest.current.onReady?.())
      animation.addEventListener('complete', () => latest.current.onEnd?.())
      if (still) {
        animation.goToAndStop(repeat ? 0 : animation.totalFrames - 1, true)
        if (!repeat) latest.current.onEnd?.()
      }
      let onScreen = false
      plays.current = () => (onScreen && latestMoves.current ? animation.play() : animation.pause())
      const unwatch = watchOnScreen(container, ({ isIntersecting }) => {
        onScreen = isIntersecting
        plays.current()
      })
      stop = () => {
        unwatch()
        plays.current = () => {}
        animation.destroy()
      }
    }
    show().catch((error) => {
      logWarning(`LottieAssetView: could not load ${src}`, error)
      if (stopped) return
      if (latest.current.onFail) return latest.current.onFail()
      setFailedUrl(url)
      latest.current.onEnd?.()
    })
    return () => {
      stopped = true
      stop()
    }
  }, [url, src, fit, repeat, still, latest, latestMoves])

  const style: CSSProperties = {
    display: 'block',
    width: width ?? '100%',
    height: height ?? (width === undefined ? '100%' : undefined),
  }
  if (url && failedUrl === url)
    return (
      <span style={{ ...style, display: 'grid', placeItems: 'center', color: 'var(--ink-muted)' }}>
        <AppIcon icon="brokenImage" label="" />
      </span>
    )
  return <span ref={host} style={style} aria-hidden />
}
