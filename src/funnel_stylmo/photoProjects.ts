import { platform, service } from '@/app/environment'
import { tryOnState } from '@/funnel_stylmo/tryOnState'
import { createSourceProject } from '@/media/projects/inputProject'
import { sourcePhotoPath } from '@/projects/projectFolder'

/** The projects of the photos that were picked since the start: whoever takes the same photo again finds their tries. */
const projects = service(() => new Map<string, Promise<string>>())

/** Whoever goes on with the photo of a project that they opened finds it again. */
export function chooseProject(folder: string): void {
  const photo = sourcePhotoPath(folder)
  projects().set(keyOf(photo), Promise.resolve(folder))
  tryOnState().startTryOnSelection(photo)
}

const keyOf = (photo: string, batch = ''): string => `${batch} ${photo}`

/** A photo has one project, which is made when something is first done with it. `batch` ties those together that are dressed at once. */
export async function projectOfPhoto(photo: string, batch?: string): Promise<string> {
  const key = keyOf(photo, batch)
  const known = await projects()
    .get(key)
    ?.catch(() => null)
  if (known && platform().files.has(`${known}config.json`)) return known
  const project = createSourceProject({ feature: 'stylmo', imagetype: 'face1', ...(batch && { batch }) }, photo)
  projects().set(key, project)
  return project
}
