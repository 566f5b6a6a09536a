import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { child, color, event, insets, number, widget } from '@/remote_ui/widgets/arguments'
import type { WidgetLibrary } from '@/remote_ui/widgets/types'
import { Divider } from '@/remote_ui/widgets/views/boxes'
import { MaterialCard } from '@/remote_ui/widgets/views/MaterialCard'

/** "core.material": pieces of the app's own look. */
export const materialWidgetLibrary: WidgetLibrary = {
  Card: widget(MaterialCard, {
    color: color('var(--surface1)'),
    radius: number(12),
    padding: insets,
    onTap: event,
    child,
  }),
  Divider: widget(Divider, { thickness: number(1), color: color() }),
  Spinner: widget(ProgressRing, { size: number(24), stroke: number(2) }),
}
