/*
 * Describes the feature as plain data: its tools, its kind of project and its asset root, without
 * pages or an open handler.
 */
import type { FeatureModule } from '@/app/features'
import { contentRoot } from '@/app/storage/storageRoot'
import { parallaxTools } from '@/gui_parallax/parallaxTools'

export const parallaxModule: FeatureModule = {
  key: 'parallax',
  tools: parallaxTools,
  projects: { parallax: { name: 'common.parallax', oldNames: ['plx_view'], setApart: true } },
  storageRoots: [contentRoot('packages/gui_parallax/assets/')],
}
