/*
 * Puts the designs that passed the check on screen and settles which one really draws. Data is
 * computed once per render from the current surroundings and shared by all designs. Popups whose
 * designs have one screen apiece go to a single layout view that gets all of them; a popup with a
 * longer design is tried one design at a time. Both ways tell the PopupAttempt what was drawn or
 * failed, and close with the action "fail" when nothing works, which the host answers with its
 * built-in content or a "not shown" report.
 */
import { type CSSProperties, type ReactNode, useRef, useState } from 'react'
import { usePortraitLayout } from '@/app/screen'
import { useClose } from '@/gui_widgets/routeContext'
import { SheetHandle } from '@/gui_widgets/SheetHandle'
import { cssColor } from '@/gui_widgets/theme/color'
import { FlowRunner } from '@/remote_ui/flows/FlowRunner'
import type { PopupStyle } from '@/remote_ui/packages/copies'
import type { PopupAttempt } from '@/remote_ui/popups/attempt'
import type { PopupDesign, PopupDesigns } from '@/remote_ui/popups/designs'
import styles from '@/remote_ui/popups/PopupFrame.module.css'
import { handlePopupEvent, type PopupResult } from '@/remote_ui/popups/popupEvents'
import type { Values } from '@/remote_ui/view/liveValues'
import { type LayoutFailure, type LayoutReporter, RemoteLayoutView } from '@/remote_ui/view/RemoteLayoutView'
import { useSurroundings } from '@/remote_ui/view/surfaceData'

interface PopupFrameProps {
  popup: PopupDesigns
  attempt: PopupAttempt
}

/** A remote popup in its dialog, sheet or full screen, as its first design asks for. */
export function PopupFrame({ popup, attempt }: PopupFrameProps) {
  const close = useClose<PopupResult>()
  const data = popup.dataOf(useSurroundings())
  const content: ContentProps = { designs: popup.designs, attempt, data, close }
  // One design with several screens is enough to choose the pager: a remote copy of one screen
  // beside a bundled copy of three goes there too.
  const isSingle = popup.designs.every(({ flow }) => flow.screens.length === 1)
  // The surface follows the first design even when a later one ends up showing. The list must not
  // be empty; the host opens the frame only when it has a first copy.
  return (
    <Surface style={popup.designs[0]!.style}>
      {isSingle ? <SingleScreen {...content} /> : <PopupPager {...content} />}
    </Surface>
  )
}

interface ContentProps {
  designs: readonly PopupDesign[]
  attempt: PopupAttempt
  data: Values
  close: (result?: PopupResult) => void
}

function SingleScreen({ designs, attempt, data, close }: ContentProps) {
  return (
    <RemoteLayoutView
      layouts={designs.map(({ flow }) => flow.screens[0]!)}
      data={data}
      onEvent={(name, args) => handlePopupEvent(attempt.popupId, close, name, args)}
      fallback={null}
      onChosen={(index, failures) => {
        // The failures go into the attempt before the close, because the host builds its final
        // report from them once the popup has closed.
        attempt.reportScreens(index, failures)
        if (index === null) close({ action: 'fail' })
      }}
    />
  )
}

/** A flow's own steps; the popup does not answer them. */
const flowEvents = ['next', 'upload', 'back', 'skip', 'selection', 'pageShow']

/** Shows one design after the other until one works; a design of several screens is walked through. */
function PopupPager({ designs, attempt, data, close }: ContentProps) {
  const [index, setIndex] = useState(0)
  // Kept in a ref, since noting a failure needs no redraw and the list must outlive the switch to
  // the next design.
  const failures = useRef<LayoutFailure[]>([])
  const skipped = useRef(false)
  const { flow } = designs[index]!
  const onChosen: LayoutReporter = (shown, news) => {
    // Failures of the designs tried earlier are reported along with the one that shows.
    if (shown !== null) return attempt.reportScreens(index, failures.current)
    // One page of it is enough: the others of this design have nothing more to tell.
    if (failures.current.some((one) => one.index === index)) return
    // The views count within the design they were given, so the index is replaced by the design's
    // own. With copies remote and bundled, a failure in the second design is stored as 1 and is
    // reported against "bundled".
    failures.current.push(...news.map((one) => ({ ...one, index })))
    if (index + 1 < designs.length) return setIndex(index + 1)
    attempt.reportScreens(null, failures.current)
    close({ action: 'fail' })
  }
  const onEvent = (name: string, args: Values) => handlePopupEvent(attempt.popupId, close, name, args)
  if (flow.screens.length === 1)
    return (
      <RemoteLayoutView
        key={index}
        layouts={flow.screens}
        data={data}
        onEvent={onEvent}
        fallback={null}
        onChosen={onChosen}
      />
    )
  return (
    <div className={styles.flow}>
      <FlowRunner
        key={index}
        flow={{ ...flow, progressHeader: false, pageBackdrop: 0 }}
        data={data}
        fallback={null}
        onScreen={(_, ...outcome) => onChosen(...outcome)}
        onEvent={(name, args) => {
          // Remembered here because finishing carries no reason: a flow that ends after a skip
          // closes with "skip", and otherwise with no result, which the host still counts as
          // shown.
          if (name === 'skip') skipped.current = true
          if (!flowEvents.includes(name)) onEvent(name, args)
        }}
        onFinish={() => close(skipped.current ? { action: 'skip', result: 'skip' } : undefined)}
      />
    </div>
  )
}

function Surface({ style, children }: { style: PopupStyle; children: ReactNode }) {
  const portrait = usePortraitLayout()
  const card = useRef<HTMLDivElement>(null)
  const { background, radius, elevation, insets, landscapeWidth } = style
  // Null values leave the stylesheet in charge. A sheet is rounded at the top only, so radius 16
  // gives "16px 16px 0 0"; an elevation of 8 gives a shadow 4px down with a 16px blur. The width
  // limit counts in landscape only.
  const look: CSSProperties = {
    background: background === null ? undefined : cssColor(background),
    borderRadius: radius === null ? undefined : style.style === 'sheet' ? `${radius}px ${radius}px 0 0` : radius,
    boxShadow: elevation ? `0 ${elevation / 2}px ${elevation * 2}px rgb(0 0 0 / 30%)` : undefined,
    maxInlineSize: portrait || landscapeWidth === null ? undefined : landscapeWidth,
    ...(insets && { '--across': `${insets.horizontal}px`, '--along': `${insets.vertical}px` }),
  }
  return (
    <div ref={card} className={styles[style.style]} style={look}>
      {style.style === 'sheet' && style.dismissible && <SheetHandle sheet={card} floating />}
      {children}
    </div>
  )
}
