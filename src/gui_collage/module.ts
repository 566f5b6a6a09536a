import type { FeatureModule } from '@/app/features'
import { contentRoot } from '@/app/storage/storageRoot'
import { collageTools } from '@/gui_collage/collageTools'

export const collageModule: FeatureModule = {
  key: 'collage',
  tools: collageTools,
  projects: { collage: { name: 'common.collage' } },
  storageRoots: [contentRoot('packages/gui_collage/assets/')],
}
