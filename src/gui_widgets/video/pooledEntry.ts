import type { TimeoutRunner } from '@/app/logging/runner'
import { awaitRunnerResult } from '@/app/logging/waits'
import type { Player } from '@/platform/player'

export interface PooledPlayerEntry {
  readonly key: string
  player: Player | null
  /** Holders that acquired the player and have not released it. */
  refCount: number
  /** What each view that shows it last reported: 1 on the screen, 0 not. */
  readonly visibility: Map<object, number>
  createdAt: number
  /** The running creation; whoever asks meanwhile waits for it. */
  creator: TimeoutRunner<Player | null> | null
  disposer: TimeoutRunner | null
  /** Requests between two steps: they keep the player from being disposed. */
  readonly waiters: Set<object>
  disposed: boolean
  idleTimer: ReturnType<typeof setTimeout> | undefined
}

export const isLivePlayer = ({ player, disposer, disposed }: PooledPlayerEntry): boolean =>
  player !== null && disposer === null && !disposed

/** The end of a creation or disposal, however it ends. */
export async function ended<T>(runner: TimeoutRunner<T>): Promise<void> {
  await awaitRunnerResult(runner).catch(() => {})
}
