import type { FeatureKind } from '@/app/features'
import { navigator } from '@/app/routing/navigator'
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
