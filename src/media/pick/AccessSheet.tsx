/*
 * Shows a sheet with an icon, a title, a text and a single button for the given device. The device
 * key picks a row of the table, and the component looks that row's text keys up in the `io` texts
 * as it renders. The same key forms the name handed to `showSheet`.
 */
import { Button } from '@/gui_widgets/controls/Button'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showSheet } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { useTexts } from '@/l10n/useTexts'
import styles from '@/media/pick/AccessSheet.module.css'

/**
 * `as const` keeps the text keys as literal types instead of `string`. `Device` follows from the
 * keys.
 */
const devices = {
  camera: { icon: 'camera2', title: 'noCameraAccess', text: 'cameraIsBlocked' },
  microphone: {
    icon: { path: 'assets/icons/microphone.svg', package: 'gui_editor_video' },
    title: 'noMicrophoneAccess',
    text: 'microphoneIsBlocked',
  },
} as const

type Device = keyof typeof devices

/** Tells a person who has refused the camera or the microphone how to allow it. */
export const showAccessSheet = (device: Device): Promise<unknown> =>
  showSheet(<Access device={device} />, `${device}_access`)

function Access({ device }: { device: Device }) {
  const texts = useTexts('io')
  const { icon, title, text } = devices[device]
  const { ok } = useTexts('common')
  const close = useClose()
  return (
    <div className={styles.sheet}>
      <span className={styles.mark}>
        <AppIcon icon={icon} size={40} label="" />
      </span>
      <h2 className="textStyle06">{texts[title]}</h2>
      <p className="textStyle11">{texts[text]}</p>
      <Button kind="filled" size="large" wide onClick={() => close()}>
        {ok}
      </Button>
    </div>
  )
}
