import { type Adjustment, type Adjustments, AdjustPanel } from '@/editing/panels/AdjustPanel'
import { useTried } from '@/editing/toolSession'
import { useSession } from '@/gui_editor/session/useSession'

export type { Adjustment, Adjustments }

interface TuneAdjustPanelProps<K extends string> {
  options: readonly Adjustment<K>[]
  initial: K
  /** Called at every move with all values; those that are 0 are left out. */
  onChange: (values: Adjustments<K>) => void
}

/** Several values that the open tool tries on the photo. */
export function TuneAdjustPanel<K extends string>({ onChange, ...rest }: TuneAdjustPanelProps<K>) {
  const [values, setValues] = useTried<Adjustments<K>>(useSession(), {})
  const change = (next: Adjustments<K>) => {
    setValues(next)
    onChange(next)
  }
  return <AdjustPanel {...rest} values={values} onChange={change} />
}
