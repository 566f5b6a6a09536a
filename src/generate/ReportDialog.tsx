/*
 * Asks for confirmation before a result is reported, then sends the report, deletes the file and
 * clears the place where it showed. The dialog does the sending and deleting itself and closes
 * with true only after both, so the caller acts on a result that is already gone. Cancelling
 * closes it without a value, which ends the whole flow with nothing changed.
 */
import { useRef } from 'react'
import { submitBugReport } from '@/app/feedback'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { navigator, type Route } from '@/app/routing/navigator'
import styles from '@/generate/ReportDialog.module.css'
import { Button } from '@/gui_widgets/controls/Button'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { PopupActions, PopupCard } from '@/gui_widgets/popups/PopupCard'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { showAppDialog } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { textsOf, useTexts } from '@/l10n/useTexts'
import { deleteMediaFile } from '@/storage/storedFiles'

/**
 * Asks whether to report a result; a reported one is deleted. Afterwards `onReported` runs, or without it the page that
 * showed the result closes.
 */
export async function reportResult(path: string, onReported?: () => void): Promise<void> {
  // Taken before the dialog opens, so that it is the page that asked, whatever lies on top once
  // the answer comes.
  const page = navigator().top
  if (!(await showAppDialog<boolean>(<ReportDialog path={path} />, { barrierColor: 'rgb(0 0 0 / 54%)' }))) return
  if (onReported) onReported()
  else if (page) closeIfOpen(page)
  await showMessageBar(textsOf('common').reportedThankYouForYourFeedback, { success: true })
}

/**
 * The page may have gone while the dialog was open, so it is closed only if it is still among the
 * routes.
 */
function closeIfOpen(page: Route): void {
  if (navigator().routes.value.includes(page)) navigator().close(page)
}

function ReportDialog({ path }: { path: string }) {
  const texts = useTexts('common')
  const { report } = useTexts('homepage')
  const close = useClose<boolean>()
  // A ref, since it changes at once: a second tap before the next render already finds it true.
  const running = useRef(false)
  const confirm = async () => {
    if (running.current) return
    running.current = true
    logAnalyticsEvent('report_img_confirm')
    const id = await runWithBusyIndicator(() => submitBugReport(path))
    running.current = false
    // Without an id the file is kept and the dialog stays open, so the report can be confirmed
    // again.
    if (!id) return
    await deleteMediaFile(path)
    close(true)
  }
  return (
    <PopupCard>
      <div className={styles.picture}>
        <MediaImage src={path} fit="contain" radius={6} />
      </div>
      <div className={styles.question}>
        <AppIcon icon="report" size={48} color="var(--accent)" label="" />
        <h2 className="textStyle11">{texts.confirmReportImage}</h2>
      </div>
      <PopupActions>
        <Button icon="cancel" onClick={() => close()}>
          {texts.cancel}
        </Button>
        <Button kind="filled" icon="done" onClick={confirm}>
          {report}
        </Button>
      </PopupActions>
    </PopupCard>
  )
}
