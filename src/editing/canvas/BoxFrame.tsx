import type { CSSProperties, KeyboardEvent, PointerEvent, ReactNode } from 'react'
import styles from '@/editing/canvas/BoxFrame.module.css'
import { type Guide, scaledBox } from '@/editing/canvas/boxes'
import { OverPicture } from '@/editing/canvas/OverPicture'
import type { useBoxGesture } from '@/editing/canvas/useBoxGesture'
import type { Placement } from '@/engine/vision/visionEngine'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'

export interface BoxFrameProps {
  box: Placement
  gesture: ReturnType<typeof useBoxGesture>
  onChange: (box: Placement) => void
  /** The person has let go. */
  onEnd?: () => void
  /** Takes the thing off the picture. */
  onDelete?: () => void
  /** The longer side, in shares of the picture's. */
  least?: number
  most?: number
  mayTurn?: boolean
  /** Whether the frame and the handles show; without them it can still be dragged. */
  selected?: boolean
  label: string
  /** What lies in the box, without touches of its own; it ends where the picture ends. */
  content?: ReactNode
  /** What stands in the box above that. */
  children?: ReactNode
  /** Without it touches go through to what is behind. */
  onPointerDown?: (event: PointerEvent) => void
}

/** The frame of something on the picture, with a handle that turns and scales it. The arrow keys move it. */
export function BoxFrame(props: BoxFrameProps) {
  const { box, gesture, onDelete, mayTurn = true, selected = true, label, content, children, onPointerDown } = props
  const texts = useTexts('editor')
  const common = useTexts('common')
  const style = {
    '--x': box.x,
    '--y': box.y,
    '--width': box.width,
    '--height': box.height,
    '--cos': Math.cos(box.angle),
    '--sin': Math.sin(box.angle),
    rotate: `${box.angle}rad`,
  } as CSSProperties
  const upright = { ...style, rotate: undefined }
  return (
    <OverPicture>
      {content && (
        <div className={styles.clip}>
          <div className={styles.place} style={style}>
            {content}
          </div>
        </div>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: no element of the page is moved about */}
      <div
        role="group"
        aria-label={label}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move it
        tabIndex={0}
        className={`${styles.place} ${styles.box}`}
        data-selected={selected || undefined}
        data-touched={onPointerDown !== undefined || undefined}
        style={style}
        onKeyDown={(event) => pressed(event, props)}
        {...(onPointerDown && { onPointerDown, ...gesture.ends })}
      >
        {children}
      </div>
      {selected && (
        <span
          className={styles.handle}
          style={upright}
          title={mayTurn ? texts.turnAndScale : texts.scale}
          onPointerDown={(event) => gesture.down(event, true)}
          {...gesture.ends}
        >
          <AppIcon
            icon={{ path: `assets/icons/${mayTurn ? 'rotate' : 'sizeScaller'}.svg`, package: 'gui_editor' }}
            size={18}
            label=""
          />
        </span>
      )}
      {selected && onDelete && (
        <button
          type="button"
          className={styles.handle}
          style={upright}
          data-first
          aria-label={common.delete}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={onDelete}
        >
          <AppIcon icon="cancel" size={16} label="" />
        </button>
      )}
      {gesture.guides.map(({ axis, at }: Guide) => (
        <i key={axis} className={styles.guide} data-axis={axis} style={{ '--at': at } as CSSProperties} />
      ))}
    </OverPicture>
  )
}

function pressed(event: KeyboardEvent, { box, onChange, onEnd, least = 0.03, most = 10 }: BoxFrameProps): void {
  // Not the keys of a field in the box.
  if (event.target !== event.currentTarget) return
  const step = event.shiftKey ? 0.05 : 0.005
  const changes: Record<string, () => Placement> = {
    ArrowLeft: () => ({ ...box, x: box.x - step }),
    ArrowRight: () => ({ ...box, x: box.x + step }),
    ArrowUp: () => ({ ...box, y: box.y - step }),
    ArrowDown: () => ({ ...box, y: box.y + step }),
    '+': () => scaledBox(box, 1 + step * 4, least, most),
    '-': () => scaledBox(box, 1 / (1 + step * 4), least, most),
  }
  const change = changes[event.key]
  if (!change) return
  event.preventDefault()
  onChange(change())
  onEnd?.()
}
