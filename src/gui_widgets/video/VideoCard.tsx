import { useState } from 'react'
import { scrollBehavior } from '@/gui_widgets/animated/clock'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { CardVideoRegistry } from '@/gui_widgets/video/cardVideoRegistry'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import styles from '@/gui_widgets/video/VideoCard.module.css'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

interface VideoCardProps {
  src: string
  /** Names the card within its registry. A changed id, like a changed generation, needs a new `key`. */
  id: string
  registry: CardVideoRegistry
  onTap?: () => void
  /** Read out for the card's own tap. */
  label?: string
  radius?: number
  buttonSize?: number
  buttonInset?: number
  iconSize?: number
  buttonColor?: string
  iconColor?: string
}

/** A clip that stands still until its button is pressed. Starting one stops the other of its group. */
export function VideoCard({
  src,
  id,
  registry,
  onTap,
  label,
  radius = 0,
  buttonSize = 24,
  buttonInset = 8,
  iconSize = 20,
  buttonColor = 'color-mix(in srgb, var(--white) 75%, transparent)',
  iconColor = 'var(--primary)',
}: VideoCardProps) {
  const [owner] = useState(() => ({}))
  const playing = useValue(registry.activeKey) === id
  const texts = useTexts('common')
  return (
    <div className={styles.card} style={{ borderRadius: radius }}>
      <button
        type="button"
        className={styles.media}
        aria-label={label}
        onClick={() => {
          registry.stopActiveCardVideo()
          onTap?.()
        }}
      >
        <MediaImage
          src={src}
          fit="cover"
          autoPlay={false}
          muted={!playing}
          pauseAtEnd
          onEnd={() => registry.endCardVideo(id)}
          onReady={(player) => registry.register(id, owner, player)}
        />
      </button>
      <button
        type="button"
        className={styles.button}
        aria-label={label ? texts.playNamed({ name: label }) : texts.play}
        aria-pressed={playing}
        style={{ width: buttonSize, height: buttonSize, top: buttonInset, left: buttonInset, background: buttonColor }}
        onClick={({ currentTarget }) => {
          registry.toggle(id)
          // Of a card at the edge only the button may show, and what nobody sees does not play.
          currentTarget.parentElement!.scrollIntoView({
            block: 'nearest',
            inline: 'nearest',
            behavior: scrollBehavior(),
          })
        }}
      >
        <AppIcon icon={playing ? 'pause' : 'play'} size={iconSize} color={iconColor} active label="" />
      </button>
    </div>
  )
}
