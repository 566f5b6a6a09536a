import { createContext, useCallback, useContext, useEffect } from 'react'
import { type LeaveGuard, navigator, type Route } from '@/app/routing/navigator'
import { useLatest } from '@/gui_widgets/animated/onScreen'

interface RouteState {
  route: Route
  current: boolean
  /** Another page lies over it. */
  covered: boolean
}

export const RouteContext = createContext<RouteState | null>(null)

/** The page, sheet or dialog that the component stands in. */
export const useRoute = (): Route | null => useContext(RouteContext)?.route ?? null

/**
 * Closes the page, sheet or dialog that the component stands in, wherever it stands by then, and answers its opener with
 * the result. The function stays the same one.
 */
export function useClose<Result = undefined>(): (result?: Result) => void {
  const route = useRoute()
  return useCallback(
    (result) => {
      if (route) navigator().close(route, result)
    },
    [route],
  )
}

/** Asks `guard` before a person leaves the component's page by the way back; false keeps it open. */
export function useLeaveGuard(guard: LeaveGuard): void {
  const route = useRoute()
  const latest = useLatest(guard)
  useEffect(() => (route ? navigator().guard(route, () => latest.current()) : undefined), [route, latest])
}

/** Whether a person sees the component's page, also behind a dialog. */
export const useIsSeen = (): boolean => !useContext(RouteContext)?.covered

/** Whether the component's page is the one on top. Playing media and clocks stop while it is not. */
export const useIsCurrentRoute = (): boolean => useContext(RouteContext)?.current ?? true
