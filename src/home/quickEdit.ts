import { appRegistry, isOffered } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { type Door, leadsSomewhere } from '@/app/routing/doors'
import { isToolGroup, type ToolbarGroup, toolsIn } from '@/app/tools'
import { readHomeOnboardingVariant } from '@/remote_ui/popups/popupTexts'

export interface HomeToolGroup {
  readonly kind: ToolbarGroup
  readonly tools: readonly JobKind[]
}

const photoMenu = () => appRegistry().menus.get('photo') ?? []

/** Tools that need more than a photo, or that the editor offers only by itself. */
const leftOut: readonly JobKind[] = ['crop', 'variations', 'faceSwap']

/** Tools that also work on one photo alone. */
const ownDialogs: { readonly [kind in JobKind]?: Door } = { enhance: 'autoEnhance', restoreOld: 'restoreOld' }

/** The photo editor with a tool; null for one that it does not have. */
export function editorWithTool(kind: JobKind): Door | null {
  const editor: Door = ['page_editor_init', { imageSource: 'gallery', appState: kind, isVideo: false }]
  return toolsIn(photoMenu()).some((tool) => tool.kind === kind) && leadsSomewhere(editor) ? editor : null
}

/** What a tool opens: the editor, else the tool's own dialog. Null when neither is there. */
export function doorOfTool(kind: JobKind): Door | null {
  const dialog = ownDialogs[kind]
  return editorWithTool(kind) ?? (dialog && leadsSomewhere(dialog) ? dialog : null)
}

/** The editor's tools as the home offers them: those that open and are switched on. A group without any disappears. */
export const homeToolGroups = (): HomeToolGroup[] =>
  photoMenu()
    .filter(isToolGroup)
    .map(({ kind, children }) => ({
      kind,
      tools: toolsIn(children)
        .map((tool) => tool.kind)
        .filter((tool) => !leftOut.includes(tool) && isOffered(tool) && doorOfTool(tool) !== null),
    }))
    .filter(({ tools }) => tools.length > 0)

/** The group that shows first: beauty for those who came for it. */
export function initialToolGroupIndex(groups: readonly HomeToolGroup[]): number {
  const wanted = readHomeOnboardingVariant() === 'beauty' ? 'photoBeauty' : 'photoEdit'
  return Math.max(
    0,
    groups.findIndex(({ kind }) => kind === wanted),
  )
}

/** The groups of these names, in their order; unknown names are skipped. Without names, all. */
export const chosenToolGroups = (
  groups: readonly HomeToolGroup[],
  names: readonly string[] | null,
): readonly HomeToolGroup[] =>
  names ? [...new Set(names)].flatMap((name) => groups.find(({ kind }) => kind === name) ?? []) : groups
