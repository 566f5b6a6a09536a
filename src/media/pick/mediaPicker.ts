import { platform, service } from '@/app/environment'
import { isConnectionError, JobFailedException, ProcessingException } from '@/app/errors'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError } from '@/app/logging/log'
import { generalErrorText, showMessageBar, showWarningConfirm } from '@/gui_widgets/popups/messages'
import { answerUnlessGivenUp, runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { showAccessSheet } from '@/media/pick/AccessSheet'
import { makeShowable } from '@/media/pick/convertImage'
import { PlatformError } from '@/platform/errors'

/** Where a picked file comes from. */
export type PickSource = 'gallery' | 'camera'

const picking = service(() => ({ busy: false }))

/** One photo: the path of a copy that the app may keep for a day; null when nothing was picked. */
export const getImage = async (source: PickSource = 'gallery'): Promise<string | null> =>
  (await pick('getImage', async () => [await platform().picker.photo(source)]))[0] ?? null

/** Photos, at most `limit`, in the order in which the person chose them. A damaged one can be among them. */
export const getImages = (limit: number): Promise<string[]> => pick('getImages', () => platform().picker.photos(limit))

export const getVideo = async (source: PickSource = 'gallery'): Promise<string | null> =>
  (await pick('getVideo', async () => [await platform().picker.video(source)]))[0] ?? null

/** One photo or video. */
export const getMedia = async (): Promise<string | null> =>
  (await pick('getMedia', () => platform().picker.media(1)))[0] ?? null

/** Photos and videos, at most `limit`, in the order in which the person chose them. */
export const getMediaMulti = (limit = 100): Promise<string[]> =>
  pick('getMediaMulti', () => platform().picker.media(limit))

/** Photos and videos as they are, not copied yet: for whoever puts them into their own place. */
export const getOriginals = (limit = 100): Promise<File[]> =>
  unchanged('getMediaMulti', () => platform().picker.originals(limit))

/** One sound: the path of a copy that the app may keep for a day. */
export const getSound = async (): Promise<string | null> =>
  (await unchanged('getSound', async () => [(await platform().picker.audio()) ?? []].flat()))[0] ?? null

async function unchanged<T>(method: Method, choose: () => Promise<T[]>): Promise<T[]> {
  const state = picking()
  if (state.busy) return []
  state.busy = true
  try {
    const chosen = await afterTap(choose)
    if (chosen.length)
      logAnalyticsEvent('media_file_pick', { type: pickedTypes[method], source: 'image_picker', count: chosen.length })
    return chosen
  } catch (error) {
    reportFailure(method, error)
    return []
  } finally {
    state.busy = false
  }
}

type Method = 'getImage' | 'getImages' | 'getVideo' | 'getMedia' | 'getMediaMulti' | 'getSound'
const pickedTypes = {
  getImage: 'image',
  getImages: 'image',
  getVideo: 'video',
  getMedia: 'media',
  getMediaMulti: 'media',
  getSound: 'audio',
} as const

/** Only one thing is picked at a time: a second tap while the chooser opens counts as nothing. */
async function pick(method: Method, choose: () => Promise<(string | null)[]>): Promise<string[]> {
  const state = picking()
  if (state.busy) return []
  state.busy = true
  try {
    const run = async () => {
      const chosen = (await choose()).filter((path) => path !== null)
      if (chosen.length)
        logAnalyticsEvent('media_file_pick', {
          type: pickedTypes[method],
          source: 'image_picker',
          ...((method === 'getMediaMulti' || method === 'getImages') && { count: chosen.length }),
        })
      const showable = await answerUnlessGivenUp(async (signal, tell) => {
        const paths: string[] = []
        // One after the other: each large photo takes much memory while it is converted.
        for (const path of chosen) {
          paths.push(await makeShowable(path, method !== 'getImages'))
          signal.throwIfAborted()
          if (chosen.length > 1) tell(paths.length / chosen.length)
        }
        return paths
      }, textsOf('common').opening)
      return showable ?? []
    }
    return await afterTap(async () => (await runWithBusyIndicator(run, { rethrow: true })) ?? [])
  } catch (error) {
    reportFailure(method, error)
    return []
  } finally {
    state.busy = false
  }
}

/** Where the way to the chooser took too long after the tap, the person is asked for another one. */
async function afterTap<T>(choose: () => Promise<T[]>): Promise<T[]> {
  try {
    return await choose()
  } catch (error) {
    if (!(error instanceof PlatformError && error.code === 'tap-needed')) throw error
    const { readyToChoose, select } = textsOf('common')
    const isWanted = await showWarningConfirm(readyToChoose, { success: true, confirmLabel: select })
    return isWanted ? choose() : []
  }
}

function reportFailure(method: Method, error: unknown): void {
  const code = error instanceof PlatformError ? error.code : undefined
  if (code === 'busy' || code === 'permission-denied') {
    const reason = code === 'busy' ? 'reentrant' : 'permission'
    logAnalyticsEvent('media_pick_fail', { method, code, reason })
    if (code === 'permission-denied') void showAccessSheet('camera')
    return
  }
  logError(`ImagePickerWrapper.${method}() failed (code: ${code ?? (error as Error)?.name})`, error)
  void showMessageBar(mediaFailureText(error))
}

/** What to tell a person when one of their files could not be taken in or written. */
export function mediaFailureText(error: unknown): string {
  const texts = textsOf('common')
  const code = error instanceof PlatformError ? error.code : undefined
  if (code === 'no-space') return texts.notEnoughSpace
  if (isConnectionError(error)) return texts.networkError
  const refusal = error instanceof JobFailedException ? error.errorCode : undefined
  if (refusal === 'too_large') return texts.videoIsTooLarge
  // The backend could not read it either.
  const isRefused = refusal === 'bad_media'
  if (code === 'bad-media' || code === 'unsupported' || isRefused || error instanceof ProcessingException)
    return texts.fileCannotBeUsed
  return generalErrorText()
}
