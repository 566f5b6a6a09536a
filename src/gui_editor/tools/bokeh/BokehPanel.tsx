import { useEffect, useRef, useState } from 'react'
import { type IconOption, OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import styles from '@/editing/panels/panels.module.css'
import type { StillCompositor } from '@/engine/compositor/types'
import type { BokehShape } from '@/engine/gpu/passes'
import { bokehShapes } from '@/engine/vision/codes'
import { isEmptyMask } from '@/gui_editor/mask/isEmptyMask'
import { MarkupStrip } from '@/gui_editor/mask/MarkupStrip'
import { useSession } from '@/gui_editor/session/useSession'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { Chip } from '@/gui_widgets/controls/Chip'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** What a tap on a shape gives at first. */
const firstRadius = 40

interface Blur {
  readonly shape: BokehShape
  readonly radius: number
}

/** A mask, and its PNG for the live picture. */
interface Mask {
  readonly blob: Blob
  readonly bytes: Uint8Array
}
const readMask = async (blob: Blob): Promise<Mask> => ({ blob, bytes: new Uint8Array(await blob.arrayBuffer()) })

/** Puts the background out of focus, and gives its lights a shape. People stay sharp, or what a person marks. */
export function Panel() {
  const session = useSession()
  const texts = useTexts('editor')
  const { tool } = useValue(session.state)
  const [chosen, setChosen] = useState<Blur>({ shape: 'circle', radius: 0 })
  const [marked, setMarked] = useState<Mask | null>(null)
  const [marking, setMarking] = useState(false)
  const search = useRef<Promise<Mask> | null>(null)
  const people = useLoaded(() => {
    search.current = session.ask((vision) => vision.personMask()).then(readMask)
    return search.current
  }, [session])
  const mask = marked ?? people
  const radius = tool?.previews ? chosen.radius : 0
  const isWaiting = radius > 0 && !mask
  useEffect(() => {
    if (isWaiting) void runWithBusyIndicator(() => search.current)
  }, [isWaiting])
  const sent = useRef<{ still: StillCompositor; mask: Mask } | null>(null)

  const show = (next: Blur) => {
    const bokeh = { ...next, intensity: 1 }
    session.preview(next.radius > 0 ? (vision) => vision.blurBackground(bokeh, marked?.blob) : null, (still) => {
      if (mask && (sent.current?.still !== still || sent.current.mask !== mask)) {
        still.setBokehMaskPng(mask.bytes)
        sent.current = { still, mask }
      }
      still.setBokeh({ ...bokeh, shape: bokehShapes.indexOf(next.shape) })
    })
  }
  const latest = useLatest(() => radius > 0 && show({ ...chosen, radius }))
  useEffect(() => {
    void session.drawLive().then((still) => still && latest.current())
  }, [session, latest])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another mask changes what shows
  useEffect(() => void latest.current(), [mask, latest])

  useEffect(() => {
    if (!people) return
    void isEmptyMask(people.blob).then((nobody) => {
      if (!nobody) return
      setMarking(true)
      void showMessageBar(texts.nobodySharp)
    })
  }, [people, texts])

  const change = (next: Blur) => {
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
  const options = bokehShapes.map(
    (key): IconOption<BokehShape> => ({
      key,
      label: names[key],
      icon: `bokeh${key[0]!.toUpperCase()}${key.slice(1)}`,
    }),
  )
  const take = (blob: Blob | null) => void (blob ? readMask(blob).then(setMarked) : setMarked(null))
  return (
    <div className={styles.panel}>
      <MarkupStrip label={texts.keepSharp} expanded={marking} onExpand={() => setMarking(true)} onChange={take} />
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
