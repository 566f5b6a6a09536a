import { appRegistry, type FeatureKind, featureForConfigName } from '@/app/features'
import { logWarning } from '@/app/logging/log'
import { pushPage } from '@/app/routing/pages'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import { procFolderOf, projectOf, projectResults, readProjectConfig } from '@/projects/projectFolder'

/** The features that can open their projects again. Damaged projects count as edits. */
export const reopenableFeatures = (): ReadonlySet<FeatureKind> =>
  new Set(['edit', ...[...appRegistry().projects].flatMap(([feature, { open }]) => (open ? [feature] : []))])

/** Opens the page of the feature that a project belongs to, with the project in it; without such a page its pictures show. */
export async function openProject(folder: string): Promise<void> {
  const config = await readProjectConfig(folder)
  const feature = featureForConfigName(config?.feature)
  const open = feature && appRegistry().projects.get(feature)?.open
  if (open) return open(folder)
  if (config) logWarning(`No page opens the project ${folder} of the feature "${feature}"`)
  else await showMessageBar(textsOf('common').projectIsDamaged)
  await pushPage('page_folder_displayer', {
    folderPath: projectResults(folder).length ? procFolderOf(folder) : folder,
  })
}

/** Opens the project in which a result lies. */
export async function openResult(path: string): Promise<void> {
  const project = projectOf(path)
  if (project) await openProject(project)
  else logWarning(`The result ${path} belongs to no project`)
}
