import { useEffect, useState } from 'react'

/** What comes sooner needs no words. */
const quickMs = 250
/** Code that has arrived may ask for more. */
const lingerMs = 500

/** A browser that does not know such a link would never tell that it is there. */
const isLoaded = ({ rel, relList }: HTMLLinkElement): boolean =>
  /^(modulepreload|stylesheet)$/.test(rel) && relList.supports(rel)

/**
 * Whether a tap is still without an answer because the code for that has to be loaded. For each file that is asked for in
 * this way, the build puts a link into the head of the page.
 */
export function useLoadsCode(): boolean {
  const [loads, setLoads] = useState(false)
  useEffect(() => {
    const links = new Set<EventTarget | null>()
    let timer: ReturnType<typeof setTimeout> | undefined
    let shows = false
    const show = (next: boolean) => {
      clearTimeout(timer)
      if (next === shows) return
      const change = () => {
        shows = next
        setLoads(next)
      }
      timer = setTimeout(change, next ? quickMs : lingerMs)
    }
    const observer = new MutationObserver((changes) => {
      // What loads by itself keeps nobody waiting.
      if (!shows && !links.size && !navigator.userActivation?.isActive) return
      const before = links.size
      for (const link of changes.flatMap(({ addedNodes }) => [...addedNodes]))
        if (link instanceof HTMLLinkElement && isLoaded(link)) links.add(link)
      if (!before && links.size) show(true)
    })
    const ended = ({ target }: Event) => {
      if (links.delete(target) && !links.size) show(false)
    }
    const { head } = document
    observer.observe(head, { childList: true })
    for (const end of ['load', 'error']) head.addEventListener(end, ended, true)
    return () => {
      observer.disconnect()
      clearTimeout(timer)
      for (const end of ['load', 'error']) head.removeEventListener(end, ended, true)
    }
  }, [])
  return loads
}
