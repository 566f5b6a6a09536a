/*
 * Draws a two-state switch that follows the shared theme mode and hands a tap to toggleAppearance.
 * It keeps no state of its own: the toggle changes the theme value, and that change redraws the
 * knob. The caller supplies the id of the visible label, as the icons carry empty ones.
 */
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { themeMode } from '@/gui_widgets/theme/theme'
import { useValue } from '@/platform/notifier'
import { toggleAppearance } from '@/settings/appearance'
import styles from '@/settings/DarkModeSwitch.module.css'

/** Sun and moon; the knob lies on the one that shines. */
export function DarkModeSwitch({ labelledBy }: { labelledBy: string }) {
  const dark = useValue(themeMode()) === 'dark'
  return (
    <button
      type="button"
      role="switch"
      aria-checked={dark}
      aria-labelledby={labelledBy}
      className={styles.switch}
      onClick={() => void toggleAppearance()}
    >
      <AppIcon icon="sun" size={16} label="" />
      <AppIcon icon="dark" size={14} label="" />
      <span className={styles.knob}>
        <AppIcon icon={dark ? 'dark' : 'sun'} size={14} active label="" />
      </span>
    </button>
  )
}
