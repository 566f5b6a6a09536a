/*
 * Registers the vintage camera with the app: how it is opened, where its content lies, and what
 * runs once the feature is active. The camera page and the capture recovery are imported on
 * demand, so registering loads neither.
 */
import type { FeatureModule } from '@/app/features'
import { milestones } from '@/app/milestones'
import { contentRoot } from '@/app/storage/storageRoot'

export const vintageCameraModule: FeatureModule = {
  key: 'vintagecam',
  entrances: {
    vintageCamera: async () => (await import('@/funnel_vintagecam/openVintageCamera')).openVintageCamera(),
  },
  storageRoots: [
    contentRoot('packages/gui_editor/assets/filters/'),
    contentRoot('packages/funnel_vintagecam/assets/cameras/'),
  ],
  activate: async () => {
    // After the first page: nobody waits for it.
    void milestones()
      .pageHome.settled()
      .then(async () => (await import('@/funnel_vintagecam/gallery/captures')).recoverCaptures())
  },
}
