import { platform } from '@/app/environment'
import { convertImageToPng } from '@/media/pick/convertImage'
import { sourcePhotoPath } from '@/media/projects/inputProject'
import { nameOf } from '@/platform/filePaths'
import { createProjectFolder, type ProjectConfig } from '@/projects/projectFolder'
import { projectOf } from '@/projects/projectOf'

/** Makes a project of one photo, for a tool that works on it. Nothing is left of one whose photo cannot be read. */
export async function createSourceProject(config: ProjectConfig, photo: string): Promise<string> {
  const folder = await createProjectFolder(config)
  try {
    await convertImageToPng(photo, sourcePhotoPath(folder))
    return folder
  } catch (error) {
    await platform().files.remove(folder)
    throw error
  }
}

/** What a project was made from, whatever its format. */
export const sourceOf = (project: string): string | null =>
  platform()
    .files.list(project)
    .find((entry) => !entry.folder && nameOf(entry.path).startsWith('source.'))?.path ?? null

/** The photo that a result was made from. */
export function photoOfResult(result: string | null): string | null {
  const project = projectOf(result)
  return project && sourceOf(project)
}
