import { useEffect, useRef } from 'react'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import panels from '@/editing/panels/panels.module.css'
import { filmFilePath } from '@/engine/film/filmFiles'
import styles from '@/gui_editor_video/panels/sound.module.css'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { useOf } from '@/gui_editor_video/session/useFilm'
import { useItemValues } from '@/gui_editor_video/session/useItemValues'
import { loudestVolume, placeOf, sliderMiddle, volumeAt } from '@/gui_editor_video/sound/volume'
import { animate } from '@/gui_editor_video/timeline/TimelineView'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { useTexts } from '@/l10n/useTexts'
import type { Stop } from '@/platform/notifier'

const icon = (name: string) => ({ path: `assets/icons/${name}.svg`, package: 'gui_editor_video' })
const glideMs = 300

/** A sound can be turned up until its largest sample would be cut; clips keep their room for that. */
function mostOf({ selectedItem: found, procFolder, levels }: FilmSession): number {
  const path = found?.list === 'audioClips' && found.item.audioFilePath
  return loudestVolume(path ? levels.of(filmFilePath(procFolder, path))?.peak : undefined)
}

/** How loud the chosen clip or sound is. */
export function Panel() {
  const { volume: label } = useTexts('common')
  const { mute } = useTexts('editor')
  const { fullVolume } = useTexts('video')
  const [{ audioVolume: volume }, setVolume] = useItemValues(['audioVolume'])
  const most = useOf(mostOf)
  const gliding = useRef<Stop>(() => {})
  useEffect(() => () => gliding.current(), [])

  const set = (next: number) => setVolume({ audioVolume: next })
  const change = (place: number) => {
    gliding.current()
    set(volumeAt(place, most))
  }
  const glideTo = (end: number) => {
    gliding.current()
    const begin = volume
    gliding.current = animate(glideMs, (share) => set(Math.round(begin + (end - begin) * share)))
  }
  return (
    <div className={`${panels.panel} ${styles.volume}`}>
      <IconButton icon={icon('volumeOff')} label={mute} onClick={() => glideTo(0)} />
      <OptionSlider
        label={label}
        value={Math.round(placeOf(volume, most))}
        max={2 * sliderMiddle}
        neutral={sliderMiddle}
        text={`${volume}`}
        onChange={change}
      />
      <IconButton icon={icon('volumeOn')} label={fullVolume} onClick={() => glideTo(most)} />
    </div>
  )
}
