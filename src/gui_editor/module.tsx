/*
 * Registers the photo editor with the app: its tools, menu, pages, project kind and start-up work.
 * The editor itself is imported only when a page or link asks for it. Both pages look up editors
 * in the registry, so a project can also open in another module's editor.
 */
import { appRegistry, editorTargetOf, type FeatureModule } from '@/app/features'
import { milestones } from '@/app/milestones'
import { resetToPage } from '@/app/routing/pages'
import { contentRoot } from '@/app/storage/storageRoot'
import { photoMenu } from '@/gui_editor/tools/photoMenu'
import { photoTools } from '@/gui_editor/tools/photoTools'
import { readProjectConfig } from '@/projects/projectFolder'

export const editorModule: FeatureModule = {
  key: 'editor',
  tools: photoTools,
  projects: {
    edit: {
      name: 'common.editor',
      oldNames: ['editor'],
      // `void` drops the result of the page change, so this resolves without waiting for it.
      open: async (projectDir) => void resetToPage('page_editor_load', { projectDir }),
    },
  },
  editors: { photo: async (args) => (await import('@/gui_editor/openEditor')).openPhotoEditor(args) },
  menus: { photo: photoMenu },
  pages: {
    // Gives null both when no editor is registered for the target and when the editor itself
    // yields nothing.
    page_editor_init: async (args) => (await appRegistry().editors.get(editorTargetOf(args))?.(args)) ?? null,
    page_editor_load: async (args) => {
      const config = typeof args.projectDir === 'string' ? await readProjectConfig(args.projectDir) : null
      // A `videoEdit` project goes to the `clip` editor, for example. A missing folder, an
      // unreadable config or another feature gives null here, and so does a target without a
      // registered editor below: the photo editor then opens the project.
      const target = config?.feature === 'collage' ? 'collage' : config?.feature === 'videoEdit' ? 'clip' : null
      const open = target && appRegistry().editors.get(target)
      return open ? open(args) : (await import('@/gui_editor/openEditor')).openEditorProject(args)
    },
  },
  storageRoots: [
    contentRoot('packages/gui_editor/assets/'),
    contentRoot('packages/gui_editor/assets/text_overlay/styles.json', 1),
  ],
  activate: async () => {
    // After the first page: nobody waits for it.
    void milestones()
      .pageHome.settled()
      .then(async () => {
        // The steps run in order: if removing the folders fails, `payDebts` is not reached.
        await (await import('@/gui_editor/session/workFolders')).removeLeftWorkFolders()
        await (await import('@/gui_editor/session/debts')).payDebts()
      })
  },
  handleLaunchLink: async (link) => (await import('@/gui_editor/sharedImageLink')).openSharedImage(link),
}
