import type { FeatureModule } from '@/app/features'
import { contentRoot } from '@/app/storage/storageRoot'

export const vintageCameraModule: FeatureModule = {
  key: 'vintagecam',
  storageRoots: [
    contentRoot('packages/gui_editor/assets/filters/'),
    contentRoot('packages/funnel_vintagecam/assets/cameras/'),
  ],
}
