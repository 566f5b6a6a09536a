/*
 * Decides whether a popup rule may fire, from two independent sides. conditionsHold compares the
 * rule with facts about the app and device and touches no storage. frequencyAllows reads the
 * counters kept under the rule's id, and recordRuleShown advances them after a show; without that
 * second call the limits would not take effect.
 */
import type { TimedPrefsCache } from '@/app/storage/timedPrefsCache'
import { isOlderVersion, parseVersionParts } from '@/remote_ui/packages/version'
import type { PopupConditions, PopupFrequency } from '@/remote_ui/popups/rules'

/** What rules are judged against. */
export interface PopupJudgeContext {
  readonly appVersion: string | null
  readonly platform: string
  readonly language: string
  readonly runCount: number
  readonly installAgeDays: number
  readonly now: Date
}

/**
 * Both ends belong to the range, and a missing end or a missing range sets no limit.
 */
const within = (value: number, range: { min?: number; max?: number } = {}): boolean =>
  value >= (range.min ?? -Infinity) && value <= (range.max ?? Infinity)

export function conditionsHold(when: PopupConditions, context: PopupJudgeContext): boolean {
  return (
    versionFits(when.appVersion, context.appVersion) &&
    (when.platforms?.includes(context.platform) ?? true) &&
    (when.languages?.includes(context.language) ?? true) &&
    within(context.runCount, when.runCount) &&
    within(context.installAgeDays, when.installAgeDays) &&
    within(context.now.getTime(), when.dates)
  )
}

/** A maximum without a build number admits every build of that version. An unknown version fits no bound. */
function versionFits(bounds: PopupConditions['appVersion'], version: string | null): boolean {
  const { min, max } = bounds ?? {}
  if (min === undefined && max === undefined) return true
  if (version === null || !parseVersionParts(version)) return false
  if (min !== undefined && isOlderVersion(version, min)) return false
  // With a maximum of "2.14.1", version "2.14.1+310" is compared as "2.14.1" and fits. With
  // "2.14.1+300" the build stays in, 300 is below 310, and it does not fit.
  return max === undefined || !isOlderVersion(max, max.includes('+') ? version : version.split('+')[0]!)
}

/** When a rule's popup was shown. The local day is written without leading zeros. */
interface PopupRuleCounters {
  count: number
  last?: number
  day?: string
  /**
   * Belongs to the stored day alone; on another day it counts as nothing.
   */
  dayCount: number
}

const dayKey = (date: Date): string => `${date.getFullYear()}-${date.getMonth() + 1}-${date.getDate()}`
const minute = 60_000
const minutesOfDay = 1440

async function readRuleCounters(store: TimedPrefsCache, ruleId: string): Promise<PopupRuleCounters> {
  // A rule without stored counters starts from zero, but damaged ones throw, so that a popup meant
  // to show once is not shown again by mistake.
  const stored = (await store.readStoredValue(ruleId, 'json')) ?? {}
  const { count = 0, last, day, dayCount = 0 } = stored as Partial<PopupRuleCounters>
  const isSound =
    Number.isInteger(count) &&
    Number.isInteger(dayCount) &&
    (last === undefined || Number.isInteger(last)) &&
    (day === undefined || typeof day === 'string')
  if (!isSound) throw new Error(`The counters of the popup rule "${ruleId}" are damaged`)
  return { count, last, day, dayCount }
}

export async function frequencyAllows(
  store: TimedPrefsCache,
  ruleId: string,
  { once, cooldownDays, perDay }: PopupFrequency,
  now: Date,
): Promise<boolean> {
  const { count, last, day, dayCount } = await readRuleCounters(store, ruleId)
  if (once && count > 0) return false
  if (cooldownDays !== undefined && last !== undefined) {
    // Fractions of a day are allowed and rounded to whole minutes: 0.5 becomes 720 minutes, or
    // 43,200,000 ms. The popup may show again from the exact end of that span.
    const cooldown = Math.round(cooldownDays * minutesOfDay) * minute
    if (now.getTime() < last + cooldown) return false
  }
  return perDay === undefined || day !== dayKey(now) || dayCount < perDay
}

export async function recordRuleShown(store: TimedPrefsCache, ruleId: string, now: Date): Promise<void> {
  const { count, day, dayCount } = await readRuleCounters(store, ruleId)
  const today = dayKey(now)
  // With count 3 and dayCount 2 from yesterday, a show today stores 4 and 1; a second one today
  // stores 5 and 2.
  await store.writeStored(ruleId, {
    count: count + 1,
    last: now.getTime(),
    day: today,
    dayCount: day === today ? dayCount + 1 : 1,
  })
}
