import { useState } from 'react'
import { logWarning } from '@/app/logging/log'
import { themeMode } from '@/gui_widgets/theme/theme'
import { useValue } from '@/platform/notifier'

let warned = false

interface AppLogoProps {
  width: number
  height: number
  /** For dark surroundings; absent follows the theme. */
  dark?: boolean
}

/** The app's logo, fitted into its box. A missing file never breaks a page: the next one stands in, at last an empty box. */
export function AppLogo({ width, height, dark }: AppLogoProps) {
  const mode = useValue(themeMode())
  const tone = (dark ?? mode === 'dark') ? 'Dark' : 'Light'
  const sources = [`/assets/icons/logo${tone}.svg`, `/assets/logo/app${tone}.png`, '/assets/logo/logo.png']
  const [failed, setFailed] = useState(0)
  const source = sources[failed]
  const tryNext = () => {
    if (failed === 1 && !warned) {
      warned = true
      logWarning('LogoHelper: logo asset not found — add assets/logo/appDark.png and appLight.png to your app assets.')
    }
    setFailed(failed + 1)
  }
  if (!source) return <span style={{ display: 'inline-block', width, height }} />
  return <img src={source} alt="Tavimo" style={{ width, height, objectFit: 'contain' }} onError={tryNext} />
}
