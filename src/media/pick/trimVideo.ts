import { engine, platform } from '@/app/environment'
import { logError, logWarning } from '@/app/logging/log'
import { pushPage } from '@/app/routing/pages'
import { trimVideoRange } from '@/engine/oneOff'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator, unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { nextTimeMs } from '@/platform/files'

export interface TrimmedVideo {
  path: string
  seconds: number
}

/** The length of a video; null, and a word to the person, for a file that this browser cannot play. */
export async function videoSeconds(path: string): Promise<number | null> {
  const probe = await engine().probe(path)
  if (probe?.width) return probe.videoDuration ?? probe.duration
  logWarning(`The video cannot be read: ${path}`)
  void showMessageBar(textsOf('common').thisVideoCantBeOpened)
  return null
}

/**
 * Keeps a video within a length: a longer one is cut to the part that the person chooses, into a file of its own. Null
 * when they left or it could not be cut.
 */
export async function trimVideoToMax(path: string, maxSeconds: number): Promise<TrimmedVideo | null> {
  const seconds = await runWithBusyIndicator(() => videoSeconds(path))
  if (!seconds) return null
  if (seconds <= maxSeconds) return { path, seconds }
  const start = await pushPage<number>('page_template_trim', {
    sourcePath: path,
    sourceDurationSec: seconds,
    slotMinDurationSec: maxSeconds,
    initialTrimStartSec: 0,
  })
  if (start === undefined) return null
  const cut = await cutVideo(path, start, start + maxSeconds)
  return cut ? { path: cut, seconds: maxSeconds } : null
}

/**
 * Writes a part of a video as an MP4 file; null when the person gives it up, or when it fails, which they are told. Like
 * everything that was picked it stays for a day: whoever needs it copies it.
 */
export async function cutVideo(path: string, startSec: number, endSec: number): Promise<string | null> {
  const outPath = `picked/${nextTimeMs()}/trim.mp4`
  const job = { inPath: path, outPath, startSec, endSec }
  const cut = () =>
    unlessGivenUp(
      (signal, onProgress) => trimVideoRange(platform().files, job, { signal, onProgress }),
      textsOf('io').workingOnYourVideo,
    )
  try {
    return (await runWithBusyIndicator(cut, { rethrow: true })) ? outPath : null
  } catch (error) {
    logError(`Cutting ${path} failed`, error)
    void showMessageBar(textsOf('common').couldNotPrepareYourClip)
    return null
  }
}
