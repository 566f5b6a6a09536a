/*
 * Blurs the picture around a mask of what stays sharp. The mask comes from a search, rough at
 * first and then finer, or from a person's marking, which wins over what was found. Each mask is
 * written to a file, and its path goes into the preview along with shape and radius. The radius
 * counts only while the session previews, so an undo sets the slider to 0.
 */
import { useEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { MarkupStrip } from '@/editing/marking/MarkupStrip'
import { type IconOption, OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import { type Bokeh, type BokehShape, bokehShapes } from '@/engine/looks/looks'
import type { EditSession } from '@/gui_editor/session/EditSession'
import { useSession } from '@/gui_editor/session/useSession'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { Chip } from '@/gui_widgets/controls/Chip'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator, unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** Writes a mask beside the tool's work, and answers where it lies. */
async function kept(mask: Blob, session: EditSession): Promise<string> {
  const path = `${session.newFilePrefix()}mask.png`
  // Written before the path is answered, so a preview that names the mask finds the file there.
  await platform().files.write(path, mask)
  return path
}

/** What a tap on a shape gives at first. */
const firstRadius = 40

/** Puts the background out of focus, and gives its lights a shape. What the photo is of stays sharp, or what a person marks. */
export function Panel() {
  const session = useSession()
  const texts = useTexts('editor')
  const { tool } = useValue(session.state)
  const [chosen, setChosen] = useState<Bokeh>({ shape: 'circle', radius: 0 })
  const [marked, setMarked] = useState<string | null>(null)
  // The latest marking, by which take can tell whether a mask it has just written is still wanted.
  const newest = useRef<Blob | null>(null)
  const [marking, setMarking] = useState(false)
  /** Where what stays sharp was found: roughly at first. */
  const [found, setFound] = useState<string | null>(null)
  // Kept outside state: the wait for a mask reads it, and a change to it needs no render.
  const search = useRef<Promise<unknown> | null>(null)
  const radius = tool?.previews ? chosen.radius : 0
  const sharp = marked ?? found
  const isWaiting = radius > 0 && !sharp
  // A blur was asked for before a mask is there, so the busy indicator stands until the rough
  // search ends. Only a plain false, meaning that nothing was found, takes the preview back.
  useEffect(() => {
    if (!isWaiting) return
    const wait = () => unlessGivenUp(async () => search.current, texts.lookingForSubject)
    void runWithBusyIndicator(wait).then((isFound) => isFound === false && session.preview(null))
  }, [isWaiting, session, texts])

  const show = (next: Bokeh) =>
    session.preview(next.radius > 0 ? { bokeh: { ...next, ...(sharp && { mask: sharp }) } } : null)
  useEffect(() => {
    void session.drawLive()
  }, [session])
  // Draws again when a better or another mask arrives; changes of shape and radius are drawn by
  // change itself. At radius 0 nothing is drawn, so a mask found in the meantime leaves the
  // picture alone.
  const latest = useLatest(() => radius > 0 && show({ ...chosen, radius }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: another mask changes what shows
  useEffect(() => void latest.current(), [sharp, latest])

  useEffect(() => {
    let isOver = false
    // Answers whether there is a mask. The panel may have closed while the search ran, so isOver
    // is read after the answer and before any state is set.
    const find = async (isRough: boolean) => {
      const mask = await session.ask((vision) => vision.subjectMask(isRough))
      if (isOver) return false
      if (mask) setFound(await kept(mask, session))
      return mask !== null
    }
    search.current = find(true)
    const whole = async () => {
      // The finer search runs only if the rough one found something. If either finds nothing,
      // marking opens and a message says so. As find answers false for a closed panel too, isOver
      // is checked before that.
      if ((await search.current) && (await find(false))) return
      if (isOver) return
      setMarking(true)
      void showMessageBar(texts.nothingSharp)
    }
    // Without it a person can still mark.
    whole().catch((error) => logWarning('What stays sharp was not found', error))
    return () => {
      isOver = true
    }
  }, [session, texts])

  // The new value is passed to show directly, because chosen keeps the old one until the next
  // render. A tap on a shape at radius 0 brings 40, while a radius of 25 stays 25.
  const change = (next: Bokeh) => {
    setChosen(next)
    show(next)
  }
  const names: Record<BokehShape, string> = {
    circle: texts.circleLabel,
    triangle: texts.triangle,
    rectangle: texts.rectangle,
    hexagon: texts.hexagon,
    heart: texts.heart,
  }
  // The icon's name is made from the key: heart gives bokehHeart. A new shape needs an icon named
  // in that way.
  const options = bokehShapes.map(
    (key): IconOption<BokehShape> => ({
      key,
      label: names[key],
      icon: `bokeh${key[0]!.toUpperCase()}${key.slice(1)}`,
    }),
  )
  // Two markings in quick succession may finish writing in either order, so a path is taken only
  // if its mask is still the newest. A null mask writes no file and brings back the one that was
  // found.
  const take = async (mask: Blob | null) => {
    newest.current = mask
    const path = mask && (await kept(mask, session))
    if (newest.current === mask) setMarked(path)
  }
  return (
    <div className={styles.panel}>
      <MarkupStrip
        label={texts.keepSharp}
        expanded={marking}
        onExpand={() => setMarking(true)}
        onChange={(mask) => void take(mask)}
      />
      <div className={styles.withChip}>
        <OptionSlider
          label={texts.blurLabel}
          value={radius}
          onChange={(value) => change({ ...chosen, radius: value })}
        />
        <Chip className={styles.keep} selected={marking} onClick={() => setMarking(!marking)}>
          {texts.keepSharp}
        </Chip>
      </div>
      <OptionIconStrip
        options={options}
        selected={chosen.shape}
        onSelect={(shape) => change({ shape, radius: radius || firstRadius })}
      />
    </div>
  )
}
