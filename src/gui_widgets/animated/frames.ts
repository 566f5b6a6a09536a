import type { Stop } from '@/platform/notifier'

const listeners = new Set<(now: number) => void>()
let running = false

function run(now: number): void {
  for (const listener of [...listeners]) if (listeners.has(listener)) listener(now)
  running = listeners.size > 0
  if (running) requestAnimationFrame(run)
}

/** Calls `listener` before every frame that the browser draws. All moving widgets share one loop. */
function onFrame(listener: (now: number) => void): Stop {
  listeners.add(listener)
  if (!running) requestAnimationFrame(run)
  running = true
  return () => {
    listeners.delete(listener)
  }
}

/** A frame that comes later than this, after a stall or in a page that was hidden, counts as one of this length. */
const longestStepMs = 250

/** Calls `listener` before every frame with the time that passed since the one before. */
export function onStep(listener: (elapsedMs: number) => void): Stop {
  let last: number | undefined
  return onFrame((now) => {
    const step = last === undefined ? 0 : Math.min(now - last, longestStepMs)
    last = now
    listener(step)
  })
}
