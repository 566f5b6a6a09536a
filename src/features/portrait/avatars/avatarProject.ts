import { useMemo } from 'react'
import { platform } from '@/app/environment'
import { featureForConfigName } from '@/app/features'
import { pushPage } from '@/app/routing/pages'
import { withProject } from '@/catalogue/itemProject'
import { useLoaded } from '@/gui_widgets/useLoaded'
import type { FaceMode } from '@/media/pick/mediaPickSpec'
import { useValue } from '@/platform/notifier'
import {
  readProjectConfig,
  readSelectedProject,
  secondPhotoPath,
  sourcePhotoPath,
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

/** Takes an earlier project or newly picked photos, and opens what has become of them. */
export const startAvatars = (selectedCategory = ''): Promise<void> =>
  withProject('avatar', () => void pushPage('page_result_avatars', { selectedCategory }))

/** The same on a page that follows the selected project by itself. */
export const changeAvatarPhoto = (): Promise<void> => withProject('avatar', () => {})
