/*
 * Runs the dialog of earlier work around one reducer. Each scan of the folder is dispatched into
 * it, and the grid, the preview and the action buttons are all derived from the resulting state
 * during render. What a person does comes back as a dispatched action, or goes to the caller
 * through onAdd and onUse. The frame is the remote page "projects": it gets plain data in page,
 * and its named slots are filled with the React parts.
 */
import { useEffect, useMemo, useReducer } from 'react'
import type { FeatureKind } from '@/app/features'
import { featureForConfigName } from '@/app/features'
import { editorFor, openDoor } from '@/app/routing/doors'
import { Fetching } from '@/gui_widgets/controls/ProgressRing'
import { showAppDialog } from '@/gui_widgets/popups/showAppPopup'
import { useClose } from '@/gui_widgets/routeContext'
import { withAlpha } from '@/gui_widgets/theme/color'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { useTexts } from '@/l10n/useTexts'
import { buildIconSlot } from '@/media/pick/dialogSlots'
import { ProjectActions } from '@/media/projects/ProjectActions'
import { PreviewArea } from '@/media/projects/ProjectPreview'
import { ProjectsGrid } from '@/media/projects/ProjectsGrid'
import styles from '@/media/projects/ProjectsScreen.module.css'
import { type ProjectSource, scanProjects } from '@/media/projects/projectList'
import { imageTypesOf, projectsReducer, selectionOf, shownEntries, startState } from '@/media/projects/projectsState'
import { useLiveFolder } from '@/media/views/useLiveFolder'
import { trimPath } from '@/platform/filePaths'
import { projectsFolder } from '@/projects/projectFolder'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

export interface ProjectsScreenOptions extends ProjectSource {
  title: string
  /** Starts something new; gets the image type that is shown. The tile for it shows when this is given. */
  onAdd?: (imageType: string | null) => void
  /** Hands a project to the caller, with a button of its own. The dialog stays open. */
  onUse?: (folder: string) => void
  /** Only projects of these features can be handed over. */
  allowedUseKinds?: ReadonlySet<FeatureKind>
  /**
   * With showRename and onUse this decides whether a chosen project gets actions as a whole; one
   * of the three is enough.
   */
  showClear?: boolean
  showRename?: boolean
  /** Labels projects with the names that people gave them. */
  showNames?: boolean
  /** A medium to show first. */
  initialPath?: string
  /**
   * An image type such as "face1". It is read only when the dialog first renders.
   */
  initialFilter?: string
}

/** Shows a person's earlier work. */
export const showProjectsScreen = (options: ProjectsScreenOptions): Promise<unknown> =>
  showAppDialog(<ProjectsScreen {...options} />, { routeName: 'projects' })

function ProjectsScreen(options: ProjectsScreenOptions) {
  const { title, onAdd, onUse, allowedUseKinds, showClear = false, showRename = false, showNames = false } = options
  const texts = useTexts('common')
  const palette = useColorScheme()
  const close = useClose()

  const [state, dispatch] = useReducer(projectsReducer, options.initialFilter ?? null, startState)
  // Stays apart from the reducer's entries: the effect below copies each result over, and until
  // the first one arrives state.entries is null, which means loading.
  const entries = useLiveFolder(options.rootFolder ?? projectsFolder, () => scanProjects(options))
  const initialPath = options.initialPath && trimPath(options.initialPath)
  useEffect(() => {
    if (entries) dispatch({ type: 'scanned', entries, initialPath })
  }, [entries, initialPath])

  const { featureKind, resolveKindPerEntry } = options
  // Only the presence of onUse matters to the rules. As a boolean it keeps the memo valid when the
  // caller passes a new function.
  const hasUse = onUse !== undefined
  const rules = useMemo(
    () => ({ featureKind, resolveKindPerEntry, hasUse }),
    [featureKind, resolveKindPerEntry, hasUse],
  )
  const shown = shownEntries(state)
  // Null means not scanned yet; an empty list means that the scan found nothing.
  const loading = state.entries === null
  // With several image types on the screen, nobody knows which one a new project should have.
  const addTile = onAdd && (state.filter !== null || state.entries?.length === 0) && (
    <AddProjectTile
      onAdd={() => {
        // The filter is null here only when there are no entries at all. ensureCategoryProject
        // then asks for the type.
        onAdd(state.filter)
        close()
      }}
    />
  )

  const selection = selectionOf(state, rules)
  const { entry, kind, version } = selection
  // Without a limit every feature is usable. With one, an entry whose feature is unknown, or no
  // entry at all, is not in the set and gives false.
  const usable = !allowedUseKinds || allowedUseKinds.has(featureForConfigName(entry?.feature)!)
  // Actions on the whole project need a real project that is no videoEdit, with no single version
  // chosen. For chooseAvatarProject, which asks for clear, rename and use, tapping a version
  // therefore turns this from true to false.
  const forProject =
    Boolean(entry?.isProject) && kind !== 'videoEdit' && !version && usable && (showClear || showRename || hasUse)

  // Handing over a film returns before close(), since the receiver ends the dialog itself, as
  // openExistingProject does. In the other cases the dialog closes before the editor opens.
  const edit = (path: string, isVideo: boolean) => {
    // A film opens as a whole, wherever its caller wants it.
    if (kind === 'videoEdit' && entry && onUse) return onUse(entry.folder)
    close()
    void openDoor(editorFor(path, isVideo))
  }

  // Needs a label for every type that imageTypesOf can answer; the lookup below asserts that one
  // exists.
  const typeLabels: Record<string, string> = {
    face1: texts.onePhoto,
    face2: texts.twoPhotos,
    none: texts.withoutFace,
  }
  // Taken from all entries rather than the filtered ones, so choosing a chip does not make the
  // others vanish.
  const types = imageTypesOf(state.entries ?? [])
  // Types face1 and face2 give three chips: all, one photo, two photos. No types give no chips,
  // not even "all".
  const chips = (types.length ? [null, ...types] : []).map((type, index) => ({
    value: type ?? '',
    label: type === null ? texts.all : typeLabels[type]!,
    selected: type === state.filter,
    first: index === 0,
  }))
  // Loading comes first. After it, onAdd alone is enough for "filled", so that the tile for a new
  // project can show in an empty list.
  const page = {
    title,
    state: loading ? 'loading' : shown.length || onAdd ? 'filled' : 'empty',
    nothing: texts.projectsStayOnDevice,
    filter: true,
    hasChips: chips.length > 0,
    chips,
    header: false,
    showActions: !loading && (shown.length > 0 || onAdd !== undefined),
    colors: {
      tertiaryFixed: palette.accent,
      tertiaryFixedShadow: withAlpha(palette.accent, 0.3),
      emptyIcon: withAlpha(palette.ink, 0.5),
    },
  }

  return (
    <div className={`${styles.frame} ${state.area?.open ? '' : styles.unchosen}`}>
      <RemoteSurfaceView
        package="dialogs"
        page="projects"
        data={{ page }}
        actions={{
          // The value comes from the remote page untyped; whatever is no string, or is falsy,
          // becomes null and lifts the filter.
          filter: ({ value }) =>
            dispatch({ type: 'filter', filter: typeof value === 'string' && value ? value : null }),
          close: () => close(),
        }}
        slots={{
          loading: () => <Fetching label={texts.opening} />,
          // The key remounts the grid when the filter changes, which also runs its scroll to the
          // selected tile again. The tap carries the rules along because the reducer lives outside
          // this component.
          grid: () => (
            <div>
              <ProjectsGrid
                key={state.filter}
                entries={shown}
                rules={rules}
                selected={state.selected}
                showNames={showNames}
                addTile={addTile}
                onTap={(tapped) => dispatch({ type: 'tap', entry: tapped, rules })}
              />
              <PreviewArea
                state={state}
                rules={rules}
                onVersion={(path) => dispatch({ type: 'tapVersion', path })}
                onVersionLeft={() => dispatch({ type: 'versionLeft' })}
                onClosed={() => dispatch({ type: 'areaClosed' })}
              />
            </div>
          ),
          actions: () => (
            <ProjectActions
              selection={selection}
              forProject={forProject}
              showClear={showClear}
              showRename={showRename}
              onUse={onUse}
              onEdit={edit}
              onRemoved={() => dispatch({ type: 'removed' })}
            />
          ),
          header: () => null,
          icon: buildIconSlot,
        }}
        onNothing={close}
      />
    </div>
  )
}

function AddProjectTile({ onAdd }: { onAdd: () => void }) {
  const texts = useTexts('common')
  return (
    <RemoteSurfaceView
      package="dialogs"
      page="projects_add"
      data={{ page: { label: texts.add } }}
      actions={{ add: onAdd }}
      slots={{ icon: buildIconSlot }}
    />
  )
}
