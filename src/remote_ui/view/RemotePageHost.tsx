/*
 * Takes a package from the registry or loads it, resolves the layouts for the page and the
 * orientation, and hands them to the layout view, which tells through `onChosen` which one it took
 * and which failed. That answer, or the lack of any copy, is reported as the outcome and may call
 * `onNothing`. A reload from the error page stores a new result, and the same path runs again.
 */
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import type { RouteEntry } from '@/app/routing/routeTable'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { showWarningConfirm } from '@/gui_widgets/popups/messages'
import { useTexts } from '@/l10n/useTexts'
import type { CopyFailureNote, ShownKind } from '@/remote_ui/packages/copies'
import { reportSurfaceOutcome } from '@/remote_ui/packages/outcomes'
import {
  hasCopy,
  loadSurfaceCached,
  reloadSurface,
  resolvePageLayouts,
  type ScreenFlowResult,
  surfaceRegistry,
} from '@/remote_ui/packages/surfaces'
import type { LayoutEventHandler } from '@/remote_ui/view/interpreter'
import type { Values } from '@/remote_ui/view/liveValues'
import { type LayoutFailure, RemoteLayoutView } from '@/remote_ui/view/RemoteLayoutView'
import { type Surroundings, useSurroundings } from '@/remote_ui/view/surfaceData'
import type { SlotBuilder, WidgetLibrary } from '@/remote_ui/widgets/types'

interface RemotePageHostProps {
  entry: RouteEntry
  page: string
  /** The data of the page; asked for again with every drawing. */
  dataOf(result: ScreenFlowResult, surroundings: Surroundings): Values
  onEvent: LayoutEventHandler
  slots?: Readonly<Record<string, SlotBuilder>>
  libraries?: Readonly<Record<string, WidgetLibrary>>
  /** The app's own page, for when no layout can show. */
  builtIn?: ReactNode
  /** Called when nothing can show. A host that has it shows neither the built-in page nor an error. */
  onNothing?: () => void
}

/** Shows a page out of its package: the best layout that works, else the app's own page, else an error with a way on. */
export function RemotePageHost(props: RemotePageHostProps) {
  const { entry, page, dataOf, onEvent, slots, libraries, builtIn, onNothing } = props
  const surroundings = useSurroundings()
  const { result, generation, reload } = useSurface(entry)
  // Holds the latest callback so that `report` need not depend on it. A caller that passes a new
  // function with each drawing would otherwise change `report` and make the effect below report
  // again.
  const nothing = useRef(onNothing)
  useEffect(() => {
    nothing.current = onNothing
  })

  // The order counts: a host with `onNothing` gets 'none' even when it also passes a built-in
  // page, in step with `fallback` below.
  const instead: ShownKind = onNothing ? 'none' : builtIn ? 'native' : 'error'
  const report = useCallback(
    (shown: ShownKind, notes: readonly CopyFailureNote[]) => {
      reportSurfaceOutcome({ kind: 'page', design: entry.key, screen: page, shown, notes })
      if (shown === 'none') nothing.current?.()
    },
    [entry, page],
  )
  const isEmpty = result !== null && !hasCopy(result)
  // Without a copy the layout view is not drawn and `onChosen` cannot run, so this case is
  // reported here. It stands after the effect that refreshes `nothing`, so that `report` calls the
  // current callback.
  useEffect(() => {
    if (isEmpty) report(instead, result.notes)
  }, [isEmpty, result, report, instead])

  // While loading, the page stays blank, built-in page included, and nothing is reported.
  if (!result) return null
  const fallback = onNothing ? null : (builtIn ?? <PageError reload={reload} />)
  if (!hasCopy(result)) return fallback
  const layouts = resolvePageLayouts(result, page, !surroundings.portrait)
  // Indexes point into `layouts`. If entry 0 fails and entry 1 shows, the report names the copy of
  // entry 1 as shown and adds a note for the copy of entry 0, after the notes of the package
  // itself.
  const onChosen = (index: number | null, failures: readonly LayoutFailure[]) => {
    const notes = failures.map(
      ({ index, reason, detail }): CopyFailureNote => ({
        copy: layouts[index]!.copy,
        reason,
        detail: reason === 'parse' ? entry.key : detail,
      }),
    )
    report(index === null ? instead : layouts[index]!.copy, [...result.notes, ...notes])
  }
  return (
    <RemoteLayoutView
      key={generation}
      layouts={layouts.map((one) => one.text)}
      data={dataOf(result, surroundings)}
      onEvent={onEvent}
      fallback={fallback}
      onChosen={onChosen}
      slots={slots}
      libraries={libraries}
    />
  )
}

/** The package of a page: at once when it was loaded before. */
function useSurface(entry: RouteEntry) {
  // The registry is read once per mount; later results come in only through `show`.
  const [state, setState] = useState(() => ({
    result: surfaceRegistry().results.get(entry.key) ?? null,
    generation: 0,
  }))
  const mounted = useRef(true)
  const show = useCallback((result: ScreenFlowResult) => {
    // The generation grows with each result, and as the key of the layout view it makes a reload
    // start with a fresh view and fresh layout state.
    if (mounted.current) setState(({ generation }) => ({ result, generation: generation + 1 }))
  }, [])
  const isThere = state.result !== null
  useEffect(() => {
    // Needed on each run, not just the first: when the first load turns `isThere` true, the
    // cleanup sets the flag to false, and without this line a later reload would be dropped.
    mounted.current = true
    if (!isThere) void loadSurfaceCached(entry).then(show)
    return () => {
      mounted.current = false
    }
  }, [entry, isThere, show])
  const reload = useCallback(async () => show(await reloadSurface(entry)), [entry, show])
  return { ...state, reload }
}

function PageError({ reload }: { reload(): Promise<void> }) {
  const texts = useTexts('common')
  const [busy, setBusy] = useState(false)
  const mounted = useRef(true)
  useEffect(() => {
    mounted.current = true
    return () => {
      mounted.current = false
    }
  }, [])
  const retry = async () => {
    setBusy(true)
    // Reloads at least once, then again only while the error is still mounted, the device is
    // offline and the user confirms. The checks stand in this order so that no dialog opens after
    // unmounting or while online.
    do await reload()
    while (mounted.current && !platform().device.online.value && (await askForNetwork()))
    if (mounted.current) setBusy(false)
  }
  const askForNetwork = () =>
    showWarningConfirm(texts.noInternetConnection, { confirmLabel: texts.tryAgain, harmless: true })
  return (
    <EmptyState title={texts.anErrorOccurred} text={texts.pleaseTryAgainLater}>
      <Button kind="filled" busy={busy} onClick={retry}>
        {texts.tryAgain}
      </Button>
    </EmptyState>
  )
}
