import { useEffect } from 'react'
import type { Tune } from '@/engine/looks/looks'
import { type Adjustment, TuneAdjustPanel } from '@/gui_editor/panels/TuneAdjustPanel'
import { useSession } from '@/gui_editor/session/useSession'
import { useTexts } from '@/l10n/useTexts'

const hues = 'linear-gradient(to right, #0ff, #00f, #f0f, #f00, #ff0, #0f0, #0ff)'
const bothWays = { min: -50, max: 50 }

/** Light, colour and sharpness of the whole picture. */
export function Panel() {
  const session = useSession()
  const common = useTexts('common')
  const editor = useTexts('editor')
  useEffect(() => {
    void session.drawLive()
  }, [session])
  const options: readonly Adjustment<keyof Tune>[] = [
    { key: 'brightness', icon: 'brightness', label: common.brightness, ...bothWays },
    { key: 'contrast', icon: 'contrast', label: common.contrast, ...bothWays },
    { key: 'hue', icon: 'hue', label: editor.hue, ...bothWays, gradient: hues },
    { key: 'saturation', icon: 'saturation', label: common.saturation, ...bothWays },
    { key: 'warmth', icon: 'warmness', label: editor.warmth, ...bothWays },
    { key: 'blur', icon: 'blur', label: editor.smooth },
    { key: 'sharpness', icon: 'sharpness', label: editor.sharpness },
    { key: 'vignette', icon: 'vignette', label: editor.vignette, ...bothWays },
  ]
  const change = (tune: Tune) => session.preview(Object.keys(tune).length ? { tune } : null)
  return <TuneAdjustPanel options={options} initial="brightness" onChange={change} />
}
