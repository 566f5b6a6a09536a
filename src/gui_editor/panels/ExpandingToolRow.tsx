import { useEffect, useRef, useState } from 'react'
import styles from '@/gui_editor/panels/ExpandingToolRow.module.css'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { IconSource } from '@/gui_widgets/images/svgAsset'
import type { Notifier } from '@/platform/notifier'

export interface ToolRowItem {
  kind: string
  icon: IconSource
  label: string
  /** Given whether the tap selects the tool, or taps the one that was selected already. */
  onTap: (selects: boolean) => Promise<void> | void
  isEnabled?: () => boolean
}

interface ExpandingToolRowProps {
  tools: readonly ToolRowItem[]
  /** The icon of the closed row. */
  icon: IconSource
  label: string
  onOpened?: () => Promise<void> | void
  /** The page asks the row to open or close. */
  openRequests?: Notifier<boolean>
  /** Folds the row back to its selected tool. */
  focused?: boolean
}

const slot = 44

/** The width of the row: 1 is wholly open, or wholly folded back to its selected tool. */
export const toolRowWidth = (open: number, focus: number, tools: number): number =>
  open === 0 ? slot : slot + open * tools * slot * (1 - focus) - slot / 2

/** One button that slides its tools out to the side. A tool of the kind "reset" closes the row again. */
export function ExpandingToolRow({
  tools,
  icon,
  label,
  onOpened,
  openRequests,
  focused = false,
}: ExpandingToolRowProps) {
  const [open, setOpen] = useState(false)
  const [selected, setSelected] = useState(-1)
  const busy = useRef(false)

  const toggle = async () => {
    if (open) setSelected(-1)
    setOpen(!open)
    if (!open) await onOpened?.()
  }
  const latest = useLatest({ open, toggle })
  useEffect(
    () => openRequests?.listen((wanted) => void (wanted !== latest.current.open && latest.current.toggle())),
    [openRequests, latest],
  )

  const tap = async (index: number) => {
    const tool = tools[index]!
    if (busy.current) return
    busy.current = true
    setSelected(index)
    try {
      await tool.onTap(index !== selected)
    } finally {
      busy.current = false
    }
    if (tool.kind === 'reset') await latest.current.toggle()
  }

  const [expanded, focus] = [open ? 1 : 0, focused ? 1 : 0]
  return (
    <div className={styles.row} style={{ width: toolRowWidth(expanded, focus, tools.length) }}>
      {tools.map((tool, index) => {
        const shown = open && (index === selected || !focused)
        return (
          <button
            key={tool.kind}
            type="button"
            className={styles.tool}
            aria-label={tool.label}
            aria-pressed={index === selected}
            disabled={tool.isEnabled?.() === false}
            inert={!shown}
            style={{
              transform: `translateX(${expanded * (1 - focus) * slot * index}px)`,
              opacity: shown ? undefined : 0,
            }}
            onClick={() => void tap(index)}
          >
            <AppIcon icon={tool.icon} size={24} active={index === selected} label="" />
          </button>
        )
      })}
      {!open && (
        <button
          type="button"
          className={styles.toggle}
          aria-label={label}
          aria-expanded={false}
          onClick={() => void toggle()}
        >
          <AppIcon icon={icon} size={36} color="var(--accent-muted)" label="" />
        </button>
      )}
    </div>
  )
}
