/*
 * Draws the filter chips on a remote surface and keeps no state of its own. Each action works out
 * the next `FilterState` from the one passed in and gives it to `onChange`; the chips change only
 * when the owner passes that state back.
 */
import { logWarning } from '@/app/logging/log'
import type { AvatarFilterGroup } from '@/features/portrait/avatars/avatarContent'
import { type FilterState, noFilters, shownChips, toggleFilter } from '@/features/portrait/avatars/filters'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { useTexts } from '@/l10n/useTexts'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

interface FilterChipsProps {
  groups: readonly AvatarFilterGroup[]
  state: FilterState
  onChange: (state: FilterState) => void
}

/** Narrows the styles down: one chip of each group at a time. */
export function FilterChips({ groups, state, onChange }: FilterChipsProps) {
  const { addFilter } = useTexts('avatars')
  const colors = useColorScheme()
  if (groups.length === 0) return null
  return (
    <RemoteSurfaceView
      package="chips"
      page="filters"
      data={{
        page: {
          open: state.open,
          addFilter,
          chips: shownChips(groups, state.selected),
          colors: { selected: colors.accent, selectedLabel: colors.white },
        },
      }}
      actions={{
        // Keeps the selection, whereas closing hands over `noFilters` and so does not carry the
        // current selection along.
        open: () => onChange({ ...state, open: true }),
        close: () => onChange(noFilters),
        filter: ({ group, value }) => {
          // A falsy result means the surface sent an unknown group or value; the state then stays
          // as it is.
          const next = toggleFilter(state, groups, group, value)
          if (next) onChange(next)
          else logWarning(`Avatars filter chips fired filter with unknown group "${group}" or value "${value}"`)
        },
      }}
    />
  )
}
