import { platform } from '@/app/environment'
import { QuietStop } from '@/app/errors'
import { logError } from '@/app/logging/log'
import { pathExtension } from '@/app/storage/mediaKind'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { convertImageToPng } from '@/media/pick/convertImage'
import type { PickedInput } from '@/media/pick/featureInput'
import { mediaFailureText } from '@/media/pick/mediaPicker'
import { fileOf } from '@/media/pick/pickFace'
import { cutVideo, videoSeconds } from '@/media/pick/trimVideo'
import {
  createProject,
  type ProjectConfig,
  secondPhotoPath,
  setSelectedProject,
  sourcePhotoPath,
  sourceVideoPath,
} from '@/projects/projectFolder'

/**
 * Makes the project of what a person picked, selects it and answers its folder: photos as upright PNG files of bounded
 * size, a video as MP4. Null when that failed, which the person was told; nothing is then left over.
 */
export async function createProjectFromInput(config: ProjectConfig, input: PickedInput): Promise<string | null> {
  const { workingOnYourVideo, workingOnYourPhoto } = textsOf('io')
  const label = input.videoPath ? workingOnYourVideo : workingOnYourPhoto
  const folder = await runWithBusyIndicator(
    async () => {
      try {
        const made = await createProject(config, (target) => writeInputs(target, input))
        await setSelectedProject(made)
        return made
      } catch (error) {
        logError('ProjectManager: Failed to copy the picked media into a new project', error)
        if (!(error instanceof QuietStop)) void showMessageBar(mediaFailureText(error))
        return null
      }
    },
    { label },
  )
  return folder ?? null
}

/** Makes a project of one photo, for a tool that works on it. */
export const createSourceProject = (config: ProjectConfig, photo: string): Promise<string> =>
  createProject(config, async (folder) => void (await convertImageToPng(photo, sourcePhotoPath(folder))))

/** The same of photos that are there already. */
export const createPhotoProject = (config: ProjectConfig, photos: readonly string[]): Promise<string | null> =>
  createProjectFromInput(config, {
    photos: photos.map((photo) => ({ photo, face: null })),
    videoPath: null,
    videoSeconds: 0,
  })

async function writeInputs(folder: string, { photos, videoPath }: PickedInput): Promise<void> {
  const targets = [sourcePhotoPath(folder), secondPhotoPath(folder)]
  for (const [index, photo] of photos.entries()) await convertImageToPng(fileOf(photo), targets[index]!)
  if (videoPath) await copyAsMp4(videoPath, sourceVideoPath(folder))
}

async function copyAsMp4(path: string, target: string): Promise<void> {
  const { files } = platform()
  if (pathExtension(path).toLowerCase() === '.mp4') return files.copy(path, target)
  const seconds = await videoSeconds(path)
  const video = seconds === null ? null : await cutVideo(path, 0, seconds)
  if (!video) throw new QuietStop(`${path} cannot be written as MP4`)
  await files.move(video, target)
}
