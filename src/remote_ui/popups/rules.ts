/*
 * Turns the JSON text of a popup rule file into typed, read-only rules and refuses what it cannot
 * understand. The file parser hands each entry to the rule parser, which in turn reads the
 * conditions and the frequency limits. Every format defect is thrown as one private error class,
 * and the loop over the entries catches it, so one bad rule does not cost the others. Null counts
 * as absent throughout the optional fields.
 */
import { isJsonObject, type JsonObject } from '@/app/json'
import { languageOf } from '@/l10n/languages'
import { parseVersionParts } from '@/remote_ui/packages/version'

/** Numbers or dates between two bounds, both included; an absent bound is open. */
interface Range {
  readonly min?: number
  readonly max?: number
}

/** When a rule holds. An absent condition tests nothing. */
export interface PopupConditions {
  /**
   * Bounds stay as version text; parsing only proves that they can be read as versions.
   */
  readonly appVersion?: { readonly min?: string; readonly max?: string }
  readonly platforms?: readonly string[]
  /**
   * Comes from the file's "locales" key, each entry reduced by `languageOf`.
   */
  readonly languages?: readonly string[]
  readonly runCount?: Range
  readonly installAgeDays?: Range
  /** Milliseconds since the epoch. */
  readonly dates?: Range
}

export interface PopupFrequency {
  readonly once: boolean
  readonly cooldownDays?: number
  readonly perDay?: number
}

/** Shows a popup at a moment of the app's life: its slot. */
export interface PopupRule {
  /**
   * Unique within a file. The frequency check and the record of a showing both go by it.
   */
  readonly id: string
  readonly popup: string
  readonly slot: string
  readonly enabled: boolean
  /**
   * The highest wins, and among equals the earlier rule in the file. Negative numbers and
   * fractions are allowed; 0 when absent.
   */
  readonly priority: number
  readonly args: JsonObject
  readonly when: PopupConditions
  readonly frequency: PopupFrequency
}

export interface PopupRuleFile {
  readonly enabled: boolean
  readonly rules: readonly PopupRule[]
}

/**
 * Marks a defect of the data, so that the loop over the rules can tell it from a failure of the
 * code.
 */
class RuleFormatError extends Error {}

/**
 * Callers write `return fail(...)` where a type must be narrowed: the compiler does not treat a
 * bare call of this constant as the end of the flow.
 */
const fail = (message: string): never => {
  throw new RuleFormatError(message)
}

/** Reads a rule file. A defect of a rule costs only that rule, a defect of the document all of it. */
export function parsePopupRuleFile(text: string, onIgnored: (error: RuleFormatError) => void): PopupRuleFile {
  // A syntax error leaves here as it is, and the caller then turns to its next source.
  const file: unknown = JSON.parse(text)
  if (!isJsonObject(file)) return fail('the rule file is not an object')
  const enabled = file.enabled ?? true
  const entries = file.rules ?? []
  if (typeof enabled !== 'boolean') return fail('the rule file "enabled" is not a bool')
  if (!Array.isArray(entries)) return fail('the rule file "rules" is not a list')
  const rules: PopupRule[] = []
  for (const entry of entries) {
    try {
      const rule = parsePopupRule(entry)
      // Compares only with rules already accepted, so the id of a refused rule stays free for a
      // later one. It stands inside the `try` so that a repeat is reported like other defects.
      if (rules.some((one) => one.id === rule.id)) fail(`rule id "${rule.id}" repeats an earlier rule`)
      rules.push(rule)
    } catch (error) {
      if (!(error instanceof RuleFormatError)) throw error
      onIgnored(error)
    }
  }
  return { enabled, rules }
}

const plainSlots = ['app_open', 'after_update', 'after_save', 'after_share', 'job_done']

/**
 * Prefixes are case-sensitive and need at least one character after the colon, with no whitespace:
 * "screen:home" passes, "Screen:home" and "screen:" do not.
 */
const isKnownPopupSlot = (slot: string): boolean => plainSlots.includes(slot) || /^(screen|event):\S+$/.test(slot)

/**
 * Stops at the first defect, so the order of the checks decides which one is reported. Unknown
 * keys of the rule itself are ignored, whereas those in "when" and "frequency" refuse it.
 */
export function parsePopupRule(value: unknown): PopupRule {
  if (!isJsonObject(value)) return fail('rule is not an object')
  const text = (key: string): string => {
    const given = value[key]
    return typeof given === 'string' && given !== '' ? given : fail(`rule "${key}" is not a non-empty string`)
  }
  const slot = text('slot')
  if (!isKnownPopupSlot(slot)) fail(`rule slot "${slot}" is unknown`)
  const enabled = value.enabled ?? true
  const priority = value.priority ?? 0
  const args = value.args ?? {}
  if (typeof enabled !== 'boolean') return fail('rule "enabled" is not a bool')
  if (typeof priority !== 'number') return fail('rule "priority" is not a number')
  if (!isJsonObject(args) || Object.values(args).includes(null)) return fail('rule "args" is not an object of values')
  return {
    id: text('id'),
    popup: text('popup'),
    slot,
    enabled,
    priority,
    args,
    when: parsePopupConditions(value.when),
    frequency: parsePopupFrequency(value.frequency),
  }
}

const unknownKeys = (map: JsonObject, known: readonly string[]): string =>
  Object.keys(map)
    .filter((key) => !known.includes(key))
    .join(', ')

const conditionKeys = ['appVersion', 'platforms', 'locales', 'runCount', 'installAgeDays', 'dates']

/**
 * An unknown condition refuses the rule; dropping it would show the popup to people whom the rule
 * meant to leave out.
 */
export function parsePopupConditions(value: unknown): PopupConditions {
  if (value === undefined || value === null) return {}
  if (!isJsonObject(value)) return fail('"when" is not an object')
  const unknown = unknownKeys(value, conditionKeys)
  if (unknown) fail(`"when" has conditions this app cannot evaluate: ${unknown}`)

  /** The bounds of a condition, each read by `read`; an absent one stays absent. */
  function bounds<T, L extends string, H extends string>(
    name: string,
    [low, high]: readonly [L, H],
    read: (given: unknown, label: string) => T,
  ): { [key in L | H]?: T } | undefined {
    // The cast is needed because a hoisted function declaration does not keep the narrowing of
    // `value` done above it.
    const own = (value as JsonObject)[name]
    if (own === undefined || own === null) return undefined
    if (!isJsonObject(own)) return fail(`"when.${name}" is not an object`)
    const others = unknownKeys(own, [low, high])
    if (others) fail(`"when.${name}" has unknown keys: ${others}`)
    // Null bounds drop out before `read` sees them: { min: 3, max: null } becomes { min: 3 }.
    const found = ([low, high] as const)
      .filter((bound) => (own[bound] ?? null) !== null)
      .map((bound) => [bound, read(own[bound], `"when.${name}.${bound}"`)])
    return Object.fromEntries(found)
  }
  const texts = (name: string): string[] | undefined => {
    const list = value[name] ?? undefined
    if (list === undefined) return undefined
    return isTextList(list) ? list : fail(`"when.${name}" is not a list of strings`)
  }

  const appVersion = bounds('appVersion', ['min', 'max'], versionText)
  // The file says from and to; they become min and max below, so that dates share the shape of the
  // other ranges.
  const dates = bounds('dates', ['from', 'to'], instant)
  return {
    appVersion,
    platforms: texts('platforms'),
    languages: texts('locales')?.map(languageOf),
    runCount: bounds('runCount', ['min', 'max'], wholeNumber),
    installAgeDays: bounds('installAgeDays', ['min', 'max'], wholeNumber),
    dates: dates && { min: dates.from, max: dates.to },
  }
}

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((one) => typeof one === 'string')

const versionText = (given: unknown, label: string): string =>
  typeof given === 'string' && parseVersionParts(given) ? given : fail(`${label} is not a version: ${given}`)

/**
 * Refuses numeric strings such as "3" as well as fractions; negative integers pass.
 */
const wholeNumber = (given: unknown, label: string): number =>
  Number.isInteger(given) ? (given as number) : fail(`${label} is not a whole number`)

const isoDate = /^\d{4}-\d\d-\d\d([T ]\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d)?)?$/i

/** A date without a zone means UTC, so that a rule starts everywhere at once. */
function instant(given: unknown, label: string): number {
  // Only the ISO shape goes on to `Date.parse`, whose reading of other text varies between
  // engines. The pattern does not check ranges: month 13 gets through it and fails as NaN below.
  const text = typeof given === 'string' && isoDate.test(given) ? given.replace(' ', 'T') : ''
  // `Date.parse` takes a bare date as UTC but a zoneless date with a time as local, hence the
  // added Z. A bare date means its first instant, so a `to` of 2025-06-01 ends as that day begins.
  const time = Date.parse(/T.*(Z|[+-]\d\d:?\d\d)$/i.test(text) || !text.includes('T') ? text : `${text}Z`)
  return Number.isNaN(time) ? fail(`${label} is not an ISO-8601 date: ${given}`) : time
}

function parsePopupFrequency(value: unknown): PopupFrequency {
  if (value === undefined || value === null) return { once: false }
  if (!isJsonObject(value)) return fail('"frequency" is not an object')
  const unknown = unknownKeys(value, ['once', 'cooldownDays', 'perDay'])
  if (unknown) fail(`"frequency" has limits this app cannot apply: ${unknown}`)
  const once = value.once ?? false
  const cooldownDays = value.cooldownDays ?? undefined
  const perDay = value.perDay ?? undefined
  if (typeof once !== 'boolean') return fail('"frequency.once" is not a bool')
  if (cooldownDays !== undefined && !(typeof cooldownDays === 'number' && cooldownDays >= 0))
    return fail('"frequency.cooldownDays" is not a number >= 0')
  // Zero is refused here, while a cooldown may be zero or a fraction of a day.
  if (perDay !== undefined && !(Number.isInteger(perDay) && (perDay as number) >= 1))
    return fail('"frequency.perDay" is not a whole number >= 1')
  return { once, cooldownDays, perDay: perDay as number | undefined }
}
