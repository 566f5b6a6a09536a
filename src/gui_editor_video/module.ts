import type { FeatureModule } from '@/app/features'
import { contentRoot } from '@/app/storage/storageRoot'
import { videoTools } from '@/gui_editor_video/videoTools'

export const videoEditorModule: FeatureModule = {
  key: 'videoeditor',
  tools: videoTools,
  projects: { videoEdit: { name: 'common.cutVideo' } },
  storageRoots: [contentRoot('packages/gui_editor_video/assets/')],
}
