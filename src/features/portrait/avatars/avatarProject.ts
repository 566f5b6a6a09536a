import { useMemo } from 'react'
import { platform } from '@/app/environment'
import { featureForConfigName } from '@/app/features'
import { useLoaded } from '@/gui_widgets/useLoaded'
import type { FaceMode } from '@/media/pick/mediaPickSpec'
import { hasProjectWithImageType } from '@/media/projects/avatarProjects'
import { chooseAvatarProject, ensureCategoryProject, startCategoryProject } from '@/media/projects/categoryStart'
import { secondPhotoPath, sourcePhotoPath } from '@/media/projects/inputProject'
import { useValue } from '@/platform/notifier'
import {
  listProjectsByFeature,
  readProjectConfig,
  readSelectedProject,
  watchSelectedProject,
} from '@/projects/projectFolder'

/** The photos that avatars are made of. */
export interface AvatarProject {
  readonly folder: string
  readonly mode: FaceMode
  /** Null when the file is gone. */
  readonly source: string | null
  readonly source2: string | null
}

/** The selected project, as long as it holds photos for avatars. */
export async function readAvatarProject(): Promise<AvatarProject | null> {
  const folder = readSelectedProject()
  const config = folder ? await readProjectConfig(folder) : null
  if (!folder || featureForConfigName(config?.feature) !== 'avatar') return null
  const existing = (path: string) => (platform().files.has(path) ? path : null)
  const mode = config?.imagetype ?? 'none'
  return {
    folder,
    mode,
    source: existing(sourcePhotoPath(folder)),
    source2: mode === 'face2' ? existing(secondPhotoPath(folder)) : null,
  }
}

/** The same, followed while it changes. */
export function useAvatarProject(): AvatarProject | null {
  const selected = useValue(useMemo(watchSelectedProject, []))
  return useLoaded(readAvatarProject, [], { again: selected }) ?? null
}

/**
 * Goes on with a project that has these faces: the person takes an earlier one or picks new photos. Nothing happens when
 * they change their mind.
 */
export async function withAvatarProject(mode: FaceMode, then: () => void | Promise<void>): Promise<void> {
  if (await hasProjectWithImageType(mode)) await chooseAvatarProject({ key: '', open: then }, mode)
  else if (await startCategoryProject(mode)) await then()
}

/** Takes an earlier project or newly picked photos, and opens their results; with `open` null nothing opens. */
export async function startAvatars(category = '', open?: null): Promise<void> {
  const projects = await listProjectsByFeature(new Set(['avatar']))
  const opening = { key: category, ...(open === null && { open }) }
  if (projects.length) await chooseAvatarProject(opening)
  else await ensureCategoryProject(opening)
}
