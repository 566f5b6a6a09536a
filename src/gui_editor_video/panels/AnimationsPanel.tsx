/*
 * Offers the animations of the catalogue for the selected clip, one slot at a time, with a bar
 * below for the time of the chosen one. Choosing, dragging and removing all go through `put`,
 * which writes the animation into the film. After a choice, at the end of a drag and when a
 * section opens, `play` shows just that stretch of the film.
 */
import { useState } from 'react'
import type { ContentSection, MediaItem } from '@/content/catalogue'
import { ConfigItemStrip } from '@/editing/panels/ConfigItemStrip'
import styles from '@/editing/panels/panels.module.css'
import {
  type AnimationSlot,
  animationIn,
  animationSlots,
  type SlotAnimation,
  setAnimation,
  timeOfNew,
} from '@/gui_editor_video/film/edits/animations'
import { AnimationTimes } from '@/gui_editor_video/panels/AnimationTimes'
import { checkChosen, itemWithPath, useLookSections } from '@/gui_editor_video/panels/catalogues'
import { useClipPictures } from '@/gui_editor_video/panels/clipPictures'
import { MovingTile } from '@/gui_editor_video/panels/MovingTile'
import { useEdits } from '@/gui_editor_video/session/useEdits'
import { useFilmSession, useSelectedItem } from '@/gui_editor_video/session/useFilm'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'

/** Each section of the catalogue has the animations of one slot. */
const slotOf = ({ name }: ContentSection) => name as AnimationSlot

/** How a clip comes, how it goes, and what it does meanwhile. */
export function Panel() {
  const session = useFilmSession()
  const sections = useLookSections('packages/gui_editor_video/assets/animations/config.json')
  const pictures = useClipPictures()
  const item = useSelectedItem()
  const show = useEdits()
  // Opens at the first slot that has an animation already. This is decided at the first render
  // only; afterwards the opened section sets the slot.
  const [slot, setSlot] = useState(() => animationSlots.find((one) => item && animationIn(item, one)) ?? 'start')
  if (!sections || !item) return <ProgressRing size={32} className={styles.waiting} />

  // Null takes the animation out of the slot. The time bar calls this with an animation alone, so
  // its changes go to the slot that is open.
  const put = (animation: SlotAnimation | null, of = slot) =>
    show(of, (film) => setAnimation(film, item.clipId, of, animation))
  const play = (of = slot) => {
    // Read from the session, since `choose` calls this right after `put`, when the `item` of this
    // render is still the one before the change.
    const animation = session.selectedItem && animationIn(session.selectedItem.item, of)
    if (!animation || animation.from >= animation.to) return
    // The times of an animation count from the start of its clip: one from 0 to 0.5 in a clip that
    // starts at 4 plays from 4 to 4.5 in the film.
    const [from, to] = [item.startSec + animation.from, item.startSec + animation.to]
    if (session.player.state.value === 'playing') session.player.pause()
    // Where a clip has not come in yet one would come back to a black picture.
    if (of === 'start' && session.playhead.value < to) session.seek(to)
    session.glimpse(from, to)
  }
  const choose = (chosen: MediaItem | null) => {
    if (!chosen) return put(null)
    const ownTime = (one: MediaItem) => timeOfNew(item, slot, one.metadata.defaultDurationSec ?? 1)
    const there = animationIn(item, slot)
    const before = itemWithPath(sections, there?.path)
    // A time that the person has set holds for the next one, too.
    const isSet = there && before && Math.abs(lengthOf(there) - lengthOf(ownTime(before))) > 0.01
    // If the animation before would by itself take 1 second and now takes 1.6, the difference of
    // 0.6 counts as set, and the next one gets the same `from` and `to`. Otherwise it gets its own
    // time. The path is replaced in both cases.
    put({ ...(isSet ? there : ownTime(chosen)), path: chosen.filePath })
    play()
    // The callback puts back what was there, or empties the slot if that was null. It keeps the
    // clip and the slot of this render, even if another section is opened meanwhile.
    void checkChosen(session, chosen, () => put(there))
  }
  const animation = animationIn(item, slot)
  return (
    <div className={styles.lookPanel}>
      <ConfigItemStrip
        sections={sections}
        selected={animationSlots.flatMap((one) => itemWithPath(sections, animationIn(item, one)?.path) ?? [])}
        onSelect={choose}
        onOpen={(section) => {
          setSlot(slotOf(section))
          // The slot is handed over, because `slot` changes only with the next render.
          play(slotOf(section))
        }}
        none={() => put(null)}
        picture={(one) => pictures && <MovingTile kind={slot} item={one} pictures={pictures} />}
      />
      <div className={styles.strength} data-shown={animation !== null} inert={!animation}>
        <AnimationTimes
          item={item}
          slot={slot}
          animation={animation ?? { path: '', ...timeOfNew(item, slot, 1) }}
          onChange={put}
          onEnd={() => play()}
        />
      </div>
    </div>
  )
}

const lengthOf = ({ from, to }: Pick<SlotAnimation, 'from' | 'to'>) => to - from
