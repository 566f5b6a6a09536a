import { environment, service } from '@/app/environment'
import { mergeEventContext } from '@/app/logging/eventContext'
import { logError, logInfo, logWarning } from '@/app/logging/log'
import { maskSecrets } from '@/app/logging/secrets'
import type { AnalyticsSink } from '@/platform/cloud/cloud'

export type EventParameters = Readonly<Record<string, unknown>>

/** Listens to every event ("event:name") and screen ("screen:name"): the rules of remote popups do. */
type SlotListener = (slot: string, parameters: EventParameters) => void

interface Receiver {
  sink: AnalyticsSink
  state: 'waiting' | 'active' | 'off'
  /** Events that came before the receiver was ready. */
  waiting: (() => void)[]
}

/** More than a start logs: whoever never answers the cookie question costs no memory. */
const mostEarly = 500

/** Hands what people do to every receiver. Each starts on its own; one that fails does not touch the others. */
class AnalyticsFacade {
  #receivers: Receiver[] = []
  /** Events from before the receivers; null once these have them, or may not get them. */
  #early: ((sink: AnalyticsSink) => void)[] | null = []
  slotListener: SlotListener | null = null

  get sinks(): readonly AnalyticsSink[] {
    return this.#receivers.map((one) => one.sink)
  }

  get activeSinks(): AnalyticsSink[] {
    return this.#receivers.filter((one) => one.state === 'active').map((one) => one.sink)
  }

  /** Without `real`, only the receiver that sends nothing anywhere starts. */
  async start(sinks: readonly AnalyticsSink[], real: boolean): Promise<void> {
    const early = this.#early ?? []
    this.#early = null
    this.#receivers = sinks.map((sink) => ({ sink, state: 'waiting', waiting: early.map((send) => () => send(sink)) }))
    await Promise.all(
      this.#receivers.map(async (receiver) => {
        const { name } = receiver.sink
        if (!real && name !== 'AnalyticsDummy') {
          logWarning(`Analytics inactive or under automation, skipping real provider init: ${name}`)
          this.#switchOff(receiver)
          return
        }
        logInfo(`Initializing analytics provider: ${name}`)
        try {
          const started = await receiver.sink.start()
          if (!started || receiver.state === 'off') return this.#switchOff(receiver)
          receiver.state = 'active'
          for (const send of receiver.waiting.splice(0)) send()
        } catch (error) {
          logError(`Failed to init: ${name}`, error)
          this.#switchOff(receiver)
        }
      }),
    )
  }

  /** Nobody hears of anything from now on, nor of what was still waiting. */
  stop(): void {
    this.#early = null
    for (const receiver of this.#receivers) this.#switchOff(receiver)
  }

  event(name: string, parameters: EventParameters = {}): void {
    const merged = plainValues(mergeEventContext(parameters))
    const send = (sink: AnalyticsSink) => guarded(`Failed to logEvent: ${name}`, () => sink.event(name, merged))
    if (this.#early && this.#early.length < mostEarly) this.#early.push(send)
    for (const receiver of this.#receivers) {
      if (receiver.state === 'active') send(receiver.sink)
      else if (receiver.state === 'waiting') receiver.waiting.push(() => send(receiver.sink))
    }
    this.#tellSlots(`event:${name}`, parameters)
  }

  screen(name: string): void {
    this.#tellSlots(`screen:${name}`, {})
    const context = plainValues(mergeEventContext({}))
    for (const sink of this.activeSinks)
      guarded(`Failed to logScreen: ${sink.name}`, () => {
        sink.event(`screen_${name}`, context)
        sink.screen(name)
      })
  }

  property(name: string, value: string): void {
    for (const sink of this.activeSinks) guarded(`Failed to setUserProperty: ${name}`, () => sink.property(name, value))
  }

  user(uid: string | null): void {
    for (const sink of this.activeSinks) guarded(`Failed to setUserId: ${sink.name}`, () => sink.user(uid))
  }

  #switchOff(receiver: Receiver): void {
    receiver.state = 'off'
    receiver.waiting = []
  }

  #tellSlots(slot: string, parameters: EventParameters): void {
    guarded(`UiSlots listener failed for slot ${slot}`, () => this.slotListener?.(slot, parameters))
  }
}

function guarded(message: string, step: () => void): void {
  try {
    step()
  } catch (error) {
    logError(message, error)
  }
}

function plainValues(parameters: EventParameters): Record<string, string | number> {
  const plain: Record<string, string | number> = {}
  for (const [key, value] of Object.entries(parameters)) {
    if (typeof value === 'number') plain[key] = value
    // An event's "code" names an error; the codes in links are masked where links are read.
    else if (typeof value === 'string') plain[key] = maskSecrets(value, key === 'code' ? '' : key)
    else {
      if (typeof value !== 'boolean')
        logWarning(`Invalid parameter value type: ${value} for key: ${key}. Converting to string.`)
      plain[key] = String(value)
    }
  }
  return plain
}

export const analytics = service(() => new AnalyticsFacade())

/** Events are never worth a failure: without an environment (a start that went wrong) they are dropped. */
const whenRunning = (step: (facade: AnalyticsFacade) => void): void => {
  try {
    environment()
  } catch {
    return
  }
  step(analytics())
}

export const logAnalyticsEvent = (name: string, parameters?: EventParameters): void =>
  whenRunning((facade) => facade.event(name, parameters))
export const logScreenView = (name: string): void => whenRunning((facade) => facade.screen(name))
export const setUserPropertyEverywhere = (name: string, value: string): void =>
  whenRunning((facade) => facade.property(name, value))

const eventName = /^[a-z0-9]{1,6}_[a-z0-9]{1,8}_([a-z0-9]{1,8})$/
const actions =
  'tap pick change skip confirm submit play gen create start done fail recv show download share save nav'.split(' ')
const reservedKeys = ['name', 'funnel', 'feat', 'flow', 'auth', 'orient', 'window']

/** Whether a remote layout may log an event of this name: prefix_object_action. */
export function isValidEventName(name: string): boolean {
  const action = eventName.exec(name)?.[1]
  return action !== undefined && name.length <= 30 && actions.includes(action)
}

/** Logs the event that a remote layout describes; others than its own plain parameters are left out. */
export function relayAnalyticsEvent(event: EventParameters): void {
  const { name } = event
  // The permission code logs "nd_notif_show" itself.
  if (typeof name !== 'string' || name === 'nd_notif_show' || !isValidEventName(name)) return
  logAnalyticsEvent(name, relayedEventParams(event))
}

function relayedEventParams(event: EventParameters): EventParameters {
  return Object.fromEntries(
    Object.entries(event).filter(
      ([key, value]) => !reservedKeys.includes(key) && (typeof value === 'string' || typeof value === 'number'),
    ),
  )
}
