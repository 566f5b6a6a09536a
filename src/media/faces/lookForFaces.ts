import { unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'

/** Looks for faces while the person waits. The first time that needs a download, so it can be given up: then nothing is found. */
export async function lookForFaces<T>(look: () => Promise<T>): Promise<T | undefined> {
  let found: T | undefined
  await unlessGivenUp(async () => {
    found = await look()
  }, textsOf('video').lookingForFaces)
  return found
}
