/*
 * Fills the shared value of `featureShortcuts()` with the entries for avatars, photo editing and
 * image generation. `publishFeatureShortcuts` builds the list once at the call and again at each
 * language change, because the labels are plain texts read while the list is built. Each entry's
 * opener is wrapped so that it first pops back to the first route.
 */
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { type Door, leadsSomewhere } from '@/app/routing/doors'
import { popToFirstRoute } from '@/app/routing/pages'
import { type FeatureShortcut, featureShortcuts } from '@/gui_widgets/bars/barServices'
import { homeSections } from '@/home/sections'
import { activeLanguage } from '@/l10n/languages'
import { textsOf } from '@/l10n/useTexts'
import { showProjectsScreen } from '@/media/projects/ProjectsScreen'
import { openProject } from '@/projects/openProject'
import { listProjectsByFeature } from '@/projects/projectFolder'
import { openPageFromHome, showPageAsPopup } from '@/remote_ui/view/navigation'

const newEdit = ['page_editor_init', { isVideo: false, imageSource: 'gallery' }] as const satisfies Door

const openAvatars = () => {
  logAnalyticsEvent('home_pshoot_pick')
  void showPageAsPopup('dialog_avatar_projects', { popAndPush: true })
}

/** Earlier edits, and the way to a new one. */
const openEditor = () => {
  logAnalyticsEvent('home_editor_pick')
  void showProjectsScreen({
    title: textsOf('common').editPhoto,
    featureKind: 'edit',
    listProjects: () => listProjectsByFeature(new Set(['edit'])),
    showClear: true,
    showRename: true,
    showNames: true,
    // The same door as in the filter of `shortcuts`, so the edit entry and its way to a new edit
    // come and go together.
    onAdd: () => void openPageFromHome(...newEdit),
    onUse: (folder) => void openProject(folder),
  })
}

const openAiCreate = () => {
  logAnalyticsEvent('home_aicreate_pick')
  void openPageFromHome('page_result_imgen')
}

const ground = (name: string) => ({ path: `assets/icons/button${name}LandscapeBackground.svg`, package: '' })

const shortcuts = (): FeatureShortcut[] => {
  const texts = textsOf('common')
  const all: FeatureShortcut[] = [
    {
      kind: 'avatar',
      label: texts.aiPhoto,
      icon: homeSections.aiPhoto.icon,
      background: ground('Avatar'),
      open: openAvatars,
    },
    {
      kind: 'edit',
      label: texts.editor,
      icon: { path: 'assets/icons/editorAppBar.svg', package: '' },
      background: ground('Edit'),
      open: openEditor,
    },
    {
      kind: 'textToImage',
      label: texts.aiCreate,
      icon: homeSections.aiCreate.icon,
      background: ground('AiCreate'),
      open: openAiCreate,
    },
  ]
  // The edit entry stays out while its door leads nowhere; the other two are kept unchecked. The
  // check runs at each publish, so a page registered afterwards counts from the next publish on.
  return all
    .filter(({ kind }) => kind !== 'edit' || leadsSomewhere(newEdit))
    .map((shortcut) => ({
      ...shortcut,
      // From one feature to another, not on top of it.
      open() {
        // Has to come before the opening: popping afterwards could take away the page just opened.
        popToFirstRoute()
        shortcut.open()
      },
    }))
}

/** Lets the wide bars of all pages lead to the main features. The names follow the language. */
export function publishFeatureShortcuts(): () => void {
  const publish = () => {
    featureShortcuts().value = shortcuts()
  }
  // Sets the value right away instead of waiting for the first change of language.
  publish()
  return activeLanguage.listen(publish)
}
