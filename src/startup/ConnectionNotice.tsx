import { platform } from '@/app/environment'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import styles from '@/startup/ConnectionNotice.module.css'

/** Says why some things do not work now. It goes when the connection is back. */
export function ConnectionNotice() {
  const { noInternet } = useTexts('common')
  if (useValue(platform().device.online)) return null
  return (
    <p className={`${styles.notice} textStyle13`} role="status">
      <AppIcon icon="report" size={18} label="" />
      {noInternet}
    </p>
  )
}
