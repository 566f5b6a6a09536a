import type { ReactNode } from 'react'
import { BoxFrame } from '@/editing/canvas/BoxFrame'
import { useBoxGesture } from '@/editing/canvas/useBoxGesture'
import type { Placement } from '@/engine/vision/visionEngine'

interface BoxHandlesProps {
  box: Placement
  onChange: (box: Placement) => void
  /** The person has let go. */
  onEnd?: () => void
  /** It was touched, but not moved. */
  onTap?: () => void
  /** Takes it off the picture. */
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
}

/**
 * Something on the picture that is moved with one finger, and turned and scaled with two or by its handle. It snaps to the
 * middle and the edges of the picture and to right angles.
 */
export function BoxHandles(props: BoxHandlesProps) {
  const gesture = useBoxGesture({ ...props, box: () => props.box, limits: () => props })
  return <BoxFrame {...props} gesture={gesture} onPointerDown={(event) => gesture.down(event)} />
}
