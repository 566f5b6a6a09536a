import { logInfo, logWarning } from '@/app/logging/log'
import { withTimeout } from '@/app/logging/runner'
import { readGateAppVersion } from '@/remote_ui/packages/appFacts'
import { type CopyFailureNote, type FlowPackage, noteFromError, PackageLoadError } from '@/remote_ui/packages/copies'
import { fetchPublishedPackage, loadBundledPackage } from '@/remote_ui/packages/loadPackage'
import { publishing } from '@/remote_ui/packages/sources'
import { isOlderVersion } from '@/remote_ui/packages/version'

interface FallbackOptions {
  /** How long the content host may take. */
  seconds: number
  /** The bundled package that stands in; the same one when none is named. */
  fallbackKey?: string
  /** Told why the published copy does not show. */
  onFailure: (note: CopyFailureNote) => void
}

/** The published copy when it comes in time and fits this version, else a bundled one. */
export async function loadWithBundledFallback(
  key: string,
  { seconds, fallbackKey = key, onFailure }: FallbackOptions,
): Promise<FlowPackage> {
  try {
    const { late, value } = await withTimeout(fetchPublishedPackage(key), seconds)
    if (late || !value) throw new PackageLoadError('timeout', '', `rfw flow "${key}" took longer than ${seconds} s`)
    const minimum = value.minAppVersion ?? ''
    const version = readGateAppVersion()
    if (!isOlderVersion(version, minimum)) return value
    logWarning(`rfw flow "${key}" needs app >= ${minimum} (have ${version}); using bundled fallback`)
    onFailure({ copy: 'remote', reason: 'version', detail: minimum })
  } catch (error) {
    logWarning(`rfw flow "${key}" primary source failed; using bundled fallback`, error)
    onFailure(noteFromError('remote', error))
  }
  return loadBundledPackage(fallbackKey)
}

/** Pulls a package that shows from the next start on. */
export async function refreshPublishedInBackground(key: string): Promise<void> {
  if (!publishing().possible) return
  await fetchPublishedPackage(key).catch((error) =>
    logInfo(`rfw flow "${key}" background CDN refresh skipped: ${error}`),
  )
}
