import { logWarning } from '@/app/logging/log'
import { milestones } from '@/app/milestones'
import { showWarningConfirm } from '@/gui_widgets/popups/messages'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { textsOf } from '@/l10n/useTexts'

/** Says so when a tap opens nothing because its code cannot be loaded. */
export function tellLostParts(): void {
  let isTelling = false
  addEventListener('vite:preloadError', async () => {
    // The splash speaks for itself.
    if (isTelling || !milestones().pageHome.isDone) return
    isTelling = true
    await tell().catch((error) => logWarning('Nobody was told of code that cannot be loaded', error))
    isTelling = false
  })
}

async function tell(): Promise<void> {
  const texts = textsOf('common')
  if (!(await isReplaced())) {
    showOverlayToast(texts.partCouldNotLoad, { type: 'error' })
    return
  }
  const options = { confirmLabel: texts.updateNow, cancelLabel: texts.maybeLater, harmless: true }
  if (await showWarningConfirm(texts.newVersionAvailable, options)) location.reload()
}

/** Whether the server no longer has what this very page began with: then a new version has taken its place. */
async function isReplaced(): Promise<boolean> {
  const first = document.querySelector<HTMLScriptElement>('script[type=module][src]')
  if (!first) return false
  const answer = await fetch(first.src, { method: 'HEAD', cache: 'no-store' }).catch(() => null)
  return answer?.status === 404
}
