import { memo, useEffect, useMemo, useRef, useState } from 'react'
import { logError } from '@/app/logging/log'
import { navigator, type Route } from '@/app/routing/navigator'
import { FlowPageScope } from '@/gui_widgets/animated/flowPageScope'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import styles from '@/gui_widgets/NavigatorView.module.css'
import { BusyOverlay } from '@/gui_widgets/popups/BusyOverlay'
import { generalErrorText } from '@/gui_widgets/popups/messages'
import { NoticeHost } from '@/gui_widgets/popups/NoticeHost'
import { showOverlayToast } from '@/gui_widgets/popups/notices'
import { RenderGuard } from '@/gui_widgets/RenderGuard'
import { RouteContext } from '@/gui_widgets/routeContext'
import { SheetHandle } from '@/gui_widgets/SheetHandle'
import { watchSecondTaps } from '@/gui_widgets/secondTaps'
import { useKeptFocus } from '@/gui_widgets/useKeptFocus'
import { useSpokenName } from '@/gui_widgets/useSpokenName'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/** How long a closed route stays on the screen for its way out. */
const leavingMs = 220

/**
 * Draws the navigator's stack, and above it the notices and the busy overlay. Only the top route can be reached by
 * touch, keyboard and screen reader; the others stay as they are until they are on top again.
 */
export function NavigatorView() {
  const routes = useValue(navigator().routes)
  const leaving = useLeavingRoutes(routes)
  const first = useRef(routes[0]?.key)
  const top = routes.at(-1)
  const lastPage = routes.findLastIndex((route) => route.kind === 'page')
  const covered = new Set(routes.slice(0, lastPage).map((route) => route.key))

  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || navigator().top?.kind === 'page') return
      // Whatever else listens would find the page below on top already.
      event.preventDefault()
      void navigator().leave()
    }
    document.addEventListener('keydown', onKeyDown)
    return () => document.removeEventListener('keydown', onKeyDown)
  }, [])
  useEffect(watchSecondTaps, [])

  // Keys grow along the stack, so a route on its way out keeps its place.
  const drawn = [...routes, ...leaving].sort((a, b) => a.key - b.key)
  const themeAt = (key = 0) => drawn.findLast((route) => route.kind === 'page' && route.key <= key)?.theme
  return (
    <>
      <main className={styles.stage}>
        {drawn.map((route) => (
          <RouteLayer
            key={route.key}
            route={route}
            current={route === top}
            covered={covered.has(route.key)}
            leaving={leaving.includes(route)}
            still={route.key === first.current}
            theme={themeAt(route.key)}
          />
        ))}
      </main>
      <BusyOverlay theme={themeAt(top?.key)} />
      <NoticeHost />
    </>
  )
}

/** The routes that were closed a moment ago. */
function useLeavingRoutes(routes: readonly Route[]): readonly Route[] {
  const [shown, setShown] = useState(routes)
  const [leaving, setLeaving] = useState<readonly Route[]>([])
  if (shown !== routes) {
    const gone = shown.filter(({ key }) => !routes.some((route) => route.key === key))
    setShown(routes)
    if (gone.length) setLeaving([...leaving, ...gone])
  }
  useEffect(() => {
    if (!leaving.length) return
    const timer = setTimeout(() => setLeaving((now) => now.filter((route) => !leaving.includes(route))), leavingMs)
    return () => clearTimeout(timer)
  }, [leaving])
  return leaving
}

interface LayerProps {
  route: Route
  current: boolean
  covered: boolean
  leaving: boolean
  /** Whether it was there from the beginning and has no way in. */
  still: boolean
  theme: Route['theme']
}

const RouteLayer = memo(function RouteLayer({ route, current, covered, leaving, still, theme }: LayerProps) {
  const layer = useRef<HTMLDivElement>(null)
  const context = useMemo(() => ({ route, current, covered }), [route, current, covered])
  const modal = route.kind !== 'page'
  // Named before it gets the focus, with which its name is read out.
  useSpokenName(layer, { modal, current })
  const noteFocus = useKeptFocus(layer, current)

  const classes = [
    styles.layer,
    styles[route.kind],
    route.drawer && styles.drawer,
    covered && styles.covered,
    leaving ? styles.leaving : !still && styles.entering,
  ]
  return (
    <div
      ref={layer}
      className={classes.filter(Boolean).join(' ')}
      inert={!current}
      tabIndex={-1}
      {...(modal ? { role: 'dialog', 'aria-modal': true } : { role: 'region' })}
      data-route={route.name}
      data-theme={theme}
      onFocusCapture={(event) => {
        const target = event.target as HTMLElement
        noteFocus(target)
        // Browsers are content with a sliver of it.
        if (target !== layer.current && target.matches(':focus-visible'))
          target.scrollIntoView({ block: 'nearest', inline: 'nearest' })
      }}
    >
      <RouteContext value={context}>
        {modal && (
          // Escape does the same, so the keyboard need not find it.
          <button
            type="button"
            tabIndex={-1}
            aria-hidden
            className={styles.barrier}
            style={{ background: route.barrierColor ?? 'rgb(0 0 0 / 54%)' }}
            onClick={() => void navigator().leave()}
          />
        )}
        <FlowPageScope current={current}>
          <RenderGuard
            onError={(error) => reportBroken(route, error)}
            fallback={!modal && <BrokenPage route={route} />}
          >
            {route.kind === 'page' && route.content}
            {route.kind === 'sheet' && <Sheet route={route} />}
            {route.kind === 'dialog' && (
              <div className={`${styles.dialogBox} ${route.fullBleed ? styles.fullBleed : ''}`}>{route.content}</div>
            )}
          </RenderGuard>
        </FlowPageScope>
      </RouteContext>
    </div>
  )
})

/** One page that cannot be drawn must not take the others with it. A sheet or dialog just goes. */
function reportBroken(route: Route, error: unknown): void {
  logError(`${route.name} could not be drawn`, error)
  if (route.kind === 'page') return
  navigator().close(route)
  showOverlayToast(generalErrorText(), { type: 'error' })
}

function BrokenPage({ route }: { route: Route }) {
  const texts = useTexts('common')
  const isFirst = route === navigator().routes.value[0]
  return (
    <EmptyState icon="report" title={texts.anErrorOccurred}>
      {isFirst ? (
        <Button onClick={() => location.reload()}>{texts.refresh}</Button>
      ) : (
        <Button onClick={() => navigator().close(route)}>{texts.back}</Button>
      )}
    </EmptyState>
  )
}

function Sheet({ route }: { route: Route }) {
  const card = useRef<HTMLDivElement>(null)
  return (
    <div ref={card} className={styles.sheetCard}>
      {route.dismissible !== false && <SheetHandle sheet={card} />}
      {route.content}
    </div>
  )
}
