import type { FeatureModule } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { contentRoot } from '@/app/storage/storageRoot'

// biome-ignore format: a table
const jobKinds: readonly JobKind[] = [
  'addAudio', 'addEffect', 'addFilter', 'adjustFilter', 'aiEditCommon', 'animations', 'audioFilter', 'crop',
  'deleteItem', 'duplicateItem', 'extractAudio', 'faceBlur', 'filters', 'keyframeEasing', 'none', 'opacity',
  'replaceItem', 'splitMedia', 'uploadAudio', 'videoColorsBend', 'videoRotate', 'videoTransition', 'videoTune',
  'videoVolume',
]

export const videoEditorModule: FeatureModule = {
  key: 'videoeditor',
  contributions: { jobKinds, features: ['videoEdit'] },
  storageRoots: [contentRoot('packages/gui_editor_video/assets/')],
}
