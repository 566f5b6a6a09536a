import { platform, service } from '@/app/environment'
import { analytics } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import { milestones } from '@/app/milestones'
import { popupRulesStore } from '@/app/storage/timedPrefsCache'
import { activeLanguage, languageOf } from '@/l10n/languages'
import { readAppUsageCounters, readGateAppVersion } from '@/remote_ui/packages/appFacts'
import { bundledFolder, publishing, readPublishedText } from '@/remote_ui/packages/sources'
import { popupHooks } from '@/remote_ui/popups/hooks'
import { conditionsHold, frequencyAllows, type PopupJudgeContext, recordRuleShown } from '@/remote_ui/popups/judging'
import { mayShowPopupNow } from '@/remote_ui/popups/popupGate'
import { popupHost } from '@/remote_ui/popups/popupHost'
import { type PopupRule, type PopupRuleFile, parsePopupRuleFile } from '@/remote_ui/popups/rules'

const publishedRules = 'remote_ui/popups/popups.json'
const bundledRules = `${bundledFolder}popups.json`

const parse = (text: string): PopupRuleFile =>
  parsePopupRuleFile(text, (error) => logWarning(`popup rule ignored: ${error.message}`, error))

/** The published rules, else the bundled ones, else none. Never fails. */
async function loadPopupRuleFile(): Promise<PopupRuleFile> {
  try {
    if (publishing().possible) return parse(await readPublishedText(publishedRules))
  } catch (error) {
    logWarning('published popup rule file unusable; using the bundled one', error)
  }
  try {
    return parse(new TextDecoder().decode(await platform().files.read(bundledRules)))
  } catch (error) {
    logWarning('bundled popup rule file unusable; no popup rules apply', error)
    return { enabled: false, rules: [] }
  }
}

/** Slots that only the start of the app fires. */
const startSlots = ['app_open', 'after_update']

/** Turns moments of the app's life into at most one popup. An offer that comes at the wrong time is dropped. */
class PopupRuleEngine {
  #started = false
  #file: PopupRuleFile | null = null
  /** From an accepted offer to the end of its judging, and of the popup that it led to. */
  #busy = false

  /** Later calls do nothing. */
  start(): void {
    if (this.#started) return
    this.#started = true
    const loaded = loadPopupRuleFile().then((file) => {
      this.#file = file
    })
    analytics().slotListener = (slot) => {
      if (!startSlots.includes(slot)) this.firePopupTriggers([slot])
    }
    void this.#offerStart(loaded)
  }

  /** Offers the moments that these slots name. Cheap when no rule waits for them: every event comes through here. */
  firePopupTriggers(slots: readonly string[], appOpen = false): void {
    const file = this.#file
    if (this.#busy || popupHost().showing || !file?.enabled) return
    const rules = file.rules.filter((rule) => rule.enabled && slots.includes(rule.slot))
    if (!rules.length) return
    this.#busy = true
    afterNextFrame(async () => {
      try {
        await judgePopupRules(rules, appOpen)
      } catch (error) {
        logError(`popup rules failed judging ${slots.join(', ')}`, error)
      } finally {
        this.#busy = false
      }
    })
  }

  async #offerStart(loaded: Promise<void>): Promise<void> {
    const { pageHome, walkthrough, startupPrompts } = milestones()
    await pageHome.settled()
    await walkthrough.settled()
    await startupPrompts.settled()
    await loaded
    this.firePopupTriggers(popupHooks().isNewVersion() ? startSlots : ['app_open'], true)
  }
}

export const popupRuleEngine = service(() => new PopupRuleEngine())

/** Shows the popup of the best rule that holds: the highest priority, among equals the first. */
async function judgePopupRules(rules: readonly PopupRule[], appOpen: boolean): Promise<void> {
  const host = popupHost()
  if (!mayShowPopupNow(host.showing, appOpen)) return
  const now = new Date()
  const best = await bestRule(rules, judgeContext(now))
  if (!best || !mayShowPopupNow(host.showing, appOpen)) return
  await host.showPopup(best.popup, `rule:${best.id}`, {
    args: best.args,
    onWillShow: () => recordRuleShown(popupRulesStore(), best.id, now),
  })
}

async function bestRule(rules: readonly PopupRule[], context: PopupJudgeContext): Promise<PopupRule | null> {
  let best: PopupRule | null = null
  for (const rule of rules) {
    if (best && rule.priority <= best.priority) continue
    if (!conditionsHold(rule.when, context)) continue
    if (await frequencyAllows(popupRulesStore(), rule.id, rule.frequency, context.now)) best = rule
  }
  return best
}

const judgeContext = (now: Date): PopupJudgeContext => ({
  ...readAppUsageCounters(now),
  appVersion: readGateAppVersion(),
  platform: 'android', // published rules test for this word
  language: languageOf(activeLanguage.value),
  now,
})

// A hidden page draws no frames, but its timers run.
const afterNextFrame = (step: () => void): void => void setTimeout(step, 32)
