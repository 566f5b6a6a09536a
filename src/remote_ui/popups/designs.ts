/*
 * Turns a popup id into the list of designs that can show, in the order to try them, with the data
 * for their layouts and notes on what failed. Shipped popups get their copies from a
 * PackageLoader, others from the saved package or the content host. The candidates then pass
 * through one check, and a rejected copy becomes a log line and a note instead of an error. An
 * empty list therefore means that no copy is usable, and the notes say why.
 */
import { logWarning } from '@/app/logging/log'
import { withTimeout } from '@/app/logging/runner'
import { builtInPopups } from '@/app/routing/routeTable'
import { readAppUsageCounters, readGateAppVersion } from '@/remote_ui/packages/appFacts'
import {
  type CopyFailureNote,
  type CopyKind,
  type FlowPackage,
  noteFromError,
  PackageLoadError,
  type PopupStyle,
} from '@/remote_ui/packages/copies'
import { fetchPublishedPackage, readSavedPackage, type SavedPackage } from '@/remote_ui/packages/loadPackage'
import { PackageLoader } from '@/remote_ui/packages/packageLoader'
import { OfflineError } from '@/remote_ui/packages/sources'
import { isOlderVersion } from '@/remote_ui/packages/version'
import { popupHooks } from '@/remote_ui/popups/hooks'
import { onboardingPopupTexts, onboardingVariantOf, readHomeOnboardingVariant } from '@/remote_ui/popups/popupTexts'
import { checkLayout, type LayoutOffer } from '@/remote_ui/view/checkLayout'
import type { Values } from '@/remote_ui/view/liveValues'
import { type Surroundings, surfaceEnvironment, surroundingsNow } from '@/remote_ui/view/surfaceData'
import { widgetLibraries } from '@/remote_ui/widgets/libraries'

/** One copy of a popup that can show. */
export interface PopupDesign {
  readonly flow: FlowPackage
  readonly style: PopupStyle
  readonly copy: CopyKind
}

export interface PopupDesigns {
  /** In the order in which they are tried. */
  readonly designs: readonly PopupDesign[]
  /**
   * Called again with the current surroundings whenever the frame renders, so layouts follow
   * changes while the popup is open.
   */
  readonly dataOf: (surroundings: Surroundings) => Values
  readonly notes: readonly CopyFailureNote[]
}

/** How long a popup that only the content host has may take to arrive. */
const fetchSeconds = 4

export const isValidSurfaceId = (id: string): boolean => /^\w+$/.test(id)

/** Whether the app ships this popup. Others exist only on the content host. */
export const isDeclaredPopup = (id: string): boolean => (builtInPopups as readonly string[]).includes(id)

interface Candidates {
  readonly copies: readonly (readonly [CopyKind, FlowPackage])[]
  readonly notes: readonly CopyFailureNote[]
}

interface ResolveOptions {
  /** Loads a popup that is shipped: begun earlier, or of a card. */
  loader?: PackageLoader
  args?: Values
  /** Further data, over the popup's own. */
  extra?: Values
  singleScreenOnly?: boolean
}

/** Finds the copies of a popup and checks, without drawing them, which can show. Never fails. */
export async function resolvePopupDesigns(id: string, options: ResolveOptions = {}): Promise<PopupDesigns> {
  const { loader, args = {}, extra = {}, singleScreenOnly = false } = options
  if (!isValidSurfaceId(id))
    return { designs: [], dataOf: () => ({}), notes: [{ copy: 'remote', reason: 'download', detail: 'id' }] }
  // A loader passed in wins even for an id that is not declared, which is how a card can use the
  // shipped route.
  const shipped = loader ?? (isDeclaredPopup(id) ? new PackageLoader(id) : null)
  const { copies, notes } = shipped ? await shippedCandidates(shipped) : await publishedCandidates(id)

  // Version and counters are read once here and captured by dataOf, so the check and the later
  // renders see the same values.
  const appVersion = readGateAppVersion()
  const counters = { ...readAppUsageCounters(new Date()), isNewVersion: popupHooks().isNewVersion() }
  const texts = Object.assign({}, ...copies.map(([, flow]) => flow.copy))
  // The order of the spreads decides conflicts: the popup's own keys replace those of the
  // environment, and extra comes last, so it can replace even counters or args.
  const dataOf = (surroundings: Surroundings): Values => ({
    ...surfaceEnvironment({ surroundings, appVersion, texts, strings: onboardingPopupTexts() }),
    funnel: typeof args.feature === 'string' ? onboardingVariantOf(args.feature) : readHomeOnboardingVariant(),
    counters,
    args,
    ...extra,
  })

  // The fixed safeTop and reduceMotion apply to this check only; dataOf as returned does not
  // contain these overrides.
  const data = { ...dataOf(surroundingsNow()), safeTop: 0, reduceMotion: false }
  const designs: PopupDesign[] = []
  const faults: CopyFailureNote[] = []
  // Candidate order is kept. PopupAttempt later finds a copy by its position among the accepted
  // designs, not among the candidates.
  for (const [copy, flow] of copies) {
    const fault = faultOfDesign(flow, data, appVersion, singleScreenOnly)
    if (fault) {
      logWarning(`rfw popup "${flow.key}" design ${fault.text}; skipping it`)
      faults.push({ copy, reason: fault.reason, detail: fault.detail })
    } else if (flow.popup) {
      // A flow without popup settings has already been rejected as a fault; the condition around
      // this line only narrows the type.
      designs.push({ flow, style: flow.popup, copy })
    }
  }
  return { designs, dataOf, notes: [...notes, ...faults] }
}

/** A popup of the app needs its own copy: without it not even a published one shows. */
async function shippedCandidates(loader: PackageLoader): Promise<Candidates> {
  const { published, kind, bundled, bundledError, notes } = await loader.choose()
  if (!bundled) {
    logWarning(`rfw popup "${loader.key}" bundled design failed to load`, bundledError)
    return { copies: [], notes }
  }
  // The published copy goes first and the bundled one stays behind it as the fallback for a failed
  // check or a failed drawing.
  return { copies: [...(published ? [[kind, published] as const] : []), ['bundled', bundled]], notes }
}

/**
 * Yields at most one copy. A fresh saved package is used without asking the network; a stale one
 * is held back in case the download fails.
 */
async function publishedCandidates(id: string): Promise<Candidates> {
  const notes: CopyFailureNote[] = []
  let saved: SavedPackage | null = null
  try {
    saved = await readSavedPackage(id)
  } catch (error) {
    logWarning(`rfw popup "${id}" saved design unreadable; ignoring it`, error)
    notes.push(noteFromError('saved', error))
  }
  if (saved?.fresh) return { copies: [['saved', saved.copy]], notes }
  try {
    // A missing value is treated as the time running out. The error is thrown inside the try so
    // that the same catch logs it, notes it and falls back to the saved copy.
    const { value } = await withTimeout(fetchPublishedPackage(id), fetchSeconds)
    if (!value) throw new PackageLoadError('timeout', '', `rfw popup "${id}" took longer than ${fetchSeconds} s`)
    return { copies: [['remote', value]], notes }
  } catch (error) {
    logWarning(`rfw popup "${id}" published design unavailable`, error)
    // Being offline is logged but leaves no note, so it does not appear among the reasons in the
    // outcome report.
    if (!(error instanceof OfflineError)) notes.push(noteFromError('remote', error))
    return { copies: saved ? [['saved', saved.copy]] : [], notes }
  }
}

/**
 * The reason and detail go into the report, while the text completes the log line.
 */
type DesignFault = Omit<CopyFailureNote, 'copy'> & { readonly text: string }

/**
 * Returns the first fault found, with the cheap checks of the manifest before those of the
 * layouts.
 */
function faultOfDesign(
  flow: FlowPackage,
  data: Values,
  appVersion: string | null,
  singleScreenOnly: boolean,
): DesignFault | null {
  const { screens, screenNames, minAppVersion } = flow
  if (!flow.popup) return { reason: 'download', detail: 'popup', text: 'is not a popup manifest' }
  // With a minimum of "2.15.0", app "2.14.1+310" is rejected because 14 is below 15 in the second
  // place. An app version that is null or unreadable passes, since nothing can be compared.
  if (isOlderVersion(appVersion, minAppVersion))
    return {
      reason: 'version',
      detail: minAppVersion ?? '',
      text: `needs app >= ${minAppVersion} (have ${appVersion})`,
    }
  if (singleScreenOnly && screens.length > 1)
    return { reason: 'download', detail: 'screens', text: `lists ${screens.length} screens where one shows` }
  const offer: LayoutOffer = { libraries: widgetLibraries, slots: [], data }
  // A single bad screen rejects the whole design, so a flow is not started that would break
  // halfway.
  for (const [index, screen] of screens.entries()) {
    const checked = checkLayout(screen, offer)
    if ('layout' in checked) continue
    const { reason, detail, message } = checked.fault
    const label = screens.length === 1 ? '' : `screen ${index + 1} `
    // For a parse fault the screen's name is reported in place of the parser's detail, or the
    // flow's key when the screen has no name.
    return {
      reason,
      detail: reason === 'parse' ? (screenNames[index] ?? flow.key) : detail,
      text: `${label}${message}`,
    }
  }
  return null
}
