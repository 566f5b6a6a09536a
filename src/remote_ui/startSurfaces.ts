import { routeTable } from '@/app/routing/routeTable'
import { registerPublishedFiles } from '@/remote_ui/packages/sources'
import { loadSurfaceCached } from '@/remote_ui/packages/surfaces'
import { popupHost } from '@/remote_ui/popups/popupHost'
import { popupRuleEngine } from '@/remote_ui/popups/popupRules'

/** Begins to load the layouts of every page and popup, and lets the rules show popups from now on. */
export function startRemoteSurfaces(): void {
  registerPublishedFiles()
  for (const entry of routeTable) void loadSurfaceCached(entry)
  popupHost().warmDeclaredPopups()
  popupRuleEngine().start()
}
