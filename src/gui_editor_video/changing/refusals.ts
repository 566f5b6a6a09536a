import { platform } from '@/app/environment'
import { JobCancelledException, JobFailedException } from '@/app/errors'
import { isJsonObject } from '@/app/json'
import { logWarning } from '@/app/logging/log'
import { unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { type ResultRequest, runJobForResult } from '@/jobs/runJob'
import { textsOf } from '@/l10n/useTexts'

/** Why templates would spoil a clip, by their ids: the backend's own codes. */
export type Refusals = Readonly<Record<string, string>>

/** Lets the backend look at a clip, which costs nothing; null without an answer. The person may give up waiting for it. */
export async function askForRefusals(request: ResultRequest & { outputPath: string }): Promise<Refusals | null> {
  const { outputPath } = request
  try {
    const isAnswered = await unlessGivenUp(
      (signal, onProgress) => runJobForResult('aiEditCommon', request, { signal, onProgress }),
      textsOf('io').workingOnYourVideo,
    )
    if (!isAnswered) throw new JobCancelledException('Nobody waits for the answer')
    const json: unknown = JSON.parse(new TextDecoder().decode(await platform().files.read(outputPath)))
    return isJsonObject(json) && isJsonObject(json.refusals) ? (json.refusals as Refusals) : null
  } catch (error) {
    if (error instanceof JobCancelledException) throw error
    // The job itself looks at the clip as well, and gives back what it cost.
    logWarning('Nobody knows which templates suit this clip', error)
    return null
  }
}

export const refused = (code: string): JobFailedException =>
  new JobFailedException('The template would spoil this clip', '', 415, code)
