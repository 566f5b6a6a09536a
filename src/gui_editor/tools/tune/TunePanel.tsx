/*
 * Offers the shared tune options plus a vignette and passes each change to the session as a
 * preview, not yet as a settled edit.
 */
import { useEffect } from 'react'
import { useTuneOptions } from '@/editing/panels/tuneOptions'
import type { Tune } from '@/engine/looks/looks'
import { type Adjustment, TuneAdjustPanel } from '@/gui_editor/panels/TuneAdjustPanel'
import { useSession } from '@/gui_editor/session/useSession'
import { useTexts } from '@/l10n/useTexts'

/** Light, colour and sharpness of the whole photo. */
export function Panel() {
  const session = useSession()
  const { vignette } = useTexts('editor')
  useEffect(() => {
    void session.drawLive()
  }, [session])
  const options: readonly Adjustment<keyof Tune>[] = [
    ...useTuneOptions(),
    { key: 'vignette', icon: 'vignette', label: vignette, min: -50, max: 50 },
  ]
  // A tune without keys becomes null, so that no empty edit is previewed; { vignette: 10 } becomes
  // { tune: { vignette: 10 } }.
  const change = (tune: Tune) => session.preview(Object.keys(tune).length ? { tune } : null)
  return <TuneAdjustPanel options={options} initial="brightness" onChange={change} />
}
