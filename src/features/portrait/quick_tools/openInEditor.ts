import type { FeatureKind } from '@/app/features'
import { pushPage } from '@/app/routing/pages'
import { uniqueProjectMediaPath } from '@/projects/projectFolder'
import { copyMediaFile } from '@/storage/storedFiles'

/** Opens a result in the photo editor, from a copy in the project that the feature has open, if there is one. */
export async function openInEditor(feature: FeatureKind, result: string): Promise<void> {
  const copy = uniqueProjectMediaPath(feature, result)
  if (copy) await copyMediaFile(result, copy)
  await pushPage('page_editor_init', { imagePathIn: copy ?? result, isVideo: false })
}
