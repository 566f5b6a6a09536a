import { useEffect, useState } from 'react'

/** The time in milliseconds, anew every second while `runs`. */
export function useSeconds(runs = true): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!runs) return
    setNow(Date.now())
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [runs])
  return now
}
