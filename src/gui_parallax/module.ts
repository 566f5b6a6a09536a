import type { FeatureModule } from '@/app/features'
import { contentRoot } from '@/app/storage/storageRoot'
import { textsOf } from '@/l10n/useTexts'

export const parallaxModule: FeatureModule = {
  key: 'parallax',
  contributions: {
    jobKinds: ['parallax'],
    features: ['parallax'],
    featureTitles: { parallax: () => textsOf('common').parallax },
    featureOfJob: { parallax: 'parallax' },
    imageEndpoints: { parallax: '/image/parallax' },
    projectNames: { parallax: 'plx_view' },
    featureByProjectName: { plx_view: 'parallax' },
    setApart: ['parallax'],
  },
  storageRoots: [contentRoot('packages/gui_parallax/assets/')],
}
