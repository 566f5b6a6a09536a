import type { FeatureKind } from '@/app/features'
import type { FaceMode } from '@/media/pick/mediaPickSpec'
import { createPhotoProject } from '@/media/projects/inputProject'
import { listProjectsByFeature, readProjectImageType } from '@/projects/projectFolder'

/** A project of one photo; null when the photo cannot be taken in. */
export const createAvatarProject = (
  photo: string,
  mode: Exclude<FaceMode, 'face2'> = 'face1',
): Promise<string | null> => createPhotoProject({ feature: 'avatar', imagetype: mode }, [photo])

/** A project of two photos, one face each. */
export const createDualAvatarProject = (one: string, other: string): Promise<string | null> =>
  createPhotoProject({ feature: 'avatar', imagetype: 'face2' }, [one, other])

export async function hasProjectWithImageType(mode: FaceMode, feature: FeatureKind = 'avatar'): Promise<boolean> {
  const projects = await listProjectsByFeature(new Set([feature]))
  return (await Promise.all(projects.map(readProjectImageType))).includes(mode)
}
