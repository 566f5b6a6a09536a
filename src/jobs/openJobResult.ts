/*
 * Finds the way from a result back to its project: the path gives the folder, the folder's
 * configuration the feature, and the feature its opener.
 */
import { appRegistry, featureForConfigName } from '@/app/features'
import { logWarning } from '@/app/logging/log'
import type { JobRecord } from '@/jobs/backgroundJobs'
import { readProjectConfig } from '@/projects/projectFolder'

/** Opens the project that a job's result belongs to. */
export async function openJobResult({ outputPath, featureName }: JobRecord): Promise<void> {
  // "/projects/ab/x/1.png" gives "projects/ab/". A path outside, like "downloads/1.png", gives
  // undefined, which passes through each step below to the warning.
  const folder = /^\/?(projects\/[^/]+\/)/.exec(outputPath)?.[1]
  const config = folder && (await readProjectConfig(folder))
  const feature = config && featureForConfigName(config.feature)
  const open = feature && appRegistry().projects.get(feature)?.open
  if (open) await open(folder)
  else logWarning(`Nothing opens the result ${outputPath} of ${featureName}`)
}
