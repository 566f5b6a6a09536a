import { type ReactNode, useState } from 'react'
import { createPortal } from 'react-dom'
import { FaceZoom } from '@/editing/marking/FaceZoom'
import { MarksLayer } from '@/editing/marking/MarksLayer'
import { useMarkable } from '@/editing/marking/markable'
import { type MarkTool, maskOf } from '@/editing/marking/marks'
import styles from '@/editing/marking/mask.module.css'
import { markIcons, useMarking, useMarkNames } from '@/editing/marking/useMarking'
import { OptionIconStrip } from '@/editing/panels/OptionIconStrip'
import { OptionSlider } from '@/editing/panels/OptionSlider'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { runWithBusyIndicator, unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useTexts } from '@/l10n/useTexts'

const markTools: readonly MarkTool[] = ['touch', 'brush', 'lasso', 'erase']
/** The brush in pixels of the screen, at 1 and at 100. */
const [finest, widest] = [6, 100]

interface MarkupPanelProps {
  /** What a person can mark with, in the order of the panel; the first one that works is taken. */
  tools?: readonly MarkTool[]
  /** Says what happens to the marked part, and what goes on then; without it there is no such button. */
  action?: string
  working?: string
  /** What stands on that button besides, such as the price. */
  price?: string
  /**
   * Gets the mask, white on black in the shape of the picture, and whether it is exact or drawn roughly. The marks go
   * when it succeeds.
   */
  onDone?: (mask: Blob, signal: AbortSignal, exact: boolean) => Promise<unknown>
  /** What helps where the result is not what was meant: stands there until something else is marked. */
  afterwards?: string
  /** What the button does while nothing is marked; without it that is nothing. */
  unmarked?: { readonly action: string; readonly onDone: () => Promise<unknown> }
  /** Called after every change with what is marked now; nothing when that is nothing. */
  onChange?: (mask: Blob | null) => void
  /** Stands above the tools, such as further choices. */
  children?: ReactNode
}

/** Marks a part of the picture: by brush, lasso or a touch on a thing. Undo takes single marks back. */
export function MarkupPanel({
  tools = markTools,
  action,
  price,
  working,
  onDone,
  afterwards,
  unmarked,
  onChange,
  children,
}: MarkupPanelProps) {
  const { picture } = useMarkable()
  const [common, texts] = [useTexts('common'), useTexts('editor')]
  const names = useMarkNames()
  const { marks, changes, isUsable, tool, choose, touch } = useMarking({ tools, onChange })
  const [brush, setBrush] = useState(50)
  const [sizing, setSizing] = useState(false)
  const [isDone, setDone] = useState(false)
  const across = finest + ((widest - finest) * brush) / 100

  const usual = marks.isEmpty ? unmarked : undefined
  const finish = () =>
    runWithBusyIndicator(async () => {
      setDone(false)
      if (usual) return usual.onDone()
      const mask = await maskOf(picture.shown.value!, marks.shown)
      if (!(await unlessGivenUp((signal) => onDone!(mask, signal, marks.isExact), working))) return
      marks.clear()
      setDone(true)
    })

  return (
    <div className={styles.panel}>
      <MarksLayer marks={marks} tool={tool} brush={across} onTouch={(at) => void touch(at)} />
      <FaceZoom />
      {children}
      <div className={styles.setting}>
        {tool === 'brush' || tool === 'erase' ? (
          <div
            onPointerDown={() => setSizing(true)}
            onPointerUp={() => setSizing(false)}
            onPointerCancel={() => setSizing(false)}
          >
            <OptionSlider label={texts.brushSize} value={brush} min={1} neutral={null} onChange={setBrush} />
          </div>
        ) : (
          <span className={styles.hint}>
            {(isDone && marks.isEmpty && afterwards) || (tool === 'touch' ? texts.touchToMark : texts.circleToMark)}
          </span>
        )}
        <IconButton icon="refresh" label={common.reset} disabled={!changes.at} onClick={marks.clear} />
      </div>
      <div className={styles.tools}>
        <OptionIconStrip
          options={tools.map((key) => ({
            key,
            label: names[key],
            icon: markIcons[key],
            disabled: !isUsable(key),
          }))}
          selected={tool}
          onSelect={choose}
        />
        {onDone && (
          <Button
            kind="next"
            className={styles.done}
            price={price}
            disabled={marks.isEmpty && !usual}
            onClick={() => void finish()}
          >
            {usual?.action ?? action}
          </Button>
        )}
      </div>
      {sizing &&
        createPortal(<div className={styles.size} style={{ inlineSize: across, blockSize: across }} />, document.body)}
    </div>
  )
}
