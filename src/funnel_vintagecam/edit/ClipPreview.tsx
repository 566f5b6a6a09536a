/*
 * Plays a clip in the editor the way its record describes it. The hook opens an engine player
 * while the caller shows a clip and hands it back. The component mounts that player's picture,
 * passes it new looks when the record changes and keeps playback inside the trimmed part. Because
 * the player is opened outside the preview, other controls can pause, seek or read the same one.
 * Until it exists, two constant notifiers stand in for its state and position.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { engine } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { ClipPlayer } from '@/engine/film/types'
import styles from '@/funnel_vintagecam/edit/EditPage.module.css'
import { SeenBefore } from '@/funnel_vintagecam/edit/SeenBefore'
import type { OpenedShot } from '@/funnel_vintagecam/edit/useShotEditor'
import { FunnelButton } from '@/funnel_vintagecam/FunnelIcon'
import { lookedClip } from '@/funnel_vintagecam/gallery/clips'
import type { GalleryItem } from '@/funnel_vintagecam/gallery/galleryStore'
import type { VintageCamEditRecord } from '@/funnel_vintagecam/shots/editRecords'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf, useTexts } from '@/l10n/useTexts'
import { useValue, ValueNotifier } from '@/platform/notifier'

/** Positions this close to the end count as the end. */
const endMarginSec = 0.05

/**
 * Gives null for anything but a clip, while the player is opening and after opening has failed, so
 * callers have to cope with having no player.
 */
export function useClipPlayer(isClip: boolean): ClipPlayer | null {
  const [player, setPlayer] = useState<ClipPlayer | null>(null)
  useEffect(() => {
    if (!isClip) return
    // Opening takes time, so the cleanup may run before the player arrives. The flag then has it
    // closed on arrival; a player that came earlier is closed by the cleanup itself.
    let closed = false
    let opened: ClipPlayer | null = null
    void engine()
      .openClipPlayer()
      .then(
        (made) => {
          opened = made
          if (closed) void made.close()
          else setPlayer(made)
        },
        (error) => {
          logWarning('VintageCam cannot play clips', error)
          void showMessageBar(textsOf('vintagecam').couldNotPlayThisClip)
        },
      )
    return () => {
      closed = true
      setPlayer(null)
      void opened?.close()
    }
  }, [isClip])
  return player
}

/**
 * Kept outside the component so that each render without a player listens to the same object.
 */
const opening = new ValueNotifier('opening' as const)
const atStart = new ValueNotifier(0)

interface ClipPreviewProps {
  item: GalleryItem
  shot: Extract<OpenedShot, { kind: 'video' }>
  record: VintageCamEditRecord
  player: ClipPlayer | null
  /** Lies over the clip without what the camera puts around it. */
  bareUnder: ReactNode
}

/** A clip as its record says. It plays only what the trim leaves. */
export function ClipPreview({ item, shot, record, player, bareUnder }: ClipPreviewProps) {
  const isBare = Boolean(bareUnder)
  const texts = useTexts('vintagecam')
  const common = useTexts('common')
  const host = useRef<HTMLDivElement>(null)
  const state = useValue(player?.state ?? opening)
  const position = useValue(player?.position ?? atStart)
  const { facts, faces, catalogue } = shot
  // The trim is kept in shares of the clip and the player counts seconds: a start of 0.25 in a
  // clip of 12 s gives 3 s.
  const [from, to] = [record.trimStart * facts.seconds, record.trimEnd * facts.seconds]
  useEffect(() => player?.mount(host.current!), [player])
  useEffect(() => {
    const clip = lookedClip({ item, record, facts, faces, catalogue }, false)
    player?.show(isBare ? { ...clip, looks: { ...clip.looks, frame: undefined } } : clip)
  }, [player, item, record, facts, faces, catalogue, isBare])
  // Another part begins where it begins.
  useEffect(() => {
    // This runs when the player or the trim changes, not as the clip advances. With a kept part
    // from 3 to 9 s, a position of 2.97 stays where it is, while 2.9 jumps to 3.
    if (!player) return
    const now = player.position.value
    if (now < from - endMarginSec || now > to + endMarginSec) player.seek(from)
  }, [player, from, to])

  const isPlaying = state === 'playing'
  // Counts only when nothing plays, so the button doesn't turn to replay during the last moments.
  // With an end of 9 s, a clip paused at 8.97 offers a replay from the start.
  const isAtEnd = !isPlaying && position >= to - endMarginSec
  const toggle = () => {
    if (isPlaying) player?.pause()
    else player?.play({ from: isAtEnd || position < from - endMarginSec ? from : position, to })
  }
  return (
    <>
      <div ref={host} className={styles.picture} />
      {/* Over the player, which is black until it has its first frame. */}
      {state === 'opening' ? <SeenBefore item={item} isBare={isBare} /> : bareUnder}
      {!isBare && (
        <FunnelButton
          icon={isAtEnd ? 'replay' : 'play'}
          label={isPlaying ? common.pause : isAtEnd ? texts.replay : common.play}
          size={26}
          className={styles.play}
          data-playing={isPlaying || undefined}
          onClick={toggle}
        />
      )}
    </>
  )
}
