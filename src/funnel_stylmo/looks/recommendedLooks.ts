import type { Catalogues } from '@/funnel_stylmo/editor/picking'
import { selectionsOf } from '@/funnel_stylmo/editor/picking'
import { type EntrySelection, lookName, operationOf } from '@/funnel_stylmo/looks/look'
import type { SavedLook } from '@/funnel_stylmo/looks/savedLooks'
import type { TryOn } from '@/funnel_stylmo/tryOnState'

/** A cut and a colour that suit somebody, as their photo was measured. */
export interface RecommendedLook extends SavedLook {
  readonly changes: readonly EntrySelection[]
}

/** The cuts for the face beside the colours for the season, as far as each list goes. */
export function recommendedLooks(
  catalogues: Catalogues,
  { faceShape, season, gender }: Pick<TryOn, 'faceShape' | 'season' | 'gender'>,
): RecommendedLook[] {
  const hair = (ids: readonly string[] = []) => selectionsOf(catalogues, 'hair', ids, gender)
  const [cuts, colours] = [hair(faceShape?.recommendedStyleIds), hair(season?.recommendedColorIds)]
  return Array.from({ length: Math.max(cuts.length, colours.length) }, (_, index) => {
    const changes = [cuts[index], colours[index]].flatMap((one) => one ?? [])
    const operations = changes.map(operationOf)
    return {
      id: `rec_${operations.map(({ itemId }) => itemId).join('_')}`,
      name: lookName(operations),
      thumbnailPath: changes[0]!.entry.item.filePath,
      savedAtMs: 0,
      operations,
      changes,
    }
  })
}
