/*
 * Loads the catalogues of the given categories side by side and hands them to React as one map by
 * category. One failed load fails the whole map, which the hook turns into null.
 */
import { useState } from 'react'
import type { Catalogues } from '@/funnel_stylmo/editor/picking'
import { loadStyleCatalogue } from '@/funnel_stylmo/looks/catalogue'
import { type LookCategory, lookCategories } from '@/funnel_stylmo/looks/look'
import { useLoaded } from '@/gui_widgets/useLoaded'

export const loadCatalogues = async (categories: readonly LookCategory[] = lookCategories): Promise<Catalogues> =>
  new Map(await Promise.all(categories.map(async (name) => [name, await loadStyleCatalogue(name)] as const)))

/** Everything that can be tried on; null after a failure, when `again` asks anew. */
export function useCatalogues(): { catalogues: Catalogues | null | undefined; again: () => void } {
  // Only a trigger: raising it changes the dependency below, which starts the load anew.
  const [tries, setTries] = useState(0)
  const catalogues = useLoaded(() => loadCatalogues().catch(() => null), [tries])
  return { catalogues, again: () => setTries((count) => count + 1) }
}
