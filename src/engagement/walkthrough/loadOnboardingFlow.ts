/*
 * Loads an onboarding walkthrough by key and reports how that went. The inner load chooses between
 * the bundled and the published copy, and on failure calls itself once more with the last resort.
 * Along the way it collects failures per flow in a map that loadOnboardingFlow owns, and once
 * loading has ended, with a flow or with null, each entry of that map becomes one report.
 */
import { logWarning } from '@/app/logging/log'
import { remoteConfigString } from '@/app/storage/remoteConfig'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import { loadWithBundledFallback, refreshPublishedInBackground } from '@/remote_ui/packages/bundledFallback'
import type { CopyFailureNote, CopyKind, FlowPackage, ShownKind } from '@/remote_ui/packages/copies'
import { loadBundledPackage } from '@/remote_ui/packages/loadPackage'
import { reportSurfaceOutcome } from '@/remote_ui/packages/outcomes'
import { type OnboardingVariant, onboardingVariantOf } from '@/remote_ui/popups/popupTexts'

/** The walkthroughs that come with the app, by what brought the person here. */
const walkthroughFlows: Readonly<Record<OnboardingVariant, string>> = {
  organic: 'wt_organic',
  editor: 'wt_editor',
  avatar: 'wt_avatar',
  beauty: 'wt_beauty',
}
/** Stands in for every flow that cannot be had. */
const lastResort = walkthroughFlows.beauty
/**
 * Passed on as seconds: a flow of the table above gets 8, a key from elsewhere 3.
 */
const ownSeconds = 8
const foreignSeconds = 3

export interface LoadedFlow {
  readonly flow: FlowPackage
  readonly kind: CopyKind
}

/** The flow that the configuration names for a placement, else the one that suits the person. */
export const flowOfPlacement = (placement: string): string =>
  remoteConfigString(placement, '') ||
  walkthroughFlows[onboardingVariantOf(userPreferences().readCachedTyped('homeOnboarding', 'text') ?? '')]

/** Loads a walkthrough and reports what it came to. Never fails; without any flow there is nothing. */
export async function loadOnboardingFlow(key: string): Promise<LoadedFlow | null> {
  const notes = new Map<string, CopyFailureNote[]>()
  const loaded = await load(key, notes)
  const shown: ShownKind = loaded?.kind ?? 'native'
  // With "campaign" asked for and wt_beauty loaded, the failures of "campaign" get "
  // served=wt_beauty" added to their detail.
  const instead = loaded && loaded.flow.key !== key ? ` served=${loaded.flow.key}` : ''
  notes.set(key, notes.get(key) ?? [])
  for (const [design, failures] of notes) {
    const told = failures.map((note) => ({ ...note, detail: design === key ? note.detail + instead : note.detail }))
    reportSurfaceOutcome({ kind: 'flow', design, screen: 'onboarding', shown, notes: told })
  }
  return loaded
}

async function load(key: string, notes: Map<string, CopyFailureNote[]>): Promise<LoadedFlow | null> {
  const failures: CopyFailureNote[] = []
  notes.set(key, failures)
  try {
    const isOwn = Object.values(walkthroughFlows).includes(key)
    const bundled = isOwn ? await loadBundledPackage(key).catch(() => null) : null
    // A shipped flow marked this way is returned at once; the refresh is not awaited, so it cannot
    // hold up the walkthrough.
    if (bundled?.bundle) {
      void refreshPublishedInBackground(key)
      return { flow: bundled, kind: 'bundled' }
    }
    const flow = await loadWithBundledFallback(key, {
      seconds: isOwn ? ownSeconds : foreignSeconds,
      fallbackKey: isOwn ? key : lastResort,
      onFailure: (note) => failures.push(note),
    })
    // Failures noted on the way, though a flow came back, mark it as a bundled copy.
    return { flow, kind: failures.length ? 'bundled' : 'remote' }
  } catch (error) {
    const detail = error instanceof Error ? error.name : typeof error
    // A throw that noted nothing still leaves one entry, so the report carries a reason.
    if (!failures.length) failures.push({ copy: 'bundled', reason: 'load', detail })
    // Ends the recursion: nothing stands behind the last resort, so load runs at most twice.
    if (key === lastResort) {
      logWarning(`rfw flow "${key}" failed to load; using fallback`, error)
      return null
    }
    logWarning(`rfw onboarding flow "${key}" failed to load; using bundled "${lastResort}"`, error)
    return load(lastResort, notes)
  }
}
