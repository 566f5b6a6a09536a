/*
 * Draws the row of controls above the viewfinder: back, photo or video, flash, self-timer and lens
 * flip. Mode and timer come in through settings, while camera, lenses and flash are read from the
 * device camera service, so the bar follows the device by itself. It changes nothing on its own:
 * each tap goes to the owner through a callback.
 */
import styles from '@/funnel_vintagecam/camera/CameraPage.module.css'
import type { CaptureSettings } from '@/funnel_vintagecam/camera/captureSettings'
import { deviceCamera } from '@/funnel_vintagecam/camera/deviceCamera'
import { FunnelButton, funnelIcon } from '@/funnel_vintagecam/FunnelIcon'
import type { CameraMode } from '@/funnel_vintagecam/shots/catalogue'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

interface CameraTopBarProps {
  settings: CaptureSettings
  /**
   * Hides back and disables the mode buttons and the timer; flash and flip stay usable.
   */
  isBusy: boolean
  onBack: () => void
  /**
   * Also called for the mode that is already on, as a tap on it is not filtered out here.
   */
  onModeChange: (mode: CameraMode) => void
  onFlash: () => void
  onTimer: () => void
  onFlip: () => void
}

/** What is set before a shot. What the device does not have has no button. */
export function CameraTopBar({ settings, isBusy, onBack, onModeChange, onFlash, onTimer, onFlip }: CameraTopBarProps) {
  const texts = useTexts('vintagecam')
  const { back } = useTexts('common')
  const service = deviceCamera()
  const camera = useValue(service.camera)
  const lenses = useValue(service.lenses)
  // The service sets this before the device answers and puts it back if the device refuses, so the
  // button can turn back by itself.
  const flash = useValue(service.flash)
  const { mode, timer } = settings
  // A front lens gets the button even without a torch; a back lens without one does not. Before a
  // camera is open this is null and nothing is drawn.
  const hasFlash = camera && (camera.hasTorch || camera.state.value.lens.facing === 'front')
  return (
    <header className={styles.top}>
      {/* It keeps its place while it is away, or the others would jump. */}
      <FunnelButton
        icon="back"
        label={back}
        directional
        onClick={onBack}
        style={isBusy ? { visibility: 'hidden' } : undefined}
      />
      <fieldset className={styles.modes} disabled={isBusy}>
        {(['photo', 'video'] as const).map((one) => (
          <button
            key={one}
            type="button"
            aria-pressed={one === mode}
            aria-label={one === 'photo' ? texts.photoLabel : texts.videoLabel}
            title={one === 'photo' ? texts.photoLabel : texts.videoLabel}
            onClick={() => onModeChange(one)}
          >
            <AppIcon icon={funnelIcon(`mode_${one}`)} size={20} label="" />
          </button>
        ))}
      </fieldset>
      {hasFlash && (
        <FunnelButton
          icon={flash ? 'flash_on' : 'flash_off'}
          label={texts.flashLabel}
          aria-pressed={flash}
          onClick={onFlash}
        />
      )}
      <FunnelButton
        icon="timer"
        label={timer ? `${texts.selfTimer}: ${texts.secondsShort({ seconds: timer })}` : texts.selfTimer}
        aria-pressed={timer !== null}
        disabled={isBusy || mode === 'video'}
        onClick={onTimer}
      />
      {lenses.length > 1 && <FunnelButton icon="flip_lens" label={texts.flipCamera} onClick={onFlip} />}
    </header>
  )
}
