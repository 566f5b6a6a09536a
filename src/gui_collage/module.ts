/*
 * Describes the collage feature to the app in one object. The editor's code comes through a
 * dynamic import when an editor is asked for, so this module does not load it up front.
 */
import type { FeatureModule } from '@/app/features'
import { resetToPage } from '@/app/routing/pages'
import { contentRoot } from '@/app/storage/storageRoot'
import { collageMenu } from '@/gui_collage/collageMenu'
import { collageTools } from '@/gui_collage/collageTools'

export const collageModule: FeatureModule = {
  key: 'collage',
  tools: collageTools,
  projects: {
    collage: {
      name: 'common.collage',
      open: async (projectDir) => void resetToPage('page_editor_load', { projectDir }),
    },
  },
  editors: { collage: async (args) => (await import('@/gui_collage/openCollage')).openCollageEditor(args) },
  menus: { collage: collageMenu },
  storageRoots: [contentRoot('packages/gui_collage/assets/')],
}
