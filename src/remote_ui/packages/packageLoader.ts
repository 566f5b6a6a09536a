/*
 * Gathers the bundled, saved and freshly pulled copies of a package and decides which may show.
 * Loading starts in the constructor, and failures there are turned into values or notes, so that
 * `choose` can still settle on another copy. `choose` prefers the pulled copy to the saved one,
 * drops a copy that is incomplete, adds nothing or needs a newer app, and hands back the bundled
 * copy beside it. Awaiting `refreshed` before `choose` lets a finished pull take part.
 */
import { logInfo, logWarning } from '@/app/logging/log'
import { readGateAppVersion } from '@/remote_ui/packages/appFacts'
import { type CopyFailureNote, type CopyKind, type FlowPackage, noteFromError } from '@/remote_ui/packages/copies'
import {
  discardSavedPackage,
  fetchPublishedPackage,
  loadBundledPackage,
  readSavedPackage,
  type SavedPackage,
} from '@/remote_ui/packages/loadPackage'
import { OfflineError, publishing } from '@/remote_ui/packages/sources'
import { isOlderVersion } from '@/remote_ui/packages/version'

/** The copies that were chosen for a package. */
export interface ChosenCopies {
  /**
   * Null also when the copy equals the bundled one or needs a newer app.
   */
  readonly published: FlowPackage | null
  /** `bundled` without a published copy. */
  readonly kind: CopyKind
  readonly bundled: FlowPackage | null
  /** Why there is no bundled copy. */
  readonly bundledError: unknown
  readonly notes: readonly CopyFailureNote[]
  readonly appVersion: string | null
}

type Outcome<T> = { value: T; error?: undefined } | { value: null; error: unknown }

/**
 * Turns a rejection into a value at once, so a bundled copy that fails before `choose` is called
 * causes no unhandled rejection.
 */
const outcomeOf = <T>(work: Promise<T>): Promise<Outcome<T>> =>
  work.then(
    (value) => ({ value }),
    (error: unknown) => ({ value: null, error }),
  )

/**
 * Loads every copy of one package, all at once, and chooses among them. A copy that is still being pulled is not waited
 * for: it shows from the next start, unless `refreshed` was awaited first.
 */
export class PackageLoader {
  readonly #bundled: Promise<Outcome<FlowPackage>>
  readonly #saved: Promise<SavedPackage | null>
  /** Ends when the content host has been asked, or need not be. Never fails. */
  readonly refreshed: Promise<void>
  #pulling = false
  #pulled: FlowPackage | null = null
  readonly #notes: CopyFailureNote[] = []

  constructor(
    readonly key: string,
    /** The pages that every copy must have. */
    readonly pages: readonly string[] = [],
  ) {
    this.#bundled = outcomeOf(loadBundledPackage(key))
    // Must come before `#refresh`, which reads `#saved` as soon as it is called to learn whether
    // the copy is fresh.
    this.#saved = this.#readSaved()
    this.refreshed = this.#refresh()
  }

  async choose(): Promise<ChosenCopies> {
    const { key } = this
    const { value: shipped, error } = await this.#bundled
    const saved = await this.#saved
    if (this.#pulling) logInfo(`rfw flow "${key}" remote copy still downloading; it shows from the next start`)
    // A copy of the list, so what one choice adds does not reappear in the next.
    const notes = [...this.#notes]

    const candidates: [CopyKind, FlowPackage | null | undefined][] = [
      ['remote', this.#pulled],
      ['saved', saved?.copy],
    ]
    let kind: CopyKind = 'bundled'
    let published: FlowPackage | null = null
    for (const [candidateKind, candidate] of candidates) {
      if (!candidate || published) continue
      // Completeness is measured against the bundled copy; without one, only the pages count.
      const lacks = missingPartOfCopy(this.pages, candidate, shipped)
      if (!lacks) {
        kind = candidateKind
        published = candidate
        continue
      }
      logWarning(`rfw flow "${key}" ${candidateKind} copy is not whole (it lacks ${lacks}); dropping it`)
      notes.push({ copy: candidateKind, reason: 'download', detail: lacks })
      // Not awaited, as the deletion waits for the pull and would hold up the choice.
      if (candidateKind === 'saved' && lacks !== 'content') void this.#discardSaved()
    }
    // Stands before the version check, so a copy identical to the bundled one leaves no version
    // note.
    if (published && shipped && addsNothing(published, shipped)) published = null

    const appVersion = readGateAppVersion()
    // The note keeps the kind of the refused copy, though the result says `bundled`. With app
    // 3.2.0+41 and a minimum of 3.2.0+42, the bundled copy shows.
    if (published && isOlderVersion(appVersion, published.minAppVersion)) {
      const minimum = published.minAppVersion ?? ''
      logInfo(`rfw flow "${key}" remote copy needs app >= ${minimum} (have ${appVersion}); keeping bundled`)
      notes.push({ copy: kind, reason: 'version', detail: minimum })
      published = null
    }

    // Compared with null, the bundled copy can lack only pages, never content.
    const lacks = shipped && missingPartOfCopy(this.pages, shipped, null)
    if (!shipped || lacks) notes.push({ copy: 'bundled', reason: 'download', detail: lacks ?? '' })
    return {
      published,
      kind: published ? kind : 'bundled',
      bundled: lacks ? null : shipped,
      bundledError: lacks ? new Error(`rfw flow "${key}" bundled copy lacks ${lacks}`) : error,
      notes,
      appVersion,
    }
  }

  async #readSaved(): Promise<SavedPackage | null> {
    try {
      return await readSavedPackage(this.key)
    } catch (error) {
      logWarning(`rfw flow "${this.key}" saved copy unreadable; ignoring it`, error)
      this.#notes.push(noteFromError('saved', error))
      return null
    }
  }

  async #refresh(): Promise<void> {
    // Waits for the saved copy even when it turns out stale, so a pull never starts before that
    // read has ended.
    if (!publishing().possible || (await this.#saved)?.fresh) return
    this.#pulling = true
    try {
      this.#pulled = await fetchPublishedPackage(this.key)
    } catch (error) {
      logWarning(`rfw flow "${this.key}" remote copy unavailable; showing the saved or bundled copy`, error)
      // Put at the front, so the remote failure precedes one of the saved copy. Being offline is
      // logged but leaves no note.
      if (!(error instanceof OfflineError)) this.#notes.unshift(noteFromError('remote', error))
    } finally {
      this.#pulling = false
    }
  }

  /** What the content host has just sent lies in the same place and stays. */
  async #discardSaved(): Promise<void> {
    // Until the pull has ended, a null `#pulled` may only mean that it is still running.
    await this.refreshed
    if (!this.#pulled) await discardSavedPackage(this.key)
  }
}

/** The first thing that a copy lacks: a page, or content that the bundled copy has. */
export function missingPartOfCopy(
  pages: readonly string[],
  copy: FlowPackage,
  bundled: FlowPackage | null,
): string | null {
  // A copy without a page map answers every page with one layout, so it can lack none.
  const page = copy.pages.size ? pages.find((name) => !copy.pages.has(name)) : undefined
  if (page !== undefined) return page
  if (!bundled?.content) return null
  const { content } = copy
  if (!content) return 'content'
  // Compares top-level keys only: if the bundled content has `lists` and the copy has just `more`,
  // the answer is `content.lists`. Extra keys are fine.
  const key = Object.keys(bundled.content).find((name) => !Object.hasOwn(content, name))
  return key === undefined ? null : `content.${key}`
}

/**
 * Compares JSON text, so reordered keys count as a difference. Texts are compared after merging: a
 * published `{hi: "Hi"}` adds nothing to a bundled `{hi: "Hi", bye: "Bye"}`, but `{hi: "Hey"}`
 * does.
 */
function addsNothing(published: FlowPackage, bundled: FlowPackage): boolean {
  const json = JSON.stringify
  return (
    json(published.screens) === json(bundled.screens) &&
    json(published.popup) === json(bundled.popup) &&
    json(published.content) === json(bundled.content) &&
    json({ ...bundled.copy, ...published.copy }) === json({ ...bundled.copy })
  )
}
