import { useEffect, useState } from 'react'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import panels from '@/editing/panels/panels.module.css'
import { filmFilePath } from '@/engine/film/filmFiles'
import { filmIcon } from '@/gui_editor_video/filmIcon'
import styles from '@/gui_editor_video/panels/sound.module.css'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useFilmSession, useOf } from '@/gui_editor_video/session/useFilm'
import { useGlide } from '@/gui_editor_video/session/useGlide'
import { useItemValues } from '@/gui_editor_video/session/useItemValues'
import { loudestVolume, placeOf, sliderMiddle, volumeAt } from '@/gui_editor_video/sound/volume'
import { lerp } from '@/gui_widgets/animated/curves'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useTexts } from '@/l10n/useTexts'

const glideMs = 300

/**
 * A sound can be turned up until its largest sample would be cut, which is known once it was read: null until then. Clips keep
 * their room for that.
 */
function mostOf({ selectedItem: found, procFolder, levels }: FilmSession): number | null {
  const path = found?.list === 'audioClips' && found.item.audioFilePath
  if (!path) return loudestVolume()
  const peak = levels.peakOf(filmFilePath(procFolder, path))
  return peak === null ? null : loudestVolume(peak)
}

/** How loud the chosen clip or sound is. */
export function Panel() {
  const { volume: label } = useTexts('common')
  const { mute } = useTexts('editor')
  const { fullVolume } = useTexts('video')
  const session = useFilmSession()
  const [{ audioVolume: volume }, setVolume] = useItemValues(['audioVolume'])
  const known = useOf(mostOf)
  const glide = useGlide(glideMs)
  /** Somebody wants it as loud as it goes, and that is not known yet. */
  const [isAwaited, setAwaited] = useState(false)

  const most = known ?? Math.max(sliderMiddle, volume)
  const set = (next: number) => setVolume({ audioVolume: next })
  const change = (place: number) => {
    setAwaited(false)
    for (const one of session.gliding) one.stop()
    set(volumeAt(place, most))
  }
  const glideTo = (end: number) => {
    setAwaited(false)
    glide((share) => set(Math.round(lerp(volume, end, share))))
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only this news ends the waiting
  useEffect(() => {
    if (isAwaited && known !== null) glideTo(known)
  }, [isAwaited, known])
  return (
    <div className={`${panels.panel} ${styles.volume}`}>
      <IconButton icon={filmIcon('volumeOff')} label={mute} onClick={() => glideTo(0)} />
      <OptionSlider
        label={label}
        value={Math.round(placeOf(volume, most))}
        max={2 * sliderMiddle}
        neutral={sliderMiddle}
        text={`${volume}`}
        onChange={change}
      />
      <IconButton icon={filmIcon('volumeOn')} label={fullVolume} onClick={() => setAwaited(true)} />
    </div>
  )
}
