import { useEffect } from 'react'
import type { Tune } from '@/engine/gpu/passes'
import { type Adjustment, type Adjustments, TuneAdjustPanel } from '@/gui_editor/panels/TuneAdjustPanel'
import { useSession } from '@/gui_editor/session/useSession'
import { useTexts } from '@/l10n/useTexts'

type TuneCode = 'brightness' | 'contrast' | 'hue' | 'saturation' | 'warmness' | 'blur' | 'sharpness' | 'vignette'

const hues = 'linear-gradient(to right, #0ff, #00f, #f0f, #f00, #ff0, #0f0, #0ff)'
const bothWays = { min: -50, max: 50 }

/** The engine's word for a warm light is another one. */
const tuneOf = ({ warmness, ...others }: Adjustments<TuneCode>): Tune => ({ ...others, warmth: warmness })

/** Light, colour and sharpness of the whole picture. */
export function Panel() {
  const session = useSession()
  const common = useTexts('common')
  const editor = useTexts('editor')
  useEffect(() => {
    void session.drawLive()
  }, [session])
  const options: readonly Adjustment<TuneCode>[] = [
    { key: 'brightness', icon: 'brightness', label: common.brightness, ...bothWays },
    { key: 'contrast', icon: 'contrast', label: common.contrast, ...bothWays },
    { key: 'hue', icon: 'hue', label: editor.hue, ...bothWays, gradient: hues },
    { key: 'saturation', icon: 'saturation', label: common.saturation, ...bothWays },
    { key: 'warmness', icon: 'warmness', label: editor.warmth, ...bothWays },
    { key: 'blur', icon: 'blur', label: editor.smooth },
    { key: 'sharpness', icon: 'sharpness', label: editor.sharpness },
    { key: 'vignette', icon: 'vignette', label: editor.vignette, ...bothWays },
  ]
  const change = (values: Adjustments<TuneCode>) => {
    const tune = tuneOf(values)
    const changes = Object.keys(values).length > 0
    session.preview(changes ? (vision) => vision.tune(tune) : null, (still) => still.setTune(tune))
  }
  return <TuneAdjustPanel options={options} initial="brightness" onChange={change} />
}
