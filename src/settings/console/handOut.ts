import { platform } from '@/app/environment'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'

export async function copyTextToClipboard(text: string): Promise<void> {
  await platform().handover.copyText(text)
  void showMessageBar('Copied to clipboard', { success: true })
}

/** Hands one value to another app, as a small file that says what it is. */
export async function shareValueAsTextFile(label: string, value: string): Promise<void> {
  const { files, handover } = platform()
  const path = `tmp/${label}.txt`
  await files.write(path, `${label}: ${value}`)
  await runWithBusyIndicator(() => handover.share({ files: [path] }))
  await files.remove(path)
}
