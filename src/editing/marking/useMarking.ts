import { useEffect, useState } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { useMarkable } from '@/editing/marking/markable'
import { Marks, type MarkTool, maskOf } from '@/editing/marking/marks'
import { touchedThings } from '@/editing/marking/touchedThings'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import type { Point } from '@/gui_widgets/images/panZoom'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator, unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

export const markIcons: Record<MarkTool, string> = {
  touch: 'touch',
  brush: 'brush',
  lasso: 'lasso',
  erase: 'subtract',
}

export function useMarkNames(): Record<MarkTool, string> {
  const texts = useTexts('editor')
  return { touch: texts.markThing, brush: texts.brush, lasso: texts.lasso, erase: texts.unmark }
}

interface MarkingOptions {
  /** What a person can mark with; the first one that works is taken. */
  tools: readonly MarkTool[]
  /** Whether undo and redo take marks back. */
  open?: boolean
  /** Called after every change with what is marked now; nothing when that is nothing. */
  onChange?: (mask: Blob | null) => void
}

/** The marks of a tool, and what a person makes them with. */
export function useMarking({ tools, open = true, onChange }: MarkingOptions) {
  const { picture, setOwnHistory } = useMarkable()
  const { nothingThere } = useTexts('editor')
  const { workingOnYourPhoto, workingOnYourVideo } = useTexts('io')
  const [marks] = useState(() => new Marks())
  const things = touchedThings()
  const canTouch = useValue(things.state) !== 'failed'
  const [chosen, setChosen] = useState<MarkTool | null>(null)
  const changes = useValue(marks.changes)
  const isUsable = (one: MarkTool) => one !== 'erase' || changes.at > 0
  // A touch that comes early waits until the picture has been looked at. What a person has begun with stays.
  const tool = chosen && isUsable(chosen) ? chosen : tools.find((one) => (one === 'touch' ? canTouch : isUsable(one)))!

  // Where nothing is marked, nothing can be taken away.
  useEffect(() => {
    setChosen((last) => (changes.at ? (last ?? tool) : last === 'erase' ? 'brush' : last))
  }, [changes, tool])
  useEffect(() => {
    if (!tools.includes('touch')) return
    void things.study(picture)
    // After each step while the person looks at it, unless marking ended with that.
    let timer: ReturnType<typeof setTimeout>
    const forget = picture.shown.listen(() => {
      clearTimeout(timer)
      timer = setTimeout(() => void things.study(picture), 1000)
    })
    return () => {
      clearTimeout(timer)
      forget()
    }
  }, [picture, things, tools])
  useEffect(() => {
    if (!open) return
    setOwnHistory(marks)
    return () => setOwnHistory(null)
  }, [open, marks, setOwnHistory])
  const latest = useLatest(onChange)
  useEffect(
    () =>
      marks.changes.listen((now) => {
        if (!latest.current) return
        const mask = marks.isEmpty ? Promise.resolve(null) : maskOf(picture.shown.value!, marks.shown)
        // A mask takes a moment to draw: only the newest counts.
        void mask.then((drawn) => marks.changes.value === now && latest.current?.(drawn))
      }),
    [picture, marks, latest],
  )

  const choose = (next: MarkTool) => {
    logAnalyticsEvent('sm_markup_tap', { operation: next })
    setChosen(next)
  }
  const touch = (at: Point) =>
    runWithBusyIndicator(
      () =>
        unlessGivenUp(
          async (signal) => {
            const mark = await things.markAt(picture, at, marks.shown)
            if (signal.aborted) return
            if (mark) marks.add(mark)
            else void showMessageBar(nothingThere)
          },
          picture.isFrame ? workingOnYourVideo : workingOnYourPhoto,
        ),
      { showAfter: 600 },
    )
  const touchEarly = useLatest(() => {
    if (picture.touched && tool === 'touch') void touch(picture.touched)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each picture
  useEffect(() => touchEarly.current(), [picture])
  return { marks, changes, isUsable, tool, choose, touch }
}
