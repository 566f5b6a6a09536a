/*
 * Shows one video and, as soon as MediaImage hands over a player through onReady, a play button
 * and a position slider under it. The player is kept in state, so its arrival renders the
 * controls, which from then on follow the player's own state and send commands straight back to
 * it.
 */
import { useState } from 'react'
import styles from '@/features/create_chat/chat/OutputViewer.module.css'
import { AppSlider } from '@/gui_widgets/controls/AppSlider'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import type { Player } from '@/platform/player'

/** A video with its sound and its controls. */
export function ChatVideoPlayer({ path }: { path: string }) {
  const [player, setPlayer] = useState<Player | null>(null)
  return (
    <div className={styles.video}>
      <div className={styles.picture}>
        <MediaImage src={path} fit="contain" radius={16} muted={false} onReady={setPlayer} />
      </div>
      {player && <VideoControls player={player} />}
    </div>
  )
}

function VideoControls({ player }: { player: Player }) {
  const texts = useTexts('common')
  const { playing, position, duration } = useValue(player.state)
  // The player counts in seconds, the slider in whole milliseconds: a duration of 2.5 gives a
  // length of 2500, and a drag to 1250 seeks to 1.25. Both sides must keep the same factor.
  const length = Math.round(duration * 1000)
  const seek = (ms: number) => player.seek(ms / 1000)
  return (
    <div className={styles.controls}>
      <IconButton
        icon={playing ? 'pause' : 'play'}
        iconSize={28}
        label={playing ? texts.pause : texts.play}
        onClick={() => (playing ? player.pause() : void player.play())}
      />
      <AppSlider
        label={texts.length}
        max={length}
        value={Math.min(Math.round(position * 1000), length)}
        onChanged={seek}
        // The last change may have come while the one before was still under way.
        onChangeEnd={seek}
      />
    </div>
  )
}
