import { platform } from '@/app/environment'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import styles from '@/startup/ConnectionNotice.module.css'
import { useLoadsCode } from '@/startup/useLoadsCode'

/** Says why some things do not work now, or not yet. It goes when the connection is back, and what was asked for is there. */
export function ConnectionNotice() {
  const { noInternet, opening } = useTexts('common')
  const offline = !useValue(platform().device.online)
  const loads = useLoadsCode()
  if (!offline && !loads) return null
  return (
    <p className={`${styles.notice} textStyle13`} role="status">
      {offline ? <AppIcon icon="report" size={18} label="" /> : <ProgressRing size={18} />}
      {offline ? noInternet : opening}
    </p>
  )
}
