import { platform, service } from '@/app/environment'
import { UserFacingError } from '@/app/errors'
import type { FeatureKind } from '@/app/features'
import { analytics, logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logInfo } from '@/app/logging/log'
import { pathExtension } from '@/app/storage/mediaKind'
import { runtimeStore } from '@/app/storage/timedPrefsCache'
import { showMessageBar, showWarningConfirm } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator, unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { convertImageToPhoto } from '@/media/pick/convertImage'
import { PlatformError } from '@/platform/errors'
import type { Handover } from '@/platform/handover'
import { photoOfResult, uniqueProjectMediaPath } from '@/projects/projectFolder'
import { copyMediaFile, mediaFileExists } from '@/storage/storedFiles'

class SaveFailed extends UserFacingError {
  override name = 'SaveFailed'
  constructor(cause?: unknown) {
    super('Media could not be saved', { cause })
  }
  get userMessage(): string {
    const texts = textsOf('common')
    const full = this.cause instanceof PlatformError && this.cause.code === 'no-space'
    return full ? texts.notEnoughSpace : texts.couldNotSaveToYourGallery
  }
}

class ShareFailed extends UserFacingError {
  override name = 'ShareFailed'
  get userMessage(): string {
    return textsOf('common').couldNotShare
  }
}

/** What other services do around a save or share: finish an edit or show an ad before it, ask for a rating after it. */
export const exportSteps = service(() => ({
  before: [] as ((feature: FeatureKind) => Promise<void>)[],
  after: [] as ((feature: FeatureKind) => Promise<void>)[],
}))

/** Features whose saved results also stay in their project. A film has its own there already, and is large. */
const keepsCopies = (feature: FeatureKind): boolean => feature === 'edit'

/** Features whose results are still the photo that went in: they keep its date. */
const keepsPhoto = (feature: FeatureKind): boolean => feature === 'edit' || feature === 'aiFilters'

/** The file that leaves the app: inside it pictures are kept without loss, which makes them large. */
async function handedOut(feature: FeatureKind, path: string, onProgress: (share: number) => void): Promise<string> {
  // A logo is a drawing, which has to stay sharp.
  if (feature === 'logoMaker' || pathExtension(path).toLowerCase() !== '.png') return path
  return convertImageToPhoto(path, keepsPhoto(feature) ? photoOfResult(path) : null, onProgress)
}

/** Runs what a person waits for with their files: they see how far it is, and may give it up. */
const whileSaving = (work: Parameters<typeof unlessGivenUp>[0]): Promise<boolean | undefined> =>
  runWithBusyIndicator(() => unlessGivenUp(work, textsOf('common').saving))

/** Puts files into the person's gallery and says so. False when that was given up, or failed, which the person was told. */
export async function saveMedia(feature: FeatureKind, paths: readonly string[]): Promise<boolean> {
  const saved = await whileSaving(async (signal, tell) => {
    for (const path of paths)
      if (!(await mediaFileExists(path))) {
        logError(`Save failed - input file does not exist: ${path}`)
        throw new SaveFailed()
      }
    for (const step of exportSteps().before) await step(feature)
    try {
      const files: string[] = []
      // One after the other: each large picture takes much memory.
      for (const [at, path] of paths.entries()) {
        files.push(await handedOut(feature, path, (share) => tell((at + share) / paths.length)))
        signal.throwIfAborted()
      }
      await saveToGallery(files)
      await keepCopies(feature, paths)
    } catch (error) {
      signal.throwIfAborted()
      logError(`Save failed for ${paths.join(', ')}`, error)
      throw new SaveFailed(error)
    }
  })
  if (saved) void afterExport(feature, 'after_save', textsOf('common').savedToDownloads)
  return saved ?? false
}

export const saveSingleMedia = (feature: FeatureKind, path: string): Promise<boolean> => saveMedia(feature, [path])

async function saveToGallery(paths: readonly string[]): Promise<void> {
  for (const path of paths)
    logAnalyticsEvent('media_file_save', { type: path.endsWith('.mp4') ? 'video' : 'image', source: 'gallery' })
  await platform().handover.saveToGallery([...paths])
  for (const _ of paths) await runtimeStore().incrementStoredCounter('saveCount')
}

async function keepCopies(feature: FeatureKind, paths: readonly string[]): Promise<void> {
  if (!keepsCopies(feature)) return
  for (const path of paths) {
    const copy = uniqueProjectMediaPath(feature, path)
    // The person has the picture by now: saved again, they would have it twice.
    if (copy) await copyMediaFile(path, copy).catch((error) => logError(`No copy of ${path} was kept`, error))
  }
}

/** Opens the share sheet. Where making the files took longer than a tap counts, the person is asked for another one. */
export async function shareFiles(files: string[]): Promise<Awaited<ReturnType<Handover['share']>> | undefined> {
  const { handover } = platform()
  const { filesAreReady, share } = textsOf('common')
  if (handover.needsTap && !(await showWarningConfirm(filesAreReady, { success: true, confirmLabel: share })))
    return 'dismissed'
  const result = await runWithBusyIndicator(() =>
    handover.share({ files }).catch((error) => {
      logError(`Share failed for ${files.join(', ')}`, error)
      throw new ShareFailed('The device refused the files')
    }),
  )
  // A device without a share sheet keeps the files instead, and the person must know.
  if (result === 'downloaded') void showMessageBar(textsOf('common').savedToDownloads, { success: true })
  return result
}

/** Hands files to another app, all at once. True when they were taken; a person who closes the sheet has not shared. */
export async function shareMedia(feature: FeatureKind, given: string | readonly string[]): Promise<boolean> {
  const paths = [given].flat()
  const files: string[] = []
  const isMade = await whileSaving(async (signal, tell) => {
    for (const path of paths)
      if (!(await mediaFileExists(path))) {
        logError(`Share failed - file does not exist: ${path}`)
        throw new ShareFailed('The file does not exist')
      }
    for (const step of exportSteps().before) await step(feature)
    logInfo(`Sharing with absolute paths: ${paths.join(', ')}`)
    try {
      for (const [at, path] of paths.entries()) {
        files.push(await handedOut(feature, path, (share) => tell((at + share) / paths.length)))
        signal.throwIfAborted()
      }
    } catch (error) {
      signal.throwIfAborted()
      logError(`Share failed for ${paths.join(', ')}`, error)
      throw new ShareFailed('The file could not be made')
    }
  })
  if (!isMade) return false
  const result = await shareFiles(files)
  if (result === 'dismissed') logInfo(`Share sheet dismissed by user: ${paths.join(', ')}`)
  if (result !== 'completed') return false
  logInfo('Share operation completed successfully')
  logAnalyticsEvent('media_file_share')
  void afterExport(feature, 'after_share')
  return true
}

async function afterExport(feature: FeatureKind, trigger: string, message?: string): Promise<void> {
  if (message) await showMessageBar(message, { success: true })
  for (const step of exportSteps().after)
    await step(feature).catch((error) => logError(`A step after ${trigger} failed`, error))
  analytics().slotListener?.(trigger, {})
}
