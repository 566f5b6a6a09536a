import { useState } from 'react'
import type { JobKind } from '@/app/jobKind'
import { useValue, type Value } from '@/platform/notifier'

/** What the shared parts of an editor know of it: the open tool, and what can become of what that has tried. */
export interface ToolSession<Change = never> {
  readonly state: Value<{
    readonly tool: {
      readonly kind: JobKind
      /** Whether something shows that only a confirm keeps. */
      readonly previews: boolean
    } | null
  }>
  /** Shows what a change would make; null takes it back. */
  preview(change: Change | null): void
  /** Keeps what the tool has made, and closes it. */
  confirm(): Promise<void>
  /** Closes the tool, and all is as before. */
  abort(): Promise<void>
}

/** A value that the open tool tries. It begins with what there is, and an undo brings that back. */
export function useTried<T>(session: ToolSession, there: T): [value: T, setTried: (next: T) => void] {
  const { tool } = useValue(session.state)
  const [tried, setTried] = useState(there)
  return [tool?.previews ? tried : there, setTried]
}

/** What escape does to the open tool. Answers whether there was one. */
export function dismissTool(session: ToolSession): boolean {
  if (!session.state.value.tool) return false
  void session.abort()
  return true
}
