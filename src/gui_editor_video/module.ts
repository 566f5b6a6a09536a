/*
 * Tells the app what the video editor offers: its tools, its projects, an editor for clips and its
 * assets. The editor and the export code come by dynamic import, so they load when one of these
 * functions first needs them.
 */
import type { FeatureModule } from '@/app/features'
import { milestones } from '@/app/milestones'
import { resetToPage } from '@/app/routing/pages'
import { contentRoot } from '@/app/storage/storageRoot'
import { videoTools } from '@/gui_editor_video/videoTools'

export const videoEditorModule: FeatureModule = {
  key: 'videoeditor',
  tools: videoTools,
  projects: {
    videoEdit: {
      name: 'common.cutVideo',
      open: async (projectDir) => void resetToPage('page_editor_load', { projectDir }),
      mayHandOn: async (folder) => (await import('@/gui_editor_video/export/exportedFilm')).mayHandOn(folder),
    },
  },
  editors: { clip: async (args) => (await import('@/gui_editor_video/openFilmEditor')).openFilmEditor(args) },
  // Resolves at once, since the promise chain is not awaited; only that chain waits for the home
  // page.
  activate: async () => {
    // After the first page: nobody waits for it.
    void milestones()
      .pageHome.settled()
      .then(async () => (await import('@/gui_editor_video/export/exportFilm')).tellInterrupted())
  },
  storageRoots: [contentRoot('packages/gui_editor_video/assets/')],
}
