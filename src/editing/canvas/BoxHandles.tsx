import { BoxFrame, type BoxFrameProps } from '@/editing/canvas/BoxFrame'
import { useBoxGesture } from '@/editing/canvas/useBoxGesture'

interface BoxHandlesProps extends Omit<BoxFrameProps, 'gesture' | 'onPointerDown'> {
  /** It was touched, but not moved. */
  onTap?: () => void
}

/**
 * Something on the picture that is moved with one finger, and turned and scaled with two or by its handle. It snaps to the
 * middle and the edges of the picture and to right angles.
 */
export function BoxHandles(props: BoxHandlesProps) {
  const gesture = useBoxGesture({ ...props, box: () => props.box, limits: () => props })
  return <BoxFrame {...props} gesture={gesture} onPointerDown={(event) => gesture.down(event)} />
}
