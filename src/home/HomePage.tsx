/*
 * Draws the first page inside the top-level scaffold. `RemotePageHost` receives the route entry,
 * the data, the event handler and the widgets a published design may use, together with
 * `BuiltInHome` for when the app draws the page itself. The projects control of the scaffold leads
 * to `openProjects`, which lists saved projects and reopens the chosen one.
 */
import { useEffect } from 'react'
import { routeEntryOf } from '@/app/routing/routeTable'
import { TopLevelPageScaffold } from '@/gui_widgets/bars/scaffolds'
import { AppLogo } from '@/gui_widgets/images/AppLogo'
import { enterBarActions } from '@/home/barActions'
import { HomeFooter } from '@/home/blocks/HomeFooter'
import { HomeFrame } from '@/home/blocks/HomeFrame'
import { HomeHeader } from '@/home/blocks/HomeHeader'
import { HomeHub } from '@/home/blocks/HomeHub'
import { HomeSections } from '@/home/blocks/HomeSections'
import { HomeToolMenu } from '@/home/blocks/HomeToolMenu'
import { publishFeatureShortcuts } from '@/home/featureShortcuts'
import { handleHomeEvent } from '@/home/homeActions'
import { homeWidgets } from '@/home/homeWidgets'
import { homeSurfaceData } from '@/home/surfaceData'
import { textsOf } from '@/l10n/useTexts'
import { showProjectsScreen } from '@/media/projects/ProjectsScreen'
import { openProject, reopenableFeatures } from '@/projects/openProject'
import { listProjectsByFeature } from '@/projects/projectFolder'
import { mergedSurfaceTexts } from '@/remote_ui/packages/surfaces'
import { RemotePageHost } from '@/remote_ui/view/RemotePageHost'

/**
 * Created once outside the component, so the host gets the same object at every render.
 */
const libraries = { home: homeWidgets }

/** The first page: a published design of it where there is one, else the app's own. */
export function HomePage() {
  // Runs on mounting, because the dependency list is empty. What `publishFeatureShortcuts` returns
  // becomes React's cleanup on leaving the page; the bar actions have no such cleanup and stay
  // set.
  useEffect(() => {
    enterBarActions()
    return publishFeatureShortcuts()
  }, [])
  return (
    <TopLevelPageScaffold titleView={<AppLogo width={116} height={38} />} menu showCredits onProjects={openProjects}>
      <RemotePageHost
        entry={routeEntryOf('tm_home')}
        page="home"
        dataOf={(result, surroundings) => homeSurfaceData(surroundings, mergedSurfaceTexts(result))}
        onEvent={handleHomeEvent}
        libraries={libraries}
        builtIn={<BuiltInHome />}
      />
    </TopLevelPageScaffold>
  )
}

const BuiltInHome = () => (
  <HomeFrame>
    <HomeHeader />
    <HomeHub />
    <HomeToolMenu />
    <HomeSections />
    <HomeFooter />
  </HomeFrame>
)

/**
 * Runs from a press and not during a render, so it reads its title with `textsOf` where a
 * component would use the hook.
 */
const openProjects = () =>
  void showProjectsScreen({
    title: textsOf('common').projects,
    featureKind: 'edit',
    resolveKindPerEntry: true,
    // Passed as a function, so the reopenable features are determined when the list is asked for.
    listProjects: () => listProjectsByFeature(reopenableFeatures()),
    showClear: true,
    showRename: true,
    showNames: true,
    onUse: (folder) => void openProject(folder),
  })
