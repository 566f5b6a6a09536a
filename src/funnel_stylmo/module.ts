/*
 * Registers the try-on with the app by its key, its tools and its asset root.
 */
import type { FeatureModule } from '@/app/features'
import { contentRoot } from '@/app/storage/storageRoot'
import { stylmoTools } from '@/funnel_stylmo/stylmoTools'

export const stylmoModule: FeatureModule = {
  key: 'stylmo',
  tools: stylmoTools,
  storageRoots: [contentRoot('packages/funnel_stylmo/assets/')],
}
