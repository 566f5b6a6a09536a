import { service } from '@/app/environment'
import { logError, logInfo } from '@/app/logging/log'
import { wait } from '@/app/logging/waits'
import { navigator } from '@/app/routing/navigator'
import { rawFlags } from '@/app/storage/timedPrefsCache'
import { TourHighlight } from '@/engagement/tours/TourHighlight'

/** A place on the screen, by the id of its element, and what a tour says about it. */
export interface TourAnchor {
  id: string
  text: string | null
}

export interface TourStep {
  /** Pointed at one after the other. */
  anchors: readonly TourAnchor[]
  /** Before the step shows. */
  delayMs: number
  /** Runs when the step has been seen: it may lead to the page of the next one. */
  onStepComplete?: () => void | Promise<void>
}

export interface TourFlow {
  name: string
  version: number
  steps: readonly TourStep[]
  onFinish?: () => void | Promise<void>
}

/** The tour that runs. A new one takes the place of the old. */
const runningTour = service(() => ({ flow: null as TourFlow | null }))

export const isTourRunning = (): boolean => runningTour().flow !== null

/**
 * Leads a person through the flow; ends when they have seen it, or gone to another page. A place that is not on the screen is
 * passed over.
 */
export async function startTour(flow: TourFlow): Promise<void> {
  const running = runningTour()
  running.flow = flow
  logInfo(`Starting flow: ${flow.name}`)
  try {
    for (const { anchors, delayMs, onStepComplete } of flow.steps) {
      await wait(delayMs)
      for (const anchor of anchors) if (running.flow === flow) await pointAt(anchor)
      if (running.flow !== flow) return
      await onStepComplete?.()
    }
    await rawFlags().writeStored(`showcase_${flow.name}_v${flow.version}`, true)
    await flow.onFinish?.()
  } finally {
    if (running.flow === flow) running.flow = null
  }
}

/** Whether a page has opened above the one on which an element stands. */
function isCovered(element: HTMLElement): boolean {
  const own = element.closest<HTMLElement>('[data-route]')?.dataset.route
  const routes = navigator().routes.value
  const place = routes.findLastIndex(({ name }) => name === own)
  return own !== undefined && place < routes.findLastIndex(({ kind }) => kind === 'page')
}

async function pointAt({ id, text }: TourAnchor): Promise<void> {
  const element = document.getElementById(id)
  if (!element) {
    logError('Failed to start showcase', new Error(`Nothing on the screen is marked "${id}"`))
    return
  }
  if (isCovered(element)) {
    runningTour().flow = null
    return
  }
  const content = <TourHighlight element={element} text={text} />
  await navigator().push({ name: 'tour', kind: 'dialog', content, barrierColor: 'transparent', fullBleed: true })
}
