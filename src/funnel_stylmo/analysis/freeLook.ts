import { platform, service } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import { logWarning } from '@/app/logging/log'
import { SharedRuns } from '@/app/logging/serialQueue'
import type { Measured } from '@/funnel_stylmo/analysis/measured'
import { loadFaceShapes, loadSeasons, pickProfile } from '@/funnel_stylmo/analysis/profiles'
import { tryOnState } from '@/funnel_stylmo/tryOnState'
import { runJobForResult } from '@/jobs/runJob'
import type { Watch } from '@/platform/errors'
import { sourcePhotoPath } from '@/projects/projectFolder'
import { readJsonFile } from '@/storage/storedFiles'

/** What the backend sees in a photo, for nothing. */
export interface FreeLook {
  /** Why entries of the catalogues cannot be worn, by their paths: the backend's own codes. */
  readonly refusals: Readonly<Record<string, string>>
  readonly measured: Measured | null
}

const looks = service(() => new SharedRuns<string>())
const answerFile = (folder: string): string => `${folder}look.json`

/** Looks at the photo of a project. The answer stays with it, so that nobody looks twice. */
export const lookAtPhoto = (folder: string, watch: Watch = {}): Promise<FreeLook> =>
  looks().run(
    folder,
    async () => {
      const path = answerFile(folder)
      await runJobForResult(
        'aiEditCommon',
        { resultPath: path, uploads: { 'image.png': sourcePhotoPath(folder) } },
        watch,
      )
      try {
        return readAnswer(await readJsonFile(path))
      } catch (error) {
        logWarning(`${path} is damaged: the photo is looked at again next time`, error)
        await platform().files.remove(path)
        throw error
      }
    },
    watch.signal,
  )

/** What was seen in the photo of a project before, if anybody looked. */
export const knownLook = async (folder: string): Promise<FreeLook | null> =>
  platform().files.has(answerFile(folder)) ? lookAtPhoto(folder) : null

/** Leaves with the chosen photo what was measured on it. */
export async function keepMeasured(photo: string, measured: Measured): Promise<void> {
  const [shapes, seasons] = await Promise.all([loadFaceShapes(), loadSeasons()])
  const { shape, season } = measured
  tryOnState().setProfile(photo, {
    measured,
    faceShape: typeof shape === 'string' ? null : pickProfile(shapes, shape.first),
    season: typeof season === 'string' ? null : pickProfile(seasons, season.first),
  })
}

function readAnswer(json: unknown): FreeLook {
  if (!isJsonObject(json)) throw new SyntaxError('The answer is no object')
  const { refusals, profile } = json
  return {
    refusals: isJsonObject(refusals) ? (refusals as FreeLook['refusals']) : {},
    measured: isJsonObject(profile) ? (profile as unknown as Measured) : null,
  }
}
