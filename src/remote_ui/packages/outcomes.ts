import { logAnalyticsEvent } from '@/app/logging/analytics'
import type { CopyFailureNote, ShownKind, SurfaceKind } from '@/remote_ui/packages/copies'
import { surfaceRegistry } from '@/remote_ui/packages/surfaces'

/** The result of one attempt to show a surface. */
export interface SurfaceOutcome {
  readonly kind: SurfaceKind
  /** The package, and the page or popup of it. */
  readonly design: string
  readonly screen: string
  readonly shown: ShownKind
  readonly notes: readonly CopyFailureNote[]
}

/**
 * Reports what a surface shows, once, and each failure on the way, once in a run. A refusal because something else was
 * on the screen counts every time. Answers whether there was anything to report.
 */
export function reportSurfaceOutcome(outcome: SurfaceOutcome): boolean {
  const { kind, design, screen, shown, notes } = outcome
  const registry = surfaceRegistry()
  const name = `${design}/${screen}`
  const isFirstShow = shown !== 'none' && !registry.shown.has(name)
  if (isFirstShow) registry.shown.add(name)
  const news = notes.filter(({ copy, reason }) => {
    if (reason === 'busy') return true
    const failure = `${name}/${copy}/${reason}`
    const isNew = !registry.failures.has(failure)
    registry.failures.add(failure)
    return isNew
  })
  if (isFirstShow) logAnalyticsEvent('rfw_surface_show', { kind, design, screen, shown })
  for (const { copy, reason, detail } of news)
    logAnalyticsEvent('rfw_surface_fail', { kind, design, screen, copy, reason, detail: detail.slice(0, 100), shown })
  return isFirstShow || news.length > 0
}
