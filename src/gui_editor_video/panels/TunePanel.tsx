import { AdjustPanel } from '@/editing/panels/AdjustPanel'
import { useTuneOptions } from '@/editing/panels/tuneOptions'
import { useAdjustment } from '@/gui_editor_video/panels/useAdjustment'

/** Light, colour and sharpness of the film. */
export function Panel() {
  const options = useTuneOptions()
  const keys = options.map(({ key }) => key)
  const [values, change] = useAdjustment(keys, 'Tune')
  return (
    <AdjustPanel
      options={options}
      initial="brightness"
      values={Object.fromEntries(Object.entries(values).filter(([, value]) => value !== 0))}
      // Those that are 0 are left out there.
      onChange={(next) => change(Object.fromEntries(keys.map((key) => [key, next[key] ?? 0])))}
    />
  )
}
