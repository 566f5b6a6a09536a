import { type ReactNode, useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { MarksLayer } from '@/gui_editor/mask/MarksLayer'
import { Marks, type MarkTool, maskOf } from '@/gui_editor/mask/marks'
import styles from '@/gui_editor/mask/mask.module.css'
import { touchedThings } from '@/gui_editor/mask/touchedThings'
import { OptionIconStrip } from '@/gui_editor/panels/OptionIconStrip'
import { OptionSlider } from '@/gui_editor/panels/OptionSlider'
import { useEditor } from '@/gui_editor/session/useSession'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import type { Point } from '@/gui_widgets/images/panZoom'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

const icons: Record<MarkTool, string> = { touch: 'touch', brush: 'brush', lasso: 'lasso', erase: 'subtract' }
/** The brush in pixels of the screen, at 1 and at 100. */
const [finest, widest] = [6, 100]

interface MarkupPanelProps {
  /** What a person can mark with, in the order of the panel; the first one is taken as soon as it works. */
  tools?: readonly MarkTool[]
  /** Says what happens to the marked part; without it there is no such button. */
  action?: string
  /** Gets the mask, white on black in the shape of the picture. The marks go when it succeeds. */
  onDone?: (mask: Blob) => unknown
  /** Called after every change with what is marked now; nothing when that is nothing. */
  onChange?: (mask: Blob | null) => void
  /** Stands above the tools, such as further choices. */
  children?: ReactNode
}

/** Marks a part of the picture: by brush, lasso or a touch on a thing. Undo takes single marks back. */
export function MarkupPanel({
  tools = ['touch', 'brush', 'lasso', 'erase'],
  action,
  onDone,
  onChange,
  children,
}: MarkupPanelProps) {
  const { session, setOwnHistory } = useEditor()
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  const [marks] = useState(() => new Marks())
  const things = touchedThings()
  const ready = useValue(things.ready)
  const [chosen, setChosen] = useState<MarkTool | null>(null)
  const [brush, setBrush] = useState(50)
  const [sizing, setSizing] = useState(false)
  const changes = useValue(marks.changes)
  const usable = tools.filter((one) => one !== 'touch' || ready)
  // What a person has begun with stays, also when touching works meanwhile.
  const tool = chosen && usable.includes(chosen) ? chosen : usable[0]!
  const across = finest + ((widest - finest) * brush) / 100

  useEffect(() => {
    if (tools.includes('touch')) void things.study(session)
  }, [session, things, tools])
  useEffect(() => {
    setOwnHistory(marks)
    return () => setOwnHistory(null)
  }, [marks, setOwnHistory])
  const latest = useLatest({ onChange, marked: changes.marks.length > 0 })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the marks themselves have changed
  useEffect(() => {
    const { current } = latest
    if (!current.onChange || !current.marked) return
    let old = false
    const mask = marks.isEmpty ? Promise.resolve(null) : maskOf(session.shown.value!, marks.shown)
    void mask.then((mask) => !old && latest.current.onChange?.(mask))
    return () => {
      old = true
    }
  }, [changes])

  const choose = (next: MarkTool) => {
    logAnalyticsEvent('sm_markup_tap', { operation: next })
    setChosen(next)
  }
  const touch = (at: Point) =>
    runWithBusyIndicator(
      async () => {
        const mark = await things.markAt(at, marks.shown)
        if (mark) marks.add(mark)
        else await showMessageBar(texts.nothingThere)
      },
      { showAfter: 600 },
    )
  const finish = () =>
    runWithBusyIndicator(async () => {
      await onDone!(await maskOf(session.shown.value!, marks.shown))
      marks.clear()
    })

  const names: Record<MarkTool, string> = {
    touch: texts.markThing,
    brush: texts.brush,
    lasso: texts.lasso,
    erase: texts.unmark,
  }
  return (
    <div className={styles.panel}>
      <MarksLayer marks={marks} tool={tool} brush={across} onTouch={(at) => void touch(at)} />
      {children}
      <div className={styles.setting}>
        {tool === 'brush' || tool === 'erase' ? (
          <div
            onPointerDown={() => setSizing(true)}
            onPointerUp={() => setSizing(false)}
            onPointerCancel={() => setSizing(false)}
          >
            <OptionSlider label={texts.brushSize} value={brush} min={1} onChange={setBrush} />
          </div>
        ) : (
          <span className={styles.hint}>{tool === 'touch' ? texts.touchToMark : texts.circleToMark}</span>
        )}
        <IconButton icon="refresh" label={common.reset} disabled={!changes.at} onClick={marks.clear} />
      </div>
      <div className={styles.tools}>
        <OptionIconStrip
          options={usable.map((key) => ({ key, label: names[key], icon: icons[key] }))}
          selected={tool}
          onSelect={choose}
        />
        {onDone && (
          <Button kind="next" className={styles.done} disabled={marks.isEmpty} onClick={() => void finish()}>
            {action}
          </Button>
        )}
      </div>
      {sizing &&
        createPortal(<div className={styles.size} style={{ inlineSize: across, blockSize: across }} />, document.body)}
    </div>
  )
}
