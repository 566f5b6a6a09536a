import type { FeatureModule } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { contentRoot } from '@/app/storage/storageRoot'

const jobKinds: readonly JobKind[] = ['beautify', 'cosmeticLook', 'dress', 'hairVariant', 'nail']

export const stylmoModule: FeatureModule = {
  key: 'stylmo',
  contributions: {
    jobKinds,
    features: ['stylmo'],
    featureTitles: { stylmo: () => 'Stylmo' },
    imageEndpoints: Object.fromEntries(jobKinds.map((kind) => [kind, '/flow/run'])),
    projectNames: { stylmo: 'stylmo' },
  },
  storageRoots: [contentRoot('packages/funnel_stylmo/assets/')],
}
