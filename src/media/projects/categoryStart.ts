import { navigator } from '@/app/routing/navigator'
import { buildPage, pageRouteName, pushPage } from '@/app/routing/pages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { pickFeatureInput } from '@/media/pick/featureInput'
import { type FaceMode, pickSpecFor } from '@/media/pick/mediaPickSpec'
import { askPhotoType } from '@/media/pick/photoDialogs'
import { createAvatarProjectOf, hasProjectWithImageType } from '@/media/projects/avatarProjects'
import { showProjectsScreen } from '@/media/projects/ProjectsScreen'
import { listProjectsByFeature, setSelectedProject } from '@/projects/projectFolder'

const resultPage = 'page_result_avatars'

/** What happens once a category has its project. */
export interface CategoryOpening {
  key: string
  onSelected?: () => void | Promise<void>
  /** Opens something else than the result page; null opens nothing. */
  open?: (() => void | Promise<void>) | null
  /** Takes the place of the page from which it was opened. */
  replace?: boolean
}

/** Lets a person pick what the category needs and makes the selected project of it; null when they did not. */
export async function startCategoryProject(mode: FaceMode): Promise<string | null> {
  const input = await pickFeatureInput(pickSpecFor(mode))
  return input && createAvatarProjectOf(input.photos, mode)
}

/** The whole way from a category to its result page; without a mode the person is asked for one. */
export async function ensureCategoryProject(opening: CategoryOpening, mode?: FaceMode | null): Promise<void> {
  const chosen = mode ?? (await askPhotoType())
  if (chosen && (await startCategoryProject(chosen))) await openCategoryProject(opening)
}

export async function openCategoryProject({ key, onSelected, open, replace }: CategoryOpening): Promise<void> {
  await onSelected?.()
  if (open !== undefined) return open?.()
  const args = { selectedCategory: key }
  const content = await buildPage(resultPage, args)
  if (content === null) return
  const before = navigator().top
  void navigator().push({ name: pageRouteName(resultPage), kind: 'page', content, arguments: args })
  if (replace && before) navigator().close(before)
}

/** Goes on with a project that was chosen from a list, whose dialog closes. */
async function openExistingProject(folder: string, opening: CategoryOpening): Promise<void> {
  const dialog = navigator().top
  await runWithBusyIndicator(async () => {
    await setSelectedProject(folder)
    await opening.onSelected?.()
    if (dialog?.kind === 'dialog') navigator().close(dialog)
    await openCategoryProject({ ...opening, onSelected: undefined })
  })
}

/** Offers the avatar projects with these faces, or all; the person takes one of them or begins a new one. */
export const chooseAvatarProject = (opening: CategoryOpening, mode?: FaceMode): Promise<string | undefined> =>
  showProjectsScreen({
    title: textsOf('common').selectProject,
    featureKind: 'avatar',
    listProjects: () => listProjectsByFeature(new Set(['avatar'])),
    initialFilter: mode,
    showClear: true,
    showRename: true,
    showNames: true,
    openEditorOnEdit: true,
    onAdd: (type) => void ensureCategoryProject(opening, type as FaceMode | null),
    onUse: (folder) => void openExistingProject(folder, opening),
  })

/** Opens an avatar category: with a project that suits it, else with newly picked photos. */
export async function startAvatarCategory({ key, mode }: { key: string; mode: FaceMode }): Promise<void> {
  if (await hasProjectWithImageType(mode)) {
    await chooseAvatarProject({ key }, mode)
    return
  }
  const folder = await startCategoryProject(mode)
  if (folder) await pushPage(resultPage, { selectedCategory: key, projectPath: folder })
}
