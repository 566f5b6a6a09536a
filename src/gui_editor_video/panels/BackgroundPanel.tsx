/*
 * Leads a clip from marking to standing alone. While work on it runs, its progress takes the whole
 * panel; before a cut-out there is `Marking`, afterwards `Alone`, from where one can return to the
 * marks. Opening the panel on an uncut clip also looks for a screen color, which can make the
 * marking needless. The session's range holds the part of the clip in shares, while cut-outs and
 * marks count in seconds of the file, so values are converted on the way in and out.
 */
import { useEffect, useState } from 'react'
import { usePriceText } from '@/credits/prices'
import { OverPicture } from '@/editing/canvas/OverPicture'
import { MarkupPanel } from '@/editing/marking/MarkupPanel'
import panels from '@/editing/panels/panels.module.css'
import type { TimelineItem } from '@/engine/film/film'
import { screenColorIn } from '@/engine/film/screenColor'
import { fileSecond } from '@/engine/film/times'
import { BehindOptions } from '@/gui_editor_video/cutOut/Behind'
import { cutOutClip, marksOf } from '@/gui_editor_video/cutOut/cutOutClip'
import { cutOutOfPhoto } from '@/gui_editor_video/cutOut/cutOutOfPhoto'
import { cutOuts } from '@/gui_editor_video/cutOut/cutOuts'
import { pixelsAround } from '@/gui_editor_video/cutOut/framePixels'
import { asFilmed, isCutOut, setCutOut, withoutScreen, withRange } from '@/gui_editor_video/film/edits/cutOut'
import type { Part } from '@/gui_editor_video/film/edits/speed'
import { isPicture } from '@/gui_editor_video/items/itemFrame'
import { MarkedMoments } from '@/gui_editor_video/marking/MarkedMoments'
import styles from '@/gui_editor_video/marking/marking.module.css'
import { nextMoment } from '@/gui_editor_video/marking/nextMoment'
import { StillFrame } from '@/gui_editor_video/marking/StillFrame'
import { useMarkedSecond } from '@/gui_editor_video/marking/useMarkedSecond'
import { partOf, rangeInFile } from '@/gui_editor_video/range/fileRange'
import { ClipInWork, useWorkOn } from '@/gui_editor_video/results/ClipInWork'
import { useFilmSession, useSelectedItem } from '@/gui_editor_video/session/useFilm'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Lets somebody or something of a clip stand alone, before whatever a person likes. */
export function Panel() {
  const item = useSelectedItem()
  // The key mounts everything anew for another clip. The effect that runs only once, the range and
  // the marks in state rely on staying with one clip.
  return item && <BackgroundOf key={item.clipId} item={item} />
}

function BackgroundOf({ item }: { item: TimelineItem }) {
  const session = useFilmSession()
  const work = useWorkOn(item.clipId, cutOuts)
  const [isMarking, setMarking] = useState(!isCutOut(item))
  const isAlone = isCutOut(item)
  // What was marked is there.
  // biome-ignore lint/correctness/useExhaustiveDependencies: also when one cut-out takes the place of another
  useEffect(() => setMarking(!isAlone), [isAlone, item.cutOut?.mattePath])
  // The listener below is registered once, at the first render. Through this reference it still
  // meets the present `item` and `isAlone`; a plain closure would go on writing the range into the
  // item as it was at the start.
  const latest = useLatest((part: Part) => {
    const { from, to } = rangeInFile(item, part)
    if (isAlone) session.preview((film) => setCutOut(film, item.clipId, withRange(item, from, to)))
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: only once
  useEffect(() => {
    const { rangeStartPos: from, rangeEndPos: to } = item.cutOut ?? {}
    // Set before the listener is registered, so that taking over the stored range is not itself
    // written back as an edit.
    session.range.value = partOf(item, { from, to })
    if (!isAlone) void findScreen()
    return session.range.listen((part) => part && latest.current(part))
  }, [])

  /** A clip filmed before a screen needs no cutting. */
  async function findScreen(at?: { x: number; y: number }): Promise<void> {
    // The playhead counts in the film, the pixels are wanted from the file: first the start of the
    // item is taken off, then the rest is turned into a second of the file.
    const second = fileSecond(item, session.playhead.value - item.startSec)
    const pixels = await pixelsAround(item, session.procFolder, second, at)
    const color = pixels && screenColorIn(pixels, at !== undefined)
    // Somebody may have gone on to another clip, or cut this one out.
    const isSame = session.selectedItem?.item === item && session.state.value.tool?.kind === 'backgroundImage'
    // Without a color nothing changes and the marking stays. The item is compared by identity, so
    // a result for a state that has been edited since is dropped, too. Once the item counts as cut
    // out, the effect above leaves the marking.
    if (color !== null && isSame) session.preview((film) => setCutOut(film, item.clipId, withoutScreen(item, color)))
  }

  if (work) return <ClipInWork work={work} />
  if (isMarking) return <Marking item={item} />
  return <Alone item={item} onTap={(at) => void findScreen(at)} onMark={() => setMarking(true)} />
}

/** Marks on one frame who or what should stay. */
function Marking({ item }: { item: TimelineItem }) {
  const session = useFilmSession()
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  const isPhoto = isPicture(item)
  const price = usePriceText({ kind: 'backgroundImage' })
  const [mask, setMask] = useState<Blob | null>(null)
  /** What is marked at other moments. */
  const [kept, setKept] = useState<readonly { second: number; mask: Blob }[]>([])
  // `useMarkedSecond` calls this before it changes its second, so `withThis` still files the mask
  // under the frame that it was drawn on. Then the next frame starts without one.
  const keep = () => {
    setKept(withThis(mask))
    setMask(null)
  }
  // A photo with a mask is held, so the playhead returns to it. In a video the playhead may go on,
  // and `keep` puts the mask aside first.
  const { second, isElsewhere } = useMarkedSecond(item, isPhoto && mask !== null, keep)
  // Without a chosen part the whole clip counts.
  const range = () => rangeInFile(item, session.range.value ?? { from: 0, to: 1 })
  const cutOutPhoto = async (mask: Blob | null, signal: AbortSignal) => {
    if (!(await cutOutOfPhoto(session, item, mask, range(), signal))) void showMessageBar(texts.nothingToCut)
  }
  // There is one mask for each second: with marks at 1 and 2.5, a new one at 2.5 replaces the
  // second of them and leaves the first. Without a mask the kept ones stay as they are.
  const withThis = (mask: Blob | null) =>
    mask ? [...kept.filter((one) => one.second !== second), { second, mask }] : kept
  const cutOut = async (mask: Blob | null) => {
    const marks = withThis(mask)
    // Marks of an earlier cut-out join the new ones, except where a new one has the same second.
    // If nothing is marked now, the earlier ones are not asked for, and the list goes out empty.
    const before = marks.length ? await marksOf(session, item) : []
    const others = before.filter((one) => marks.every((mark) => mark.second !== one.second))
    await cutOutClip(session, item, [...others, ...marks], range())
  }
  const shareOf = (at: number) => partOf(item, { from: at }).from
  const markAnother = () => {
    const marks = withThis(mask).map((one) => shareOf(one.second))
    const next = nextMoment(marks, session.range.value ?? { from: 0, to: 1 })
    // For a clip of 9 seconds that starts at 3, with one mark at its beginning and the whole of it
    // chosen, the next moment is 2/3, so the playhead goes to 3 + 6 = 9. The mask of this frame is
    // kept when the playhead has settled there.
    session.seek(item.startSec + next * item.durationSec)
  }
  const cutOutEverybody = () =>
    isPhoto ? unlessGivenUp((signal) => cutOutPhoto(null, signal), texts.cuttingOut) : cutOut(null)
  const everybody = isCutOut(item) ? undefined : { action: common.removeBackground, onDone: cutOutEverybody }
  // What the button does while this frame has no mask: marks at other moments come first, and only
  // without them is everybody cut out. A clip that is cut out already does not get that second
  // offer.
  const unmarked = kept.length ? { action: texts.cutOut, onDone: () => cutOut(null) } : everybody
  return (
    <StillFrame item={item} second={second} hidden={isElsewhere}>
      <MarkupPanel
        key={second}
        action={texts.cutOut}
        price={isPhoto ? undefined : price}
        working={isPhoto ? texts.cuttingOut : undefined}
        onDone={isPhoto ? cutOutPhoto : cutOut}
        unmarked={unmarked}
        onChange={setMask}
      >
        {!isPhoto && (
          <MarkedMoments
            moments={kept.map((one) => shareOf(one.second) * item.durationSec)}
            isMarked={mask !== null}
            onAdd={markAnother}
            onRemove={(index) => setKept(kept.filter((_, at) => at !== index))}
          />
        )}
      </MarkupPanel>
    </StillFrame>
  )
}

interface AloneProps {
  item: TimelineItem
  /** A tap on the picture, in shares of it. */
  onTap: (at: { x: number; y: number }) => void
  onMark: () => void
}

/** Somebody stands alone: what is behind, and what is still wrong. */
function Alone({ item, onTap, onMark }: AloneProps) {
  const session = useFilmSession()
  const texts = useTexts('video')
  // A cut-out without a matte goes by the color of the screen. Only then does the picture take
  // taps, each of which looks for the color anew at that point.
  const isKeyed = item.cutOut?.mattePath === undefined
  const showsCutOuts = useValue(session.showsCutOuts)
  useEffect(
    () => () => {
      // The view of the cut-outs belongs to the session and would outlast this panel, so it is
      // switched off on leaving.
      session.showsCutOuts.value = false
    },
    [session],
  )
  const options = [
    { key: 'cut', icon: 'matte', label: texts.showCut, changed: showsCutOuts },
    { key: 'mark', icon: 'touch', label: texts.markAgain },
    { key: 'all', icon: 'reset', label: texts.asFilmed },
  ] as const
  return (
    <div className={panels.panel}>
      {isKeyed && (
        <OverPicture>
          <button
            type="button"
            className={styles.tap}
            aria-label={texts.tapScreenColor}
            onClick={({ nativeEvent: { offsetX, offsetY }, currentTarget: { offsetWidth, offsetHeight } }) =>
              onTap({ x: offsetX / offsetWidth, y: offsetY / offsetHeight })
            }
          />
        </OverPicture>
      )}
      <BehindOptions
        item={item}
        others={options}
        onOther={(key) => {
          // The state is only flipped here; the option shows as changed through `useValue`.
          if (key === 'cut') session.showsCutOuts.value = !showsCutOuts
          else if (key === 'mark') onMark()
          else session.preview((film) => setCutOut(film, item.clipId, asFilmed))
        }}
      />
      {(isKeyed || !isPicture(item)) && (
        <p className={styles.note}>{isKeyed ? texts.tapScreenColor : texts.markHere}</p>
      )}
    </div>
  )
}
