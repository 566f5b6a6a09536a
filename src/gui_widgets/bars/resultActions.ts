import type { FeatureKind } from '@/app/features'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { barServices } from '@/gui_widgets/bars/barServices'
import { answerUnlessGivenUp, runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import type { Stop } from '@/platform/notifier'

/** A result that the bar can hand on. How that is done is the same for every page. */
export interface ResultMedia {
  feature: FeatureKind
  /** The file, when it lies there already. */
  path?: string | null
  /** Makes the file when it is asked for; nothing ends the action. */
  prepare?: () => Promise<string | null>
  /** Whether there is something to hand on now, where the path does not tell. */
  canAct?: () => boolean
  /** The credits that saving costs: the buttons say so. */
  price?: number
  /** The result can be reported, which deletes it: then this runs. "close" closes the page that showed it. */
  onReported?: (() => void) | 'close'
}

export const canHandOn = ({ path, prepare, canAct }: ResultMedia): boolean =>
  canAct ? canAct() : Boolean(path || prepare)

async function handOn(
  media: ResultMedia,
  event: string,
  act: (feature: FeatureKind, path: string) => Promise<unknown>,
): Promise<void> {
  if (!canHandOn(media)) return
  logAnalyticsEvent(event, { type: media.feature })
  const path = media.prepare ? await prepared(media.prepare) : media.path
  if (path) await act(media.feature, path)
}

/** Nothing when the person did not want to wait for it. */
async function prepared(prepare: () => Promise<string | null>): Promise<string | null> {
  const label = textsOf('io').workingOnYourPhoto
  return (await runWithBusyIndicator(() => answerUnlessGivenUp(prepare, label))) ?? null
}

export const shareResult = (media: ResultMedia): Promise<void> =>
  handOn(media, 'appbar_share_tap', barServices().shareMedia)

export const downloadResult = (media: ResultMedia): Promise<void> =>
  handOn(media, 'appbar_dl_tap', barServices().saveMedia)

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
