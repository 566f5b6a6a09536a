import type { FeatureKind } from '@/app/features'
import { editorFor, openDoor } from '@/app/routing/doors'
import { uniqueProjectMediaPath } from '@/projects/projectFolder'
import { copyMediaFile } from '@/storage/storedFiles'

/** Opens a result in the photo editor, from a copy in the project that the feature has open, if there is one. */
export async function openInEditor(feature: FeatureKind, result: string): Promise<void> {
  const copy = uniqueProjectMediaPath(feature, result)
  if (copy) await copyMediaFile(result, copy)
  await openDoor(editorFor(copy ?? result))
}
