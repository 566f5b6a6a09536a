import { useEffect, useState } from 'react'

/** Whether a result bar may offer its folder: only once `check` has said so. Another function asks anew. */
export function useFolderCheck(check?: () => Promise<boolean>): boolean {
  const [allowed, setAllowed] = useState(false)
  useEffect(() => {
    let current = true
    setAllowed(false)
    void check?.().then((answer) => {
      if (current) setAllowed(answer)
    })
    return () => {
      current = false
    }
  }, [check])
  return allowed
}
