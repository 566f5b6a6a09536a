/*
 * Finds the faces in a clip and blurs those a person chooses, by a tap on the picture or on a
 * tile. The search may have to be waited for, and a failure, an empty result or giving up ends the
 * tool. Choices, strength and range all pass through one change function, which remembers them and
 * previews them in the film. The film stores boxes with a time and not track numbers, so the boxes
 * are matched to the found tracks at each render.
 */
import { type MouseEvent, useEffect, useState } from 'react'
import { OverPicture } from '@/editing/canvas/OverPicture'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import panels from '@/editing/panels/panels.module.css'
import { type ChosenFace, trackOf } from '@/engine/film/faces/covers'
import type { FaceBlurConfig, TimelineItem } from '@/engine/film/film'
import { fileSecond } from '@/engine/film/times'
import { faceKeeper } from '@/gui_editor_video/faces/FaceKeeper'
import { FaceTile } from '@/gui_editor_video/faces/FaceTile'
import styles from '@/gui_editor_video/faces/faces.module.css'
import { facesAt, isChosen, type Person, peopleIn, toggled, withEverybody } from '@/gui_editor_video/faces/people'
import { SearchingFaces } from '@/gui_editor_video/faces/SearchingFaces'
import { setFaceBlur } from '@/gui_editor_video/film/edits/faceBlur'
import { partOf, rangeInFile } from '@/gui_editor_video/range/fileRange'
import { useFilmSession, useOf, useSelectedItem } from '@/gui_editor_video/session/useFilm'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'
import { mediaFailureText } from '@/media/pick/mediaPicker'

/**
 * One shared object, because it is compared by identity below. A new literal at each render would
 * never equal itself there.
 */
const none: FaceBlurConfig = { blurRadius: 0, targetFaces: [] }

/** Makes faces of a clip unrecognisable. */
export function Panel() {
  const item = useSelectedItem()
  // Another clip needs a new component: the remembered config and the range listener belong to one
  // item.
  return item && <FacesOf key={item.clipId} item={item} />
}

function FacesOf({ item }: { item: TimelineItem }) {
  const session = useFilmSession()
  const texts = useTexts('video')
  const common = useTexts('common')
  const { faceNumber } = useTexts('editor')
  const keeper = faceKeeper(session)
  const second = useOf(({ playhead }) => fileSecond(item, playhead.value - item.startSec))
  const faces = useLoaded(() => keeper.find(item), [keeper, item.activeVersion], {
    failed(error) {
      void showMessageBar(mediaFailureText(error))
      void session.abort()
    },
  })
  const people = faces && peopleIn(faces)
  // While the search runs people is undefined and this is false, so the tool closes only for a
  // finished search without faces.
  const isEmpty = people?.length === 0
  useEffect(() => {
    if (!isEmpty) return
    void showMessageBar(common.noFacesDetected)
    void session.abort()
  }, [isEmpty, session, common])

  const there = item.faceBlurConfig ?? none
  const [tried, setTried] = useState(there)
  // Without a face or without any blur the film keeps nothing of it. After an undo something else is there.
  const isSeen = tried.blurRadius > 0 && tried.targetFaces.length > 0
  // The remembered config counts as long as the film holds what came of it. With two faces and the
  // slider at 0 the film holds none, which fits, so both faces stay chosen and return with the
  // slider. If an undo brings back a stored blur of 40, the film no longer fits and its own config
  // wins.
  const config = there === (isSeen ? tried : none) ? tried : there
  const change = (next: Partial<FaceBlurConfig>) => {
    const changed = { ...config, ...next }
    setTried(changed)
    session.preview((film) => setFaceBlur(film, item.clipId, changed))
  }

  // The listener below is set up once and would otherwise keep the first render's change, which
  // would write back the config from that time and undo later choices.
  const latest = useLatest(change)
  // The tool begins with the part that was chosen before.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only once
  useEffect(() => {
    // The range is set before anyone listens, so opening the tool isn't taken for a change by the
    // person.
    session.range.value = partOf(item, { from: there.startTime, to: there.endTime })
    return session.range.listen((part) => {
      const { from, to } = part ? rangeInFile(item, part) : {}
      // The range counts in shares of the clip and the blur in seconds of the file: in a clip of 8
      // seconds that shows its file from the start at normal speed, 0.25 becomes 2. A range that
      // is gone leaves the stored times as they are.
      if (part) latest.current({ startTime: from, endTime: to })
    })
  }, [])

  if (!faces || !people?.length)
    return (
      <SearchingFaces
        label={texts.lookingForFaces}
        ringSize={32}
        className={styles.status}
        onGivenUp={() => void session.abort()}
      />
    )
  const chosen = new Set(config.targetFaces.map((target) => trackOf(faces, target)))
  // With no face chosen yet, a radius of 0 becomes 100 and one of 30 stays 30. Once a face is
  // chosen the radius stays as it is, even at 0.
  const choose = (targetFaces: ChosenFace[]) =>
    // Whoever chooses a face wants to hide it.
    change({ targetFaces, blurRadius: config.targetFaces.length ? config.blurRadius : config.blurRadius || 100 })
  const toggle = (one: Person) => choose(toggled(faces, config.targetFaces, one))
  const isHidden = (one: Person) => isChosen(faces, config.targetFaces, one)
  const isEverybody = people.every(isHidden)
  // A tap on a tile also goes to where that face is seen, so that the person sees whom it
  // concerns. While the film plays it isn't torn from its place.
  const show = (one: Person) => {
    toggle(one)
    // The face's time is in seconds of the file; as a share of the clip, times its duration, it
    // becomes seconds in the item. A share of 0.5 in a clip of 8 seconds gives 4.
    const seconds = partOf(item, { from: one.face.t }).from * item.durationSec
    if (session.player.state.value !== 'playing') session.seek(item.startSec + seconds)
  }
  return (
    <div className={panels.panel}>
      <OverPicture>
        {facesAt(faces, second).map(({ track, face }) => (
          <button
            key={track}
            type="button"
            className={`${panels.face} ${styles.face}`}
            aria-label={faceNumber({ number: track + 1 })}
            aria-pressed={chosen.has(track)}
            style={boxStyle(face)}
            onClick={once(() =>
              toggle(people.find(({ tracks }) => tracks.includes(track)) ?? { tracks: [track], face }),
            )}
          />
        ))}
      </OverPicture>
      <OptionSlider label={common.blur} value={config.blurRadius} onChange={(blurRadius) => change({ blurRadius })} />
      <div className={styles.people}>
        {people.length > 1 && (
          <button
            type="button"
            className={`${styles.tile} ${styles.all}`}
            aria-pressed={isEverybody}
            onClick={once(() => choose(isEverybody ? [] : withEverybody(faces, config.targetFaces)))}
          >
            {common.all}
          </button>
        )}
        {people.map((one, at) => (
          <FaceTile
            key={one.tracks[0]}
            item={item}
            face={one.face}
            label={faceNumber({ number: at + 1 })}
            isChosen={isHidden(one)}
            onTap={once(() => show(one))}
          />
        ))}
      </div>
      <p role="status" className={styles.note}>
        {chosen.size ? texts.watchBeforeSharing : texts.tapFacesToHide}
      </p>
    </div>
  )
}

/** Who taps twice in haste means it once: else the face would show again. */
const once = (run: () => void) => (event: MouseEvent) => {
  // The browser counts quick clicks in detail, so the second of a double click has 2 and is
  // dropped. A press by keyboard has 0 and passes.
  if (event.detail < 2) run()
}

/** A detector's square is smaller than a face. */
const room = 1.3

/**
 * Turns a box around its middle into CSS percentages and makes it a little taller than wide in
 * proportion. For cx 0.2 and w 0.1 the width is 13% and left is 20 - 6.5 = 13.5%. For cy 0.5 and h
 * 0.2 the height is 28.6% and top is 35.7%.
 */
const boxStyle = ({ cx, cy, w, h }: ChosenFace) => ({
  left: `${(cx - (w * room) / 2) * 100}%`,
  top: `${(cy - (h * room * 1.1) / 2) * 100}%`,
  width: `${w * room * 100}%`,
  height: `${h * room * 1.1 * 100}%`,
})
