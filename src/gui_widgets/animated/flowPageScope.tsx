import { createContext, type ReactNode, useContext } from 'react'

const currentContext = createContext(true)

interface FlowPageScopeProps {
  /** Whether this is the page that the person looks at. */
  current: boolean
  children: ReactNode
}

/** Tells everything inside whether its page is the current one: what moves waits for that, and stands still otherwise. */
export function FlowPageScope({ current, children }: FlowPageScopeProps) {
  const outer = useContext(currentContext)
  return <currentContext.Provider value={current && outer}>{children}</currentContext.Provider>
}

export const useIsCurrentFlowPage = (): boolean => useContext(currentContext)
