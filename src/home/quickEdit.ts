import { appRegistry } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { type Door, leadsSomewhere } from '@/app/routing/doors'
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import { groupTools, type ToolbarGroup, type ToolGroup } from '@/app/tools'
import { readHomeOnboardingVariant } from '@/remote_ui/popups/popupTexts'

const photoGroups: readonly (ToolbarGroup | undefined)[] = ['photoEdit', 'photoAiEdit', 'photoBeauty', 'photoAdjust']

/** Tools that need more than a photo, or that the editor offers only by itself. */
const leftOut: readonly JobKind[] = ['crop', 'variations', 'faceSwap']

/** Tools that also work on one photo alone. */
const ownDialogs: { readonly [kind in JobKind]?: Door } = { enhance: 'autoEnhance', restoreOld: 'restoreOld' }

/** The photo editor with a tool; null while the tool has no panel there. */
export function editorWithTool(kind: JobKind): Door | null {
  const editor: Door = ['page_editor_init', { imageSource: 'gallery', appState: kind, isVideo: false }]
  return appRegistry().tools.get(kind)?.panel && leadsSomewhere(editor) ? editor : null
}

/** What a tool opens: the editor, else the tool's own dialog. Null when neither is there. */
export function doorOfTool(kind: JobKind): Door | null {
  const dialog = ownDialogs[kind]
  return editorWithTool(kind) ?? (dialog && leadsSomewhere(dialog) ? dialog : null)
}

/** The editor's tools as the home offers them: those that open and are switched on. A group without any disappears. */
export const homeToolGroups = (): ToolGroup[] =>
  groupTools(
    [...appRegistry().tools.values()].filter(
      ({ kind, group, featureFlagKey }) =>
        photoGroups.includes(group) &&
        !leftOut.includes(kind) &&
        (!featureFlagKey || remoteConfigBool(featureFlagKey)) &&
        doorOfTool(kind) !== null,
    ),
  )

/** The group that shows first: beauty for those who came for it. */
export function initialToolGroupIndex(groups: readonly ToolGroup[]): number {
  const wanted = readHomeOnboardingVariant() === 'beauty' ? 'photoBeauty' : 'photoEdit'
  return Math.max(
    0,
    groups.findIndex(({ kind }) => kind === wanted),
  )
}

/** The groups of these names, in their order; unknown names are skipped. Without names, all. */
export const chosenToolGroups = (
  groups: readonly ToolGroup[],
  names: readonly string[] | null,
): readonly ToolGroup[] =>
  names ? [...new Set(names)].flatMap((name) => groups.find(({ kind }) => kind === name) ?? []) : groups

/** Every word with a capital letter. */
export const titleCaseWords = (text: string): string => text.replace(/(^|\s)\S/gu, (start) => start.toUpperCase())
