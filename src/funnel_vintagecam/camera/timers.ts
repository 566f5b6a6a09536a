import { useCallback, useEffect, useRef, useState } from 'react'
import { longestClipSec } from '@/funnel_vintagecam/camera/captureSettings'
import { useLatest } from '@/gui_widgets/animated/onScreen'

/** Counts down in whole seconds, then acts. */
export function useCountdown(act: () => void) {
  const [left, setLeft] = useState<number | null>(null)
  const latest = useLatest(act)
  useEffect(() => {
    if (left === null) return
    const timer = setTimeout(() => {
      if (left > 1) return setLeft(left - 1)
      setLeft(null)
      latest.current()
    }, 1000)
    return () => clearTimeout(timer)
  }, [left, latest])
  return { left, start: setLeft, cancel: useCallback(() => setLeft(null), []) }
}

/** A few words over the picture that go by themselves. */
export function useNotice() {
  const [text, setText] = useState<string | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const hide = useCallback(() => {
    clearTimeout(timer.current)
    setText(null)
  }, [])
  useEffect(() => () => clearTimeout(timer.current), [])
  const show = (next: string, ms: number) => {
    clearTimeout(timer.current)
    setText(next)
    timer.current = setTimeout(() => setText(null), ms)
  }
  return { text, show, hide }
}

/** How long the recording has run, in seconds; ends it when it is as long as it may be. */
export function useRecordingClock(runs: boolean, end: () => void): number {
  const [seconds, setSeconds] = useState(0)
  const latest = useLatest(end)
  useEffect(() => {
    setSeconds(0)
    if (!runs) return
    const start = performance.now()
    const timer = setInterval(() => {
      const now = (performance.now() - start) / 1000
      setSeconds(Math.min(now, longestClipSec))
      if (now < longestClipSec) return
      clearInterval(timer)
      latest.current()
    }, 200)
    return () => clearInterval(timer)
  }, [runs, latest])
  return seconds
}
