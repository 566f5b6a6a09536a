import type { FeatureKind } from '@/app/features'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { type LeaveGuard, navigator } from '@/app/routing/navigator'
import { resetToPage } from '@/app/routing/pages'
import { textsOf } from '@/l10n/useTexts'
import { type ProjectsScreenOptions, showProjectsScreen } from '@/media/projects/ProjectsScreen'
import { listProjectsByFeature } from '@/projects/projectFolder'

/** Lets a person take up an earlier project of a feature. Null when they just looked, or began something new. */
export async function chooseProject(
  feature: FeatureKind,
  options: Partial<ProjectsScreenOptions> = {},
): Promise<string | null> {
  let chosen: string | null = null
  await showProjectsScreen({
    title: textsOf('common').selectProject,
    featureKind: feature,
    listProjects: () => listProjectsByFeature(new Set([feature])),
    ...options,
    onUse: (folder) => {
      chosen = folder
      navigator().pop()
    },
  })
  return chosen
}

/** Opens another project of an editor in the place of the one in `folder`, if that `mayLeave`. */
export async function changeProject(
  feature: FeatureKind,
  folder: string,
  mayLeave: LeaveGuard = () => true,
): Promise<void> {
  const projectDir = await chooseProject(feature)
  if (!projectDir || projectDir === folder || !(await mayLeave())) return
  logAnalyticsEvent('editor_media_change')
  void resetToPage('page_editor_load', { projectDir })
}
