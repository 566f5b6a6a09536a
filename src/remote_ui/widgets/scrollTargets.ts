import { service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { scrollBehavior } from '@/gui_widgets/animated/clock'

/** The places of the shown layouts that can be scrolled to, by their ids. */
export const scrollTargets = service(() => new Map<string, HTMLElement>())

export function revealScrollTarget(id: string): void {
  const target = scrollTargets().get(id)
  if (target) target.scrollIntoView({ behavior: scrollBehavior(), block: 'start' })
  else logWarning(`rfw page has no scroll target "${id}" to reveal`)
}
