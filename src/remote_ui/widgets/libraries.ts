import { appWidgetLibrary } from '@/remote_ui/widgets/appWidgetLibrary'
import { coreWidgetLibrary } from '@/remote_ui/widgets/coreWidgetLibrary'
import { materialWidgetLibrary } from '@/remote_ui/widgets/materialWidgetLibrary'
import type { WidgetLibrary } from '@/remote_ui/widgets/types'

/** The libraries that every layout may import, by their dotted names. */
export const widgetLibraries: Readonly<Record<string, WidgetLibrary>> = {
  'core.widgets': coreWidgetLibrary,
  'core.material': materialWidgetLibrary,
  app: appWidgetLibrary,
}
