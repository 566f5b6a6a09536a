import type { JobKind } from '@/app/jobKind'
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import { photoTools, type ToolGroup } from '@/app/toolMenu'
import { readHomeOnboardingVariant } from '@/remote_ui/popups/popupTexts'

/** Tools that need more than a photo, or that the editor offers only by itself. */
const leftOut: readonly JobKind[] = ['none', 'crop', 'variations', 'faceSwap']

/** The editor's tools as the home offers them: those that are switched on. A group without any disappears. */
export const homeToolGroups = (): ToolGroup[] =>
  photoTools
    .map(({ kind, children }) => ({
      kind,
      children: children.filter(
        (tool) => !leftOut.includes(tool.kind) && (!tool.featureFlagKey || remoteConfigBool(tool.featureFlagKey)),
      ),
    }))
    .filter(({ children }) => children.length > 0)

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
