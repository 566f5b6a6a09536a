import { useEffect } from 'react'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import styles from '@/gui_widgets/popups/messages.module.css'
import { readingMs } from '@/gui_widgets/popups/notices'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { showAppPopup } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { textsOf, useTexts } from '@/l10n/useTexts'

/** For a failure of which nothing better is known. */
export function generalErrorText(): string {
  const { anErrorOccurred, pleaseTryAgainLater } = textsOf('common')
  return `${anErrorOccurred}. ${pleaseTryAgainLater}.`
}

interface MessageOptions {
  /** Whether it tells of something that worked; else it warns. */
  success?: boolean
  maxLines?: number
}

/** Says in the middle of the screen that something worked or did not, and goes by itself once it can have been read. Completes when it has gone. */
export async function showMessageBar(message: string, options: MessageOptions = {}): Promise<void> {
  await showAppPopup(<StatusMessage message={message} {...options} />, { passing: true })
}

function StatusMessage({ message, success = false, maxLines = 8 }: MessageOptions & { message: string }) {
  const texts = useTexts('common')
  const close = useClose()
  useEffect(() => {
    const timer = setTimeout(close, readingMs(message, success ? 'info' : 'error'))
    return () => clearTimeout(timer)
  }, [close, message, success])
  return (
    <PopupCard padded={false} className={styles.message}>
      {!success && <IconButton icon="cancel" label={texts.dismiss} className={styles.close} onClick={() => close()} />}
      <div className={styles.status} role={success ? 'status' : 'alert'}>
        <span className={`${styles.mark} ${success ? styles.done : styles.report}`}>
          <AppIcon icon={success ? 'done' : 'report'} size={32} label="" />
        </span>
        <KitText style="textStyle11" maxLines={maxLines}>
          {message}
        </KitText>
      </div>
    </PopupCard>
  )
}

interface ConfirmOptions {
  confirmLabel?: string
  cancelLabel?: string
  /** What is asked for harms nothing: the button is not drawn as a warning. */
  harmless?: boolean
  /** It is no question of harm at all: something is ready, and waits for a tap. */
  success?: boolean
  maxLines?: number
}

/** Asks before something that cannot be taken back. Closes itself; true only when the person confirmed. */
export const showWarningConfirm = async (message: string, options?: ConfirmOptions): Promise<boolean> =>
  (await askEither(message, options)) ?? false

/** The same for two things that can be done: null for neither. */
export const askEither = async (message: string, options: ConfirmOptions = {}): Promise<boolean | null> =>
  (await showAppPopup<boolean>(<Question message={message} {...options} />)) ?? null

function Question({
  message,
  confirmLabel,
  cancelLabel,
  success = false,
  harmless = success,
  maxLines = 6,
}: ConfirmOptions & { message: string }) {
  const texts = useTexts('common')
  const answer = useClose<boolean>()
  return (
    <PopupCard>
      <div className={styles.question}>
        <span className={`${styles.mark} ${success ? styles.done : harmless ? '' : styles.report}`}>
          <AppIcon icon={success ? 'done' : 'report'} size={26} label="" />
        </span>
        <h2>
          <KitText style="textStyle10" maxLines={maxLines}>
            {message}
          </KitText>
        </h2>
      </div>
      <PopupActions>
        <Button onClick={() => answer(false)}>{cancelLabel ?? texts.cancel}</Button>
        <Button kind={harmless ? 'filled' : 'danger'} onClick={() => answer(true)}>
          {confirmLabel ?? texts.confirm}
        </Button>
      </PopupActions>
    </PopupCard>
  )
}
