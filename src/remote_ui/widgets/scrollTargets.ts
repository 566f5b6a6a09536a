import { service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { wait } from '@/app/logging/waits'
import { scrollBehavior } from '@/gui_widgets/animated/clock'

/** The places of the shown layouts that can be scrolled to, by their ids. */
export const scrollTargets = service(() => new Map<string, HTMLElement>())

/** Brings a place into view, also one that its layout has not drawn yet. */
export async function revealScrollTarget(id: string): Promise<void> {
  for (let tries = 0; tries < 30 && !scrollTargets().has(id); tries++) await wait(100)
  const target = scrollTargets().get(id)
  if (target) target.scrollIntoView({ behavior: scrollBehavior(), block: 'start' })
  else logWarning(`rfw page has no scroll target "${id}" to reveal`)
}
