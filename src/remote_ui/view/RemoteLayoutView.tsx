import { memo, type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { useScreenMetrics } from '@/app/screen'
import { RenderGuard } from '@/gui_widgets/RenderGuard'
import { useValue } from '@/platform/notifier'
import type { LayoutLibrary } from '@/remote_ui/format/tree'
import { checkLayout, type LayoutFault, type LayoutOffer } from '@/remote_ui/view/checkLayout'
import { type LayoutEventHandler, LayoutRuntime, LayoutWidgetView } from '@/remote_ui/view/interpreter'
import { isSame, type Values } from '@/remote_ui/view/liveValues'
import { widgetLibraries } from '@/remote_ui/widgets/libraries'
import { Real, RfwSlots, type SlotBuilder, type WidgetLibrary } from '@/remote_ui/widgets/types'

/** Why one layout of a view was passed over. */
export interface LayoutFailure extends LayoutFault {
  /** Its place among the view's layouts. */
  readonly index: number
}

/** Given the place of the layout that shows, or nothing when none can, and what was wrong with the others. */
export type LayoutReporter = (index: number | null, failures: readonly LayoutFailure[]) => void

export interface RemoteLayoutViewProps {
  /** The preferred layout first, then those that may stand in for it. */
  layouts: readonly string[]
  data: Values
  onEvent: LayoutEventHandler
  /** Shows while no layout can. */
  fallback: ReactNode
  onChosen?: LayoutReporter
  slots?: Readonly<Record<string, SlotBuilder>>
  /** Widgets of the host's own, beside the standard ones. */
  libraries?: Readonly<Record<string, WidgetLibrary>>
  /** Off for flows, which only need layouts that parse. */
  checked?: boolean
}

interface Choice {
  readonly id: number
  readonly layouts: readonly string[]
  /** The layout that shows; nothing when none can. */
  readonly shown: { readonly index: number; readonly runtime: LayoutRuntime } | null
  readonly failures: readonly LayoutFailure[]
  /** How many of the failures an earlier choice has told already. */
  readonly told: number
}

const noSlots = {}
let lastChoice = 0

/**
 * Draws the first of several layouts that can be drawn. A layout that fails its checks never shows; one that throws while
 * it draws gives way to the next before anything of it reaches the screen.
 */
export function RemoteLayoutView(props: RemoteLayoutViewProps) {
  const { layouts, fallback, onChosen, slots = noSlots, libraries, checked = true } = props
  const data = useLayoutData(props.data)
  const latest = useRef({ onEvent: props.onEvent, onChosen })
  const all = useMemo(() => ({ ...widgetLibraries, ...libraries }), [libraries])
  const offer: LayoutOffer = { libraries: all, slots: Object.keys(slots), data }

  const choose = (from = 0, before: readonly LayoutFailure[] = [], told = 0): Choice => {
    const failures = [...before]
    const chosen = firstLayout(layouts, from, checked ? offer : null, failures)
    const send: LayoutEventHandler = (name, args) => latest.current.onEvent(name, args)
    const shown = chosen && { index: chosen.index, runtime: new LayoutRuntime(chosen.layout, all, data, send) }
    return { id: ++lastChoice, layouts, shown, failures, told }
  }
  const [state, setState] = useState(() => choose())
  const checkedData = useRef(data)
  let choice = state
  if (!isSame(choice.layouts, layouts)) choice = choose()
  else if (checked && checkedData.current !== data && needsOther(choice, offer)) choice = choose()
  if (choice !== state) setState(choice)

  // Before the frame is painted: a page never shows new data beside old.
  useLayoutEffect(() => {
    latest.current = { onEvent: props.onEvent, onChosen }
    checkedData.current = data
    choice.shown?.runtime.data.merge(data)
  })

  useEffect(() => {
    const { shown, failures, told } = choice
    for (const { index, summary, message } of failures.slice(told)) {
      const text = `rfw screen layout ${index + 1} of ${choice.layouts.length} ${summary}; using the next fallback`
      logWarning(text, new Error(`The layout ${message}.`))
    }
    if (!shown) {
      latest.current.onChosen?.(null, failures)
      return
    }
    // Once it has stood for a frame: a layout that throws has given way by then, and its successor reports.
    const timer = setTimeout(() => latest.current.onChosen?.(shown.index, failures))
    return () => clearTimeout(timer)
  }, [choice])

  const { shown } = choice
  if (!shown) return fallback
  const onError = (error: unknown) => {
    const failure: LayoutFailure = {
      index: shown.index,
      reason: 'render',
      detail: error instanceof Error ? error.name : typeof error,
      summary: 'failed while rendering',
      message: `threw: ${error}`,
    }
    setState(choose(shown.index + 1, [...choice.failures, failure], choice.failures.length))
  }
  return (
    <RenderGuard key={choice.id} onError={onError}>
      <RfwSlots value={slots}>
        <Root runtime={shown.runtime} name="root" />
      </RfwSlots>
    </RenderGuard>
  )
}

const Root = memo(LayoutWidgetView)

/** The host's data and the two values that every layout may read. */
function useLayoutData(data: Values): Values {
  const { top } = useScreenMetrics().safe
  const reduceMotion = useValue(platform().device.reducedMotion)
  return useMemo(() => ({ ...data, safeTop: new Real(top), reduceMotion }), [data, top, reduceMotion])
}

function firstLayout(
  layouts: readonly string[],
  from: number,
  offer: LayoutOffer | null,
  failures: LayoutFailure[],
): { index: number; layout: LayoutLibrary } | null {
  for (let index = from; index < layouts.length; index++) {
    const result = checkLayout(layouts[index]!, offer)
    if ('layout' in result) return { index, layout: result.layout }
    failures.push({ ...result.fault, index })
  }
  return null
}

/** Whether new data lets another layout show than the one on the screen. One that failed while drawing stays out. */
function needsOther({ layouts, shown, failures }: Choice, offer: LayoutOffer): boolean {
  const broken = failures.filter((one) => one.reason === 'render').map((one) => one.index)
  const fits = layouts.findIndex((text, index) => !broken.includes(index) && 'layout' in checkLayout(text, offer))
  return fits !== (shown?.index ?? -1)
}
