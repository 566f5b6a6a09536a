import type { JsonObject } from '@/app/json'
import type { Argb } from '@/gui_widgets/theme/color'

/** Where a copy of a package came from: pulled just now, kept from an earlier pull, or shipped with the app. */
export type CopyKind = 'remote' | 'saved' | 'bundled'

/** What a surface showed in the end: a copy, the app's own page, an error page, or nothing. */
export type ShownKind = CopyKind | 'native' | 'error' | 'none'

export type SurfaceKind = 'flow' | 'page' | 'popup'

/** At which step a copy was refused. */
export type FailureReason =
  'download' | 'parse' | 'version' | 'timeout' | 'load' | 'render' | 'data' | 'brick' | 'busy' | 'late'

/** Why one copy was passed over; the detail names what it lacks, the screen at fault or the version that it asks for. */
export interface CopyFailureNote {
  readonly copy: CopyKind
  readonly reason: FailureReason
  readonly detail: string
}

/** A defect of a package whose reason is known. */
export class PackageLoadError extends Error {
  constructor(
    readonly reason: FailureReason,
    readonly detail: string,
    message: string,
    cause?: unknown,
  ) {
    super(message, { cause })
    this.name = 'PackageLoadError'
  }
}

export const noteFromError = (copy: CopyKind, error: unknown): CopyFailureNote =>
  error instanceof PackageLoadError
    ? { copy, reason: error.reason, detail: error.detail }
    : { copy, reason: 'download', detail: '' }

export type PopupPresentation = 'dialog' | 'sheet' | 'fullscreen'

export interface PopupStyle {
  readonly style: PopupPresentation
  /** Whether a tap beside the popup closes it. */
  readonly dismissible: boolean
  readonly barrierColor: Argb | null
  readonly background: Argb | null
  readonly insets: { readonly horizontal: number; readonly vertical: number } | null
  readonly landscapeWidth: number | null
  readonly radius: number | null
  readonly elevation: number | null
}

/** One copy of a layout package, whole in memory. */
export interface FlowPackage {
  readonly key: string
  /** The layout texts, in the order of their names. */
  readonly screens: readonly string[]
  readonly screenNames: readonly string[]
  /** The screens of each page. A package without pages answers every page with its first screen. */
  readonly pages: ReadonlyMap<string, { readonly portrait: string; readonly landscape: string }>
  readonly content: JsonObject | null
  /** Texts by key, each a text or a map of languages. */
  readonly copy: JsonObject | null
  readonly minAppVersion: string | null
  readonly popup: PopupStyle | null
  readonly progressHeader: boolean
  /** The bundled copy may show without waiting for the published one. */
  readonly bundle: boolean
  readonly skipToLastInfoScreen: boolean
  readonly pageBackdrop: Argb | null
  readonly pageTransition: string | null
  readonly dots: { readonly first: number; readonly count: number } | null
  /** Screens that are inserted after the one at `after`, as the person chooses there. */
  readonly branch: { readonly after: number; readonly screens: readonly string[] } | null
}
