/*
 * Gathers what the browser tells about itself and its page into the one object that `openDevice`
 * returns. The opening address is taken and the link listeners are set before the first await;
 * then come the facts, read once, and the watchers. Each watcher starts with the present state,
 * and DOM events then write new readings into it. Sounds share one audio context, made for the
 * first of them. The watchers leave their listeners on, so a second call would add a second set.
 */
import type { Device, Metrics } from '@/platform/device'
import { Notifier, type Stop, ValueNotifier } from '@/platform/notifier'
import { version } from '../../../package.json'

interface BrowserHints {
  brands: { brand: string; version: string }[]
  platform: string
  getHighEntropyValues(names: string[]): Promise<{ model?: string; platformVersion?: string }>
}
interface LaunchQueue {
  setConsumer(consumer: (launch: { targetURL?: string }) => void): void
}

export async function openDevice(): Promise<Device> {
  const links = new Notifier<string>()
  const firstLink = takeFirstLink()
  listenForLinks(links)
  return {
    app: {
      appName: 'Tavimo',
      packageName: import.meta.env.VITE_PACKAGE_ID ?? 'app.tavimo',
      version,
      buildNumber: import.meta.env.VITE_BUILD_NUMBER ?? '1',
      buildSignature: '',
    },
    facts: await readFacts(),
    metrics: watchMetrics(),
    lifecycle: watchLifecycle(),
    online: watchOnline(),
    reducedMotion: watchReducedMotion(),
    savesData,
    locales: navigator.languages.map((locale) => locale.replace(/^n[bn]\b/, 'no')),
    firstLink,
    links,
    // A function, since the zone can change while the app is open. `getTimezoneOffset` counts
    // westwards, so its sign is turned: two hours ahead of UTC it gives -120, and this gives 120.
    timeZone: () => ({
      id: Intl.DateTimeFormat().resolvedOptions().timeZone,
      offsetMinutes: -new Date().getTimezoneOffset(),
    }),
    lockOrientation(to) {
      const orientation = screen.orientation as ScreenOrientation & { lock?(to: string): Promise<void> }
      // Only an installed app may lock; anywhere else the refusal changes nothing.
      if (to === 'portrait') void orientation?.lock?.('portrait').catch(() => {})
      else orientation?.unlock?.()
    },
    // In milliseconds: 10 for `light`, 25 for any other strength.
    vibrate: (strength) => void navigator.vibrate?.(strength === 'light' ? 10 : 25),
    playSound,
    keepAwake,
    blockScreenshots: async () => false,
    showFirstFrame: () => document.getElementById('launch')?.remove(),
  }
}

/** The address that opened the app, unless it is the bare one. It leaves the address bar: a reload is no second tap. */
function takeFirstLink(): string | null {
  const { pathname, search, hash, href } = location
  if (pathname === import.meta.env.BASE_URL && !search && !hash) return null
  // `href` was read before this line changes `location`, so the caller still gets the full
  // address.
  history.replaceState(history.state, '', import.meta.env.BASE_URL)
  return href
}

function listenForLinks(links: Notifier<string>): void {
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (typeof data?.link === 'string') links.notify(data.link)
  })
  const { launchQueue } = globalThis as { launchQueue?: LaunchQueue }
  let first = true
  launchQueue?.setConsumer(({ targetURL }) => {
    // The first launch is the one that opened this page.
    if (!first && targetURL) links.notify(targetURL)
    // Stands outside the condition, so that a first launch without an address uses up the
    // exception, too.
    first = false
  })
}

async function readFacts(): Promise<Device['facts']> {
  // Automated browsers are no one's device: what they do is no traffic worth counting.
  const rest = { sdkLevel: null, physical: !navigator.webdriver }
  const { userAgentData: hints } = navigator as { userAgentData?: BrowserHints }
  if (hints) {
    // A refusal ends in empty strings: the platform then stands in for the model, and the release
    // stays empty.
    const { model, platformVersion } = await hints
      .getHighEntropyValues(['model', 'platformVersion'])
      .catch(() => ({ model: '', platformVersion: '' }))
    // Browsers mix a made-up name such as `Not A;Brand` among the real ones. The last of the
    // others counts.
    const brand = hints.brands.findLast(({ brand }) => !/not.?a.?brand/i.test(brand))?.brand ?? 'Browser'
    return { brand, model: model || hints.platform, release: platformVersion || '', ...rest }
  }
  const agent = navigator.userAgent
  // Firefox on iOS names Safari in its agent as well, so its own mark has to be looked for first.
  const brand = /Firefox|FxiOS/.test(agent) ? 'Firefox' : /Safari/.test(agent) ? 'Safari' : 'Browser'
  const [, model = 'Unknown'] = /(iPhone|iPad|Android|Macintosh|Windows|Linux)/.exec(agent) ?? []
  // From `Mac OS X 1_2_3` this takes `1_2_3`, which the return turns into `1.2.3`. Without such a
  // number the release is empty.
  const [, release = ''] = /(?:OS|Android|Windows NT)[ X]* ([\d._]+)/.exec(agent) ?? []
  return { brand, model, release: release.replaceAll('_', '.'), ...rest }
}

function watchMetrics(): Device['metrics'] {
  // Scripts have no direct way to ask for the safe area. CSS fills the padding of this unseen
  // element with it, and the computed style gives it back in pixels.
  const probe = document.createElement('div')
  probe.style.cssText =
    'position:fixed;visibility:hidden;padding:env(safe-area-inset-top) env(safe-area-inset-right) env(safe-area-inset-bottom) env(safe-area-inset-left)'
  document.documentElement.append(probe)
  const read = (): Metrics => {
    const style = getComputedStyle(probe)
    // With 800 pixels of page height, a visible part 500 high and moved down by 40 leaves 260 for
    // the keyboard. Without a visual viewport it counts as closed.
    const viewport = window.visualViewport
    // Pinching in shrinks the visible part as well; that is no keyboard.
    const covered = viewport && viewport.scale < 1.01 ? innerHeight - viewport.height - viewport.offsetTop : 0
    return {
      width: innerWidth,
      height: innerHeight,
      pixelRatio: devicePixelRatio,
      keyboard: Math.max(0, Math.round(covered)),
      safe: {
        top: Number.parseFloat(style.paddingTop),
        right: Number.parseFloat(style.paddingRight),
        bottom: Number.parseFloat(style.paddingBottom),
        left: Number.parseFloat(style.paddingLeft),
      },
    }
  }
  const metrics = new ValueNotifier(read())
  const update = () => {
    const next = read()
    // Each reading is a new object, so only the contents can tell whether anything changed. Both
    // have their keys in the same order, which makes the strings comparable.
    if (JSON.stringify(next) !== JSON.stringify(metrics.value)) metrics.value = next
  }
  addEventListener('resize', update)
  window.visualViewport?.addEventListener('resize', update)
  // Scrolling the visible part changes its `offsetTop`, which the keyboard height is reckoned
  // from.
  window.visualViewport?.addEventListener('scroll', update)
  return metrics
}

function watchLifecycle(): Device['lifecycle'] {
  // Not the focus: a permission question takes it and would close the camera that it is about.
  const visible = () => (document.visibilityState === 'visible' ? 'resumed' : 'hidden')
  const lifecycle = new ValueNotifier<'resumed' | 'hidden' | 'detached'>(visible())
  document.addEventListener('visibilitychange', () => {
    lifecycle.value = visible()
  })
  addEventListener('pagehide', () => {
    lifecycle.value = 'detached'
  })
  // A page can come back from the back/forward cache after `pagehide`. This takes `detached` back.
  addEventListener('pageshow', () => {
    lifecycle.value = visible()
  })
  return lifecycle
}

function watchOnline(): Device['online'] {
  const online = new ValueNotifier(navigator.onLine)
  for (const event of ['online', 'offline'])
    addEventListener(event, () => {
      // Offline is certain, but online says only that there is some network, not that a server can
      // be reached.
      online.value = navigator.onLine
    })
  return online
}

/** Not every browser tells. */
function savesData(): boolean {
  const { connection } = navigator as { connection?: { effectiveType?: string; saveData?: boolean } }
  // `slow-2g`, `2g` and `3g` count as saving, `4g` does not. Without `connection` the answer is
  // false.
  return connection?.saveData === true || /[23]g/.test(connection?.effectiveType ?? '')
}

function watchReducedMotion(): Device['reducedMotion'] {
  const query = matchMedia('(prefers-reduced-motion: reduce)')
  const reduced = new ValueNotifier(query.matches)
  query.addEventListener('change', () => {
    reduced.value = query.matches
  })
  return reduced
}

let speaker: AudioContext | null = null

function playSound(samples: Float32Array<ArrayBuffer>): void {
  speaker ??= new AudioContext({ latencyHint: 'interactive' })
  // Before the first touch a page is silent.
  void speaker.resume().catch(() => {})
  // The samples have to be mono at 44,100 a second: 4,410 of them last a tenth of a second. An
  // empty array throws here, since a buffer needs at least one sample.
  const buffer = speaker.createBuffer(1, samples.length, 44_100)
  buffer.copyToChannel(samples, 0)
  // A source node can be started only once, so each sound gets its own. Sounds that overlap are
  // mixed.
  const source = new AudioBufferSourceNode(speaker, { buffer })
  source.connect(speaker.destination)
  source.start()
}

/** Keeps the screen on. The browser drops the lock with every hidden page, so it is taken again on return. */
async function keepAwake(): Promise<Stop> {
  if (!navigator.wakeLock) return () => {}
  let wanted = true
  let lock: WakeLockSentinel | null = null
  const take = async () => {
    if (!wanted || document.visibilityState !== 'visible') return
    // A refused request leaves `lock` null; the next return to the page tries again.
    const taken = await navigator.wakeLock.request('screen').catch(() => null)
    // The caller may have stopped while the request was under way. A lock that comes after that is
    // given back at once, or nobody would ever release it.
    if (wanted) lock = taken
    else void taken?.release()
  }
  document.addEventListener('visibilitychange', take)
  await take()
  return () => {
    wanted = false
    document.removeEventListener('visibilitychange', take)
    void lock?.release()
  }
}
