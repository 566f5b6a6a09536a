import { type ReactNode, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { platform } from '@/app/environment'
import { eventContext, setCurrentFlow } from '@/app/logging/eventContext'
import { cubic } from '@/gui_widgets/animated/curves'
import { FlowPageScope } from '@/gui_widgets/animated/flowPageScope'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { PageCarousel } from '@/gui_widgets/animated/PageCarousel'
import { StepProgressHeader } from '@/gui_widgets/animated/StepProgressHeader'
import type { Wheel } from '@/gui_widgets/animated/wheel'
import { cssColor } from '@/gui_widgets/theme/color'
import styles from '@/remote_ui/flows/FlowRunner.module.css'
import { chosenScreens, isInBranch, pagesOf, placeData } from '@/remote_ui/flows/flowPages'
import type { FlowPackage } from '@/remote_ui/packages/copies'
import type { Values } from '@/remote_ui/view/liveValues'
import { type LayoutReporter, RemoteLayoutView } from '@/remote_ui/view/RemoteLayoutView'

interface FlowRunnerProps {
  flow: FlowPackage
  data: Values
  /** Every event of the current page, also those that move the flow, and "pageShow" with the index of each new one. */
  onEvent: (name: string, args: Values) => void
  onFinish: () => void
  /** Shows in place of a page without a layout that works. */
  fallback: ReactNode
  /** What became of the layout of a page. */
  onScreen?: (layout: string, ...outcome: Parameters<LayoutReporter>) => void
  /** Off for layouts that only have to parse. */
  checked?: boolean
  /** Whether events that are logged meanwhile belong to this flow. */
  named?: boolean
}

/** What these say counts only when it comes from the page that the person looks at. */
const pageActions = ['next', 'upload', 'back', 'skip', 'selection']
const slide = cubic(0.215, 0.61, 0.355, 1)
const slideMs = 320
const night = '#0a0a0f'

/** Several layouts as full pages that a person walks through, by their buttons or with a swipe. */
export function FlowRunner(props: FlowRunnerProps) {
  const { flow, data, fallback, onScreen, checked, named = false } = props
  const { branch, progressHeader, pageBackdrop } = flow
  const wheel = useRef<Wheel>(null)
  const elements = useRef<(HTMLElement | null)[]>([])
  const [current, setCurrent] = useState(0)
  const [chosen, setChosen] = useState<readonly number[]>([])
  const pages = pagesOf(flow, chosen)
  const latest = useLatest(props)

  useEffect(() => {
    if (!named) return
    setCurrentFlow(flow.key)
    return () => {
      if (eventContext().flow === flow.key) setCurrentFlow(null)
    }
  }, [named, flow.key])
  useEffect(() => latest.current.onEvent('pageShow', { index: current }), [current, latest])

  const goTo = (page: number, { among = chosen, jumps = false } = {}) => {
    const fades = flow.pageTransition === 'fadeSlide' && !isInBranch(branch, among, page)
    if (fades || jumps || isInBranch(branch, among, page)) wheel.current?.jump(page)
    else wheel.current?.choose(page)
    if (fades) fadeIn(elements.current[page], page > current ? 1 : -1)
  }
  const act = (name: string, args: Values) => {
    const chooses = name !== 'back' && name !== 'skip' && current === branch?.after
    const among = (chooses && chosenScreens(branch, args.selected)) || chosen
    // The pages that were chosen just now must be there before the next step counts them.
    if (among !== chosen) flushSync(() => setChosen(among))
    const last = pagesOf(flow, among).length - 1
    switch (name) {
      case 'next':
      case 'upload':
        return current < last ? goTo(current + 1, { among }) : props.onFinish()
      case 'back':
        return current > 0 && goTo(current - 1)
      case 'skip':
        return flow.skipToLastInfoScreen && current < last
          ? goTo(last, { jumps: last - current >= 2 })
          : props.onFinish()
    }
  }

  return (
    <div className={styles.flow} style={{ background: pageBackdrop === null ? night : cssColor(pageBackdrop) }}>
      <PageCarousel
        controller={wheel}
        loop={false}
        durationMs={slideMs}
        curve={slide}
        onChange={setCurrent}
        pages={pages.map((layout, page) => (
          <FlowPageScope key={page} current={page === current}>
            <div
              ref={(element) => {
                elements.current[page] = element
              }}
              className={`${styles.page} ${progressHeader && page > 0 ? styles.headed : ''}`}
            >
              {progressHeader && page > 0 && (
                <StepProgressHeader step={page} count={pages.length} onBack={() => goTo(page - 1)} />
              )}
              <div className={styles.layout}>
                <RemoteLayoutView
                  layouts={[layout]}
                  data={{ ...data, ...placeData(flow, chosen, page, current) }}
                  checked={checked}
                  fallback={fallback}
                  onChosen={(index, failures) => onScreen?.(layout, index, failures)}
                  onEvent={(name, args) => {
                    if (pageActions.includes(name) && page !== current) return
                    props.onEvent(name, args)
                    if (pageActions.includes(name)) act(name, args)
                  }}
                />
              </div>
            </div>
          </FlowPageScope>
        ))}
      />
    </div>
  )
}

/** A page appears in its place, coming a little from the side that it stands on. */
function fadeIn(page: HTMLElement | null | undefined, from: 1 | -1): void {
  if (!page || platform().device.reducedMotion.value) return
  const way = getComputedStyle(page).direction === 'rtl' ? -from : from
  page.animate({ opacity: [0, 1] }, { duration: 340, easing: 'ease' })
  page.animate(
    { transform: [`translateX(${way * 56}px)`, 'none'] },
    { duration: 580, easing: 'cubic-bezier(0.22, 1.15, 0.36, 1)' },
  )
}
