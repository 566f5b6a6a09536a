import { platform } from '@/app/environment'
import { flavour } from '@/app/flavour'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'

/** Hands the app's address to friends: its store page, else the place where it runs. */
export async function shareApp(): Promise<void> {
  const url = flavour.storeListing || globalThis.location.origin
  const result = await platform().handover.share({ title: flavour.productName, url })
  if (result === 'copied') void showMessageBar(textsOf('common').linkCopied, { success: true })
}
