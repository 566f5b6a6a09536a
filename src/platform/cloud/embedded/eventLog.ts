import type { AnalyticsSink, CrashReports } from '@/platform/cloud/cloud'

const sendAfterMs = 5000
const mostWaiting = 500

const sinkNames: AnalyticsSink['name'][] = [
  'AnalyticsDummy',
  'AnalyticsGoogle',
  'AnalyticsFacebook',
  'AnalyticsAdjust',
  'AnalyticsPostHog',
]

/** Collects what sinks and crash reports say and sends it in bundles; offline the newest wait for the next one. */
export class EventLog {
  readonly #send: (events: object[]) => Promise<void>
  #waiting: object[] = []
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(send: (events: object[]) => Promise<void>) {
    this.#send = send
  }

  write(event: object): void {
    this.#waiting.push({ ...event, ms: Date.now() })
    this.#waiting.splice(0, this.#waiting.length - mostWaiting)
    this.#timer ??= setTimeout(() => void this.flush(), sendAfterMs)
  }

  async flush(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    const events = this.#waiting
    this.#waiting = []
    if (!events.length) return
    await this.#send(events).catch(() => {
      this.#waiting.unshift(...events)
      this.#waiting.splice(0, this.#waiting.length - mostWaiting)
    })
  }
}

/** There is one log for all of them: each entry names its sink. */
export function analyticsSinks(log: EventLog, installationId: string): AnalyticsSink[] {
  return sinkNames.map((name) => {
    let allowed = true
    const write = (entry: object) => {
      if (allowed) log.write({ sink: name, ...entry })
    }
    return {
      name,
      ids: { appInstanceId: installationId, anonymousId: installationId },
      start: async () => true,
      event: (event, parameters) => write({ event, parameters }),
      screen: (screen) => write({ screen }),
      property: (property, value) => write({ property, value }),
      user: (user) => write({ user }),
      consent(granted) {
        allowed = granted
      },
    }
  })
}

export function crashReports(log: EventLog): CrashReports {
  const keys: Record<string, string> = {}
  const lines: string[] = []
  return {
    log(text) {
      lines.push(text)
      if (lines.length > 50) lines.shift()
    },
    record(error, fatal) {
      const text = error instanceof Error ? (error.stack ?? String(error)) : String(error)
      log.write({ crash: text, fatal, keys: { ...keys }, lines: [...lines] })
      if (fatal) void log.flush()
    },
    key(name, value) {
      keys[name] = value
    },
    user(uid) {
      keys.user = uid ?? ''
    },
  }
}
