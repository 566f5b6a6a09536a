import type { ComponentType } from 'react'
import type { JobKind } from '@/app/jobKind'
import type { TextName } from '@/l10n/textSet'

/** The groups of the editors' tool bars, those of the photo editor first; each with its icon file and its name. */
export const toolbarGroups = {
  photoEdit: { icon: 'groupEdit', name: 'common.edit' },
  photoAiEdit: { icon: 'groupAiEdit', name: 'common.aiEdit' },
  photoBeauty: { icon: 'groupBeauty', name: 'common.beauty' },
  photoAdjust: { icon: 'groupAdjust', name: 'common.adjust' },
  collage: { icon: 'collageLayout', name: 'common.collage' },
} as const satisfies { readonly [group: string]: { icon: string; name: TextName } }
export type ToolbarGroup = keyof typeof toolbarGroups

/** When credits are taken: with the first result, when it is saved, or when it is confirmed. */
export type ChargeMoment = 'onApply' | 'onSave' | 'onConfirm'

/**
 * Something that can be made or changed: all that the app knows of it stands in this one record. The backend reads the
 * prices here as well, so a record is plain data, and what it opens is imported only then.
 */
export interface Tool {
  readonly kind: JobKind
  /** How menus, running jobs and results call it. */
  readonly name?: TextName
  /** Its icon file among the editor's; without it the one that bears the kind's name. */
  readonly icon?: string
  /** The group of an editor's tool bar that offers it. What has pages of its own needs none. */
  readonly group?: ToolbarGroup
  /** The remote switch that offers it. */
  readonly featureFlagKey?: string
  /** In credits; without one it is free. Taken with the first result unless `charged` says otherwise. */
  readonly price?: number
  readonly charged?: ChargeMoment
  /** The backend's handler for pictures, and the one for videos where that differs. */
  readonly route?: string
  readonly videoRoute?: string
  /** What it does, in a sentence, with a pair of pictures from before and after below "assets/info/". */
  readonly help?: { readonly text: TextName; readonly pictures: readonly [before: string, after: string] }
  /** What the editor shows while the tool is open. It reads the open session. */
  readonly panel?: () => Promise<{ readonly Panel: ComponentType }>
}

export interface ToolGroup {
  readonly kind: ToolbarGroup
  readonly children: readonly Tool[]
}

/** The tools of a tool bar in their groups. A group without any is left out. */
export function groupTools(tools: readonly Tool[]): ToolGroup[] {
  const groups = Object.keys(toolbarGroups) as ToolbarGroup[]
  return groups
    .map((kind) => ({ kind, children: tools.filter(({ group }) => group === kind) }))
    .filter(({ children }) => children.length > 0)
}
