import { platform, service } from '@/app/environment'
import { createSourceProject } from '@/media/projects/inputProject'

/** The projects of the photos that were picked since the start: whoever takes the same photo again finds their tries. */
const projects = service(() => new Map<string, Promise<string>>())

/** A photo has one project, which is made when something is first done with it. `batch` ties those together that are dressed at once. */
export async function projectOfPhoto(photo: string, batch?: string): Promise<string> {
  const key = `${batch ?? ''} ${photo}`
  const known = await projects()
    .get(key)
    ?.catch(() => null)
  if (known && platform().files.has(`${known}config.json`)) return known
  const project = createSourceProject({ feature: 'stylmo', imagetype: 'face1', ...(batch && { batch }) }, photo)
  projects().set(key, project)
  return project
}
