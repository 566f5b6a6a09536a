import { createContext, type ReactNode, useContext, useMemo } from 'react'

interface PageScope {
  /** The place of the page among its neighbours in a pager, when it stands in one. */
  index: number | null
  current: boolean
}

const scopeContext = createContext<PageScope>({ index: null, current: true })

interface FlowPageScopeProps {
  /** Whether this is the page that the person looks at. */
  current: boolean
  index?: number
  children: ReactNode
}

/** Tells everything inside whether its page is the current one: what moves waits for that, and stands still otherwise. */
export function FlowPageScope({ current, index, children }: FlowPageScopeProps) {
  const outer = useContext(scopeContext)
  const scope = useMemo(
    () => ({ index: index ?? outer.index, current: current && outer.current }),
    [index, current, outer],
  )
  return <scopeContext.Provider value={scope}>{children}</scopeContext.Provider>
}

export const usePageScope = (): PageScope => useContext(scopeContext)
export const useIsCurrentFlowPage = (): boolean => useContext(scopeContext).current
