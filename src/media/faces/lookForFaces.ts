import { answerUnlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'

/**
 * Looks for faces while the person waits. The first time that needs a download, so it can be given up: then nothing is found.
 */
export const lookForFaces = <T>(look: () => Promise<T>): Promise<T | undefined> =>
  answerUnlessGivenUp(look, textsOf('video').lookingForFaces)
