import type { Notice, Notices } from '@/platform/notices'
import { clamp } from '@/platform/numbers'
import type { Preferences } from '@/platform/preferences'

const laterKey = 'laterNotices'
/** Timers hold no more than 24 days, and a sleeping device stops them. */
const longestWaitMs = 60 * 60 * 1000

/** Notifications of the system, shown by the service worker, so that a tap works after the page is gone. */
export function openNotices(
  preferences: Preferences,
  registration: Promise<ServiceWorkerRegistration | null>,
): Notices {
  const timers = new Map<string, ReturnType<typeof setTimeout>>()

  const later = (): Notice[] => {
    const stored = preferences.get(laterKey)
    return Array.isArray(stored) ? stored.map((text) => JSON.parse(text) as Notice) : []
  }
  const forget = (id: string): boolean => {
    const notices = later()
    const others = notices.filter((notice) => notice.id !== id)
    clearTimeout(timers.get(id))
    if (others.length)
      preferences.set(
        laterKey,
        others.map((notice) => JSON.stringify(notice)),
      )
    else preferences.remove(laterKey)
    return others.length < notices.length
  }
  const showNow = async ({ id, title, body, link, image, quiet }: Notice): Promise<boolean> => {
    const worker = await registration
    if (!worker || Notification.permission !== 'granted') return false
    const options: NotificationOptions & { image?: string; renotify: boolean } = {
      body,
      image,
      tag: id,
      silent: quiet ?? false,
      renotify: !quiet,
      icon: '/assets/icons/appIcon192.png',
      data: { link },
    }
    await worker.showNotification(title, options)
    return true
  }
  const schedule = (notice: Notice) => {
    const left = notice.atMs! - Date.now()
    const due = () => {
      if (Date.now() < notice.atMs!) schedule(notice)
      // Each open page has a timer; the first one takes the notice.
      else if (forget(notice.id)) void showNow(notice)
    }
    timers.set(notice.id, setTimeout(due, clamp(left, 0, longestWaitMs)))
  }
  for (const notice of later()) schedule(notice)

  return {
    async show(notice) {
      forget(notice.id)
      if (!notice.atMs || notice.atMs <= Date.now()) return showNow(notice)
      preferences.set(
        laterKey,
        [...later(), notice].map((one) => JSON.stringify(one)),
      )
      schedule(notice)
      return true
    },
    async cancel(id) {
      forget(id)
      const worker = await registration
      for (const notification of (await worker?.getNotifications({ tag: id })) ?? []) notification.close()
    },
  }
}

/** Before each try to get the worker. */
const pausesMs = [0, 10_000, 60_000]

/** Behind the first page: storing the app for offline use competes with nothing that a person waits for. */
export async function registerServiceWorker(): Promise<ServiceWorkerRegistration | null> {
  if (!navigator.serviceWorker) return null
  if (document.readyState !== 'complete')
    await new Promise((resolve) => addEventListener('load', resolve, { once: true }))
  if (!navigator.serviceWorker.controller) {
    navigator.serviceWorker.addEventListener('controllerchange', askAgain, { once: true })
    await untilNothingLoads()
  }
  for (const pauseMs of pausesMs) {
    if (pauseMs) await new Promise((resolve) => setTimeout(resolve, pauseMs))
    try {
      await navigator.serviceWorker.register(`${import.meta.env.BASE_URL}service-worker.js`)
      return await navigator.serviceWorker.ready
    } catch (error) {
      // Refused in private windows: the app works, without notices and offline start.
      // With a TypeError the line broke.
      if (!(error instanceof TypeError)) break
    }
  }
  return null
}

/** What the worker stores ahead must not take a slow line from the first pages. */
function untilNothingLoads(): Promise<void> {
  const [quietMs, longestMs] = [3000, 30_000]
  return new Promise((resolve) => {
    const end = () => {
      observer.disconnect()
      clearTimeout(quiet)
      clearTimeout(longest)
      resolve()
    }
    let quiet = setTimeout(end, quietMs)
    const longest = setTimeout(end, longestMs)
    const observer = new PerformanceObserver(() => {
      clearTimeout(quiet)
      quiet = setTimeout(end, quietMs)
    })
    observer.observe({ type: 'resource' })
  })
}

/** The first visit has its pictures before the worker is there. Asked for again, they are kept for a start without a connection. */
function askAgain(): void {
  for (const { name, initiatorType } of performance.getEntriesByType('resource') as PerformanceResourceTiming[])
    if (['img', 'css'].includes(initiatorType) && name.startsWith(location.origin))
      void fetch(name, { priority: 'low' }).catch(() => {})
}
