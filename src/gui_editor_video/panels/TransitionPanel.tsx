/*
 * Lets a person choose, lengthen or clear the transition at the session's chosen joint. The
 * current transition is looked up in the film by the clip id that the joint holds, and each change
 * goes back as a preview made with setTransition, so the strip and the slider show what the film
 * says. Choosing and clearing play the joint at once, while the slider previews as it moves and
 * plays when it reports its end.
 */
import { useCallback } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import { ConfigItemStrip } from '@/editing/panels/ConfigItemStrip'
import styles from '@/editing/panels/panels.module.css'
import type { TransitionConfig } from '@/engine/film/film'
import { shortestTransition } from '@/engine/film/times'
import { mostTransition, setTransition } from '@/gui_editor_video/film/edits/transitions'
import { checkChosen, itemWithPath, useLookSections } from '@/gui_editor_video/panels/catalogues'
import { useClipPictures } from '@/gui_editor_video/panels/clipPictures'
import { MovingTile } from '@/gui_editor_video/panels/MovingTile'
import { SecondsSlider } from '@/gui_editor_video/panels/SecondsSlider'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useFilm, useFilmSession } from '@/gui_editor_video/session/useFilm'
import { clipsAtJoint, playJoint } from '@/gui_editor_video/toolActions'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

/**
 * Stands in where an entry names no duration of its own, and is what the slider shows while there
 * is no transition.
 */
const usualSeconds = 0.75

/** How a clip becomes the next one. */
export function Panel() {
  const texts = useTexts('editor')
  const session = useFilmSession()
  const film = useFilm()
  const joint = useValue(session.joint)
  const sections = useLookSections('packages/gui_editor_video/assets/video_transitions/config.json')
  // The tiles play between a frame 0.1 seconds before the end of the clip and the first one of the
  // next. If either clip is missing the list is empty, and useClipPictures then gives a single
  // picture of 1 by 1 pixel.
  const pictures = useClipPictures(
    useCallback((session: FilmSession) => {
      const [clip, next] = clipsAtJoint(session)
      if (!clip || !next) return []
      return [
        { item: clip, seconds: clip.durationSec - 0.1 },
        { item: next, seconds: 0 },
      ]
    }, []),
  )
  const transition = film.videoClips.find(({ clipId }) => clipId === joint)?.transition
  // The hooks stand above this return because React needs them in the same order on each render.
  // Everything below may count on a joint.
  if (!sections || !joint) return <ProgressRing size={32} className={styles.waiting} />

  const longest = mostTransition(film, joint)
  // The edit works on the film that the session hands in, not on the one of this render. Without a
  // next transition the joint is left with none.
  const put = (next: TransitionConfig | undefined) => session.preview((film) => setTransition(film, joint, next))
  const play = () => playJoint(session)
  const choose = (item: MediaItem | null) => {
    if (!item) return clear()
    // Even the usual length must fit the joint: with no default and a longest of 0.5, 0.75 becomes
    // 0.5.
    const durationSec = clamp(item.metadata.defaultDurationSec ?? usualSeconds, shortestTransition, longest)
    put({ shaderPath: item.filePath, durationSec, uniforms: item.metadata.uniforms ?? {} })
    play()
    // Comes after put because checkChosen notes the shown film as it starts, and takes the choice
    // back only while that film is still shown. The transition here is the one from before the
    // tap, so that is what returns.
    void checkChosen(session, item, () => put(transition))
    logAnalyticsEvent('trans_type_pick', { name: itemName(item, 'en') })
  }
  const clear = () => {
    // With nothing to clear, no preview is made, nothing plays and nothing is logged.
    if (!transition) return
    put(undefined)
    play()
    logAnalyticsEvent('trans_clear_tap')
  }
  // The length itself is already in the film through onChange.
  const settle = (durationSec: number) => {
    play()
    logAnalyticsEvent('trans_dur_change', { seconds: durationSec.toFixed(2) })
  }
  return (
    <div className={styles.lookPanel}>
      <ConfigItemStrip
        sections={sections}
        selected={itemWithPath(sections, transition?.shaderPath)}
        onSelect={choose}
        none={clear}
        picture={(item) => pictures && <MovingTile kind="transition" item={item} pictures={pictures} />}
      />
      <div className={styles.strength} data-shown={transition !== undefined} inert={!transition}>
        <SecondsSlider
          label={texts.duration}
          value={Math.min(transition?.durationSec ?? usualSeconds, longest)}
          min={shortestTransition}
          max={longest}
          onChange={(durationSec) => transition && put({ ...transition, durationSec })}
          onEnd={settle}
        />
      </div>
    </div>
  )
}
