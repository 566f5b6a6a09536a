import { appRegistry, type FeatureKind, featureForConfigName } from '@/app/features'
import { logWarning } from '@/app/logging/log'
import { readProjectConfig } from '@/media/projects/projectFolder'

/** The features that can open their projects again. */
export const reopenableFeatures = (): ReadonlySet<FeatureKind> =>
  new Set(Object.keys(appRegistry().contributions.projectOpeners) as FeatureKind[])

/** Opens the page of the feature that a project belongs to, with the project in it. */
export async function reopenProject(folder: string): Promise<void> {
  const feature = featureForConfigName((await readProjectConfig(folder))?.feature)
  const open = feature && appRegistry().contributions.projectOpeners[feature]
  if (open) await open(folder)
  else logWarning(`Nothing opens the project ${folder} of the feature "${feature}"`)
}
