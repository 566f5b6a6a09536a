import { appRegistry } from '@/app/features'
import { eventContext, setCurrentFunnel } from '@/app/logging/eventContext'
import { navigator, type Route } from '@/app/routing/navigator'
import { pageIdForRoute } from '@/app/routing/pages'

/** From now on events and crash reports name the feature whose page is open. */
export function trackActiveFeature(): void {
  const track = (routes: readonly Route[]) => {
    const page = routes.findLast((route) => route.kind === 'page')
    const id = page ? pageIdForRoute(page.name) : null
    const feature = (id && appRegistry().pageOwners.get(id)) ?? null
    if (feature !== eventContext().funnel) setCurrentFunnel(feature)
  }
  navigator().routes.listen(track)
}
