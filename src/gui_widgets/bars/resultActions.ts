import { platform } from '@/app/environment'
import type { FeatureKind } from '@/app/features'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { mediaTypeOf } from '@/platform/mediaType'
import type { Stop } from '@/platform/notifier'

type PathAction = (path: string) => void | Promise<void>

/** A result that the bar can hand on. */
export interface ResultMedia {
  feature: FeatureKind
  /** The file, when it lies there already. */
  path?: string | null
  /** Makes the file when it is asked for; nothing ends the action. */
  prepare?: () => Promise<string | null>
  /** Whether there is something to hand on now. */
  canAct?: () => boolean
  /** In place of the device's share sheet. */
  onShare?: PathAction
  /** In place of the gallery. */
  onDownload?: PathAction
}

const shareFile: PathAction = async (path) => {
  // A device without a share sheet keeps the file instead, and the person must know.
  if ((await platform().handover.share({ files: [path] })) === 'downloaded') saySaved(path)
}

const saveFile: PathAction = async (path) => {
  await platform().handover.saveToGallery([path])
  saySaved(path)
}

function saySaved(path: string): void {
  const texts = textsOf('common')
  const video = mediaTypeOf(path).startsWith('video/')
  void showMessageBar(video ? texts.videoSavedToGallery : texts.imageSavedToGallery, { success: true })
}

async function handOn(media: ResultMedia, event: string, act: PathAction): Promise<void> {
  if (media.canAct && !media.canAct()) return
  logAnalyticsEvent(event, { type: media.feature })
  await runWithBusyIndicator(async () => {
    const path = media.prepare ? await media.prepare() : media.path
    if (path) await act(path)
  })
}

export const shareResult = (media: ResultMedia): Promise<void> =>
  handOn(media, 'appbar_share_tap', media.onShare ?? shareFile)

export const downloadResult = (media: ResultMedia): Promise<void> =>
  handOn(media, 'appbar_dl_tap', media.onDownload ?? saveFile)

/** Steps that can be taken back: strokes, the timeline, the edits of a picture. */
export interface StepHistory {
  canStepBack(): boolean
  canStepForward(): boolean
  stepBack(): void | Promise<void>
  stepForward(): void | Promise<void>
  /** Tells when the answers above may have changed. */
  changes: { listen(listener: () => void): Stop }
}

/** Takes the last step back, in the first history that has one. */
export async function undoResult(histories: readonly StepHistory[]): Promise<void> {
  logAnalyticsEvent('appbar_prev_tap')
  await histories.find((one) => one.canStepBack())?.stepBack()
}

export async function redoResult(histories: readonly StepHistory[]): Promise<void> {
  logAnalyticsEvent('appbar_next_tap')
  await histories.find((one) => one.canStepForward())?.stepForward()
}
