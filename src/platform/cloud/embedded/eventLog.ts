/*
 * Gathers analytics and crash reports in one waiting list and hands them over in bundles. Each
 * sink filters by what its receiver takes and by consent, then calls `write`, which merges the
 * same event from several sinks into one entry. A bundle leaves five seconds after the first
 * entry, or sooner when somebody calls `flush`.
 */
import type { AnalyticsSink, CrashReports } from '@/platform/cloud/cloud'

const sendAfterMs = 5000
const mostWaiting = 500

/** What the attribution service is told; everything else is none of its business. */
const attributionEvents = new Set(
  `app_share avatar_create camera_select discover_button discover_select editor_select ianim_view image_save image_share
  img_gen_select photoshoot_create rate_given select_photo try_feature tutorial_abandoned tutorial_end view_item_list
  screen_avatars screen_background screen_backgroundErase screen_beautify screen_colorize screen_colorsBend screen_dress
  screen_editPaint screen_editor screen_enhance screen_eye screen_faceBlur screen_faceSwap screen_filters screen_geometry
  screen_glass screen_hairVariant screen_inpaint screen_inpaintOverlays screen_lighting screen_makeUp screen_movePaint
  screen_muscle screen_outPaint screen_parallax screen_photoshoot screen_sculpt screen_skyPaint screen_teethWhiten
  screen_tune`.split(/\s+/),
)

type Taken = 'event' | 'screen' | 'property' | 'user' | 'signOut'
/** The receivers whose services have no keys here. All write into one log, each what its service would take. */
const receivers: readonly (readonly [name: AnalyticsSink['name'], takes: readonly Taken[]])[] = [
  ['AnalyticsGoogle', ['event', 'screen', 'property', 'user']],
  ['AnalyticsFacebook', ['event', 'user']],
  ['AnalyticsAdjust', ['event', 'user', 'signOut']],
  ['AnalyticsPostHog', ['user', 'signOut']],
]

interface Entry {
  /** What says the same is one entry, whoever tells it. */
  readonly text: string
  /**
   * The moment of the first telling; a sink that joins later does not change it.
   */
  readonly ms: number
  /** Who took it; a crash has nobody. */
  readonly sinks: string[]
}

/** Collects what sinks and crash reports say and sends it in bundles; offline the newest wait for the next one. */
export class EventLog {
  readonly #send: (events: object[]) => Promise<void>
  #waiting: Entry[] = []
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(send: (events: object[]) => Promise<void>) {
    this.#send = send
  }

  write(event: object, sink?: string): void {
    const text = JSON.stringify(event)
    // A sink that is already listed does not join again, so an event that really happens twice
    // stays two entries. Crashes name no sink and are never merged.
    const same = sink && this.#waiting.find((one) => one.text === text && !one.sinks.includes(sink))
    if (same) same.sinks.push(sink)
    else this.#waiting.push({ text, ms: Date.now(), sinks: sink ? [sink] : [] })
    // Drops the oldest beyond 500: with 501 waiting one goes, while with 3 the count is -497,
    // which `splice` takes as 0.
    this.#waiting.splice(0, this.#waiting.length - mostWaiting)
    // A running timer is kept, so a steady stream of events cannot put off the sending.
    this.#timer ??= setTimeout(() => void this.flush(), sendAfterMs)
  }

  async flush(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    const entries = this.#waiting
    // Emptied before the sending is awaited, so what is written meanwhile starts a new list and is
    // not sent twice.
    this.#waiting = []
    if (!entries.length) return
    const events = entries.map(({ text, ms, sinks }) => ({ ...JSON.parse(text), ms, ...(sinks.length && { sinks }) }))
    await this.#send(events).catch(() => {
      // Back in front of what came meanwhile, which keeps the order and lets the cut below hit the
      // oldest. No timer is set here: the next `write` or `flush` tries again.
      this.#waiting.unshift(...entries)
      this.#waiting.splice(0, this.#waiting.length - mostWaiting)
    })
  }
}

export const analyticsSinks = (log: EventLog, installationId: string): AnalyticsSink[] =>
  receivers.map(([name, takes]) => {
    const ids: Record<string, string> = name === 'AnalyticsGoogle' ? { appInstanceId: installationId } : {}
    let allowed = true
    const write = (kind: Taken, entry: object) => {
      if (allowed && takes.includes(kind)) log.write(entry, name)
    }
    return {
      name,
      ids,
      start: async () => true,
      event(event, parameters) {
        if (name !== 'AnalyticsAdjust' || attributionEvents.has(event)) write('event', { event, parameters })
      },
      screen: (screen) => write('screen', { screen }),
      property: (property, value) => write('property', { property, value }),
      // No user counts as `signOut`, which only some receivers take; for the others nothing is
      // written.
      user: (user) => write(user ? 'user' : 'signOut', { user }),
      consent(granted) {
        allowed = granted
      },
    }
  })

/**
 * Keeps the keys and the last 50 lines as context and puts a copy into each crash. They are not
 * cleared by a report, so the next one carries them too.
 */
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
      // A fatal error may end the page before the timer fires.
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
