import type { AvatarFilterGroup, FilterSelection } from '@/features/portrait/avatars/avatarContent'
import { resolveLanguageCode } from '@/l10n/localizedText'

export interface FilterState {
  readonly open: boolean
  readonly selected: FilterSelection
}

export const noFilters: FilterState = { open: false, selected: new Map() }

/** Chooses a chip, or gives it back; null for one that does not exist. */
export function toggleFilter(
  state: FilterState,
  groups: readonly AvatarFilterGroup[],
  group: unknown,
  value: unknown,
): FilterState | null {
  if (!Number.isInteger(group) || typeof value !== 'string') return null
  const place = group as number
  if (!groups[place]?.chips.some((chip) => chip.value === value)) return null
  const selected = new Map(state.selected)
  if (selected.get(place) === value) selected.delete(place)
  else selected.set(place, value)
  return { ...state, selected }
}

/** The chips that can be seen: a group with a choice shows only that one. */
export const shownChips = (groups: readonly AvatarFilterGroup[], selected: FilterSelection) =>
  groups.flatMap(({ chips }, group) =>
    chips
      .filter(({ value }) => !selected.has(group) || selected.get(group) === value)
      .map(({ value, title }) => ({
        group,
        value,
        label: resolveLanguageCode(title),
        selected: selected.get(group) === value,
      })),
  )
