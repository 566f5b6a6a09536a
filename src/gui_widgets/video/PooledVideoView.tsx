import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { useReducedMotion } from '@/gui_widgets/animated/clock'
import { useIsCurrentFlowPage } from '@/gui_widgets/animated/flowPageScope'
import { useLatest, watchOnScreen } from '@/gui_widgets/animated/onScreen'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import styles from '@/gui_widgets/video/PooledVideoView.module.css'
import { PooledVideo, type VideoPhase, type VideoSettings } from '@/gui_widgets/video/pooledVideo'
import { fitClass, fitStyle, type MediaFit, StillImage } from '@/gui_widgets/video/StillImage'
import { useTexts } from '@/l10n/useTexts'
import { useValue, type Value } from '@/platform/notifier'
import type { Player } from '@/platform/player'

interface PooledVideoViewProps extends VideoSettings {
  src: string
  fit: MediaFit | undefined
  poster: string | undefined
  label: string | undefined
  box: CSSProperties
}

/** The picture that stands in for a video: a given one, or the one in the folder above "videos/". */
function videoPosterUrl(src: string, poster?: string): string | null {
  if (poster) return poster
  const folder = src.lastIndexOf('/videos/')
  const dot = src.lastIndexOf('.')
  return folder < 0 || dot < folder ? null : `${src.slice(0, folder)}/${src.slice(folder + 8, dot)}.poster.jpg`
}

const nothing: Value<never> = { value: undefined as never, listen: () => () => {} }

/** A clip that plays while more than 30 % of it can be seen on the current page, with a player from the pool. */
export function PooledVideoView({ src, fit, poster: givenPoster, label, box, ...settings }: PooledVideoViewProps) {
  const host = useRef<HTMLSpanElement>(null)
  const texts = useTexts('common')
  const [video, setVideo] = useState<PooledVideo>()
  const latestSettings = useLatest(settings)

  useLayoutEffect(() => {
    const own = new PooledVideo(src, {
      ...latestSettings.current,
      onEnd: () => latestSettings.current.onEnd?.(),
      onReady: (player) => latestSettings.current.onReady?.(player),
    })
    setVideo(own)
    return () => own.dispose()
  }, [src, latestSettings])

  const posterPath = videoPosterUrl(src, givenPoster)
  const { files } = platform()
  const poster = posterPath && (givenPoster || files.bundled(posterPath) || files.has(posterPath)) ? posterPath : null
  const { muted, looping, autoPlay, showPlayButton, pauseAtEnd } = settings
  const still = useReducedMotion()
  // A silent clip that nobody can start or stop is an example. For people who want no motion its poster says as much.
  const rests = still && poster !== null && muted !== false && !showPlayButton && !settings.onReady
  useEffect(() => {
    // On a button a clip is decoration, which stands still for people who want no motion.
    const plays = still && host.current?.closest('button, [role="button"]') ? false : autoPlay
    video?.update({ ...video.settings, muted, looping, autoPlay: plays, showPlayButton, pauseAtEnd })
  }, [video, muted, looping, autoPlay, showPlayButton, pauseAtEnd, still])

  const pageCurrent = useIsCurrentFlowPage()
  const foreground = useValue(platform().device.lifecycle) === 'resumed'
  useEffect(
    () => video?.show({ pageCurrent: pageCurrent && !rests, foreground, hasPoster: poster !== null }),
    [video, pageCurrent, rests, foreground, poster],
  )
  useEffect(() => {
    if (!video || !host.current) return
    return watchOnScreen(host.current, ({ target, isIntersecting, intersectionRatio, boundingClientRect: box }) => {
      // Something without a size can never be seen, and plays whenever its page shows. What the browser leaves out while
      // it is far away has none either.
      const isSizeless = box.width * box.height === 0 && target.checkVisibility({ contentVisibilityAuto: true })
      video.show({ onScreen: isSizeless || (isIntersecting && intersectionRatio > 0.3) })
    })
  }, [video])

  const player = useValue<Player | null>(video?.player ?? nothing)
  const phase = useValue<VideoPhase>(video?.phase ?? nothing) ?? 'waiting'
  const playing = useValue<boolean>(video?.playing ?? nothing)

  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: a label comes with its role
    <span ref={host} className={styles.video} style={box} role={label ? 'img' : undefined} aria-label={label}>
      {poster && <StillImage src={poster} fit={fit ?? 'contain'} />}
      {!poster && phase === 'slow' && <span className={styles.slow} />}
      {!poster && phase === 'failed' && (
        <span className={styles.failed}>
          <AppIcon icon="videoOff" size={32} label="" />
          <span className="textStyle12">{texts.videoUnavailable}</span>
        </span>
      )}
      {player && phase === 'ready' && !rests && <PlayerPicture player={player} fit={fit} />}
      {settings.showPlayButton && phase === 'ready' && (
        <button
          type="button"
          className={styles.button}
          data-playing={playing || undefined}
          aria-label={playing ? texts.pause : texts.play}
          onClick={(event) => {
            event.stopPropagation()
            void video?.toggle()
          }}
        >
          <AppIcon icon={playing ? 'pause' : 'play'} size={28} active label="" />
        </button>
      )}
    </span>
  )
}

/** The moving picture of a player. Several may show the same one. */
function PlayerPicture({ player, fit }: { player: Player; fit: MediaFit | undefined }) {
  const host = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => player.mount(host.current!), [player])
  return (
    <span
      ref={host}
      className={`${styles.picture} ${fitClass(fit)}`}
      style={{ '--fit': fitStyle(fit).objectFit ?? 'contain' } as CSSProperties}
    />
  )
}
