/*
 * Shows the cameras of one mode as a grid of buttons and hands back the id of the one tapped.
 * openCameraPicker pushes the page and returns its promise; the page answers through useClose,
 * with an id after a pick and without one from the back button. Until the catalogue has loaded, a
 * progress ring stands in place of the grid or, after a failure, a button that tries again.
 */
import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { navigator } from '@/app/routing/navigator'
import { CameraBody } from '@/funnel_vintagecam/camera/CameraBottomBar'
import styles from '@/funnel_vintagecam/camera/CameraPickerPage.module.css'
import { FunnelButton } from '@/funnel_vintagecam/FunnelIcon'
import funnel from '@/funnel_vintagecam/funnel.module.css'
import { type CameraMode, loadVintageCameraConfig } from '@/funnel_vintagecam/shots/catalogue'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { KitText } from '@/gui_widgets/controls/KitText'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useClose } from '@/gui_widgets/routeContext'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'

/** So long the chosen one can be seen before the page closes. */
const seenMs = 220

/** Answers with the id of the chosen camera. */
export const openCameraPicker = (mode: CameraMode, selected: string | null): Promise<string | undefined> =>
  navigator().push<string>({
    name: 'vin_select',
    kind: 'page',
    theme: 'dark',
    content: <CameraPickerPage mode={mode} selected={selected} />,
  })

function CameraPickerPage({ mode, selected }: { mode: CameraMode; selected: string | null }) {
  const texts = useTexts('vintagecam')
  const { back, tryAgain, anErrorOccurred } = useTexts('common')
  const close = useClose<string>()
  // Attempts count from 1, so the initial failures of 0 does not pass for a failed first attempt.
  // A new number also makes useLoaded load again.
  const [tries, setTries] = useState(1)
  const [failures, setFailures] = useState(0)
  const failed = (error: unknown) => {
    logWarning('The old cameras could not be read', error)
    // Marks this attempt as the failed one. After a retry tries is 2 while failures is still 1, so
    // the ring comes back instead of the error.
    setFailures(tries)
  }
  const catalogue = useLoaded(loadVintageCameraConfig, [tries], { failed })
  // Goes before selected in aria-pressed, so the mark moves to the tapped camera while the page is
  // still open.
  const [picked, setPicked] = useState<string | null>(null)
  useEffect(() => logScreenView('vin_select'), [])
  const pick = (camera: string) => {
    // The page stays for 220 ms after a pick; a further tap in that time must not log or close
    // again.
    if (picked) return
    setPicked(camera)
    logAnalyticsEvent('vin_camera_pick', { camera })
    setTimeout(() => close(camera), seenMs)
  }
  return (
    <div className={funnel.room}>
      <header className={styles.header}>
        <FunnelButton icon="back" label={back} size={20} directional onClick={() => close()} />
        <h1>{mode === 'video' ? texts.selectVideoCamera : texts.selectCamera}</h1>
      </header>
      {catalogue ? (
        <div className={styles.grid}>
          {catalogue[mode].map((look) => (
            <button
              key={look.id}
              type="button"
              className={styles.camera}
              aria-pressed={look.id === (picked ?? selected)}
              onClick={() => pick(look.id)}
            >
              <span className={styles.picture}>
                <CameraBody look={look} size={92} />
              </span>
              <KitText maxLines={2}>{look.name}</KitText>
            </button>
          ))}
        </div>
      ) : failures === tries ? (
        <EmptyState title={anErrorOccurred}>
          <Button onClick={() => setTries(tries + 1)}>{tryAgain}</Button>
        </EmptyState>
      ) : (
        <ProgressRing size={32} className={styles.waiting} />
      )}
    </div>
  )
}
