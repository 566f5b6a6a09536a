import { createContext, useContext } from 'react'
import type { Route } from '@/app/routing/navigator'

interface RouteState {
  route: Route
  current: boolean
}

export const RouteContext = createContext<RouteState | null>(null)

/** The page, sheet or dialog that the component stands in. */
export const useRoute = (): Route | null => useContext(RouteContext)?.route ?? null

/** Whether the component's page is the one on top. Playing media and clocks stop while it is not. */
export const useIsCurrentRoute = (): boolean => useContext(RouteContext)?.current ?? true
