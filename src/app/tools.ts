import type { ComponentType } from 'react'
import type { JobKind } from '@/app/jobKind'
import type { JobRouteName } from '@/app/jobRoutes'
import type { TextName } from '@/l10n/textSet'

/** The groups of the editors' tool bars, each with its icon file and its name. */
export const toolbarGroups = {
  photoEdit: { icon: 'groupEdit', name: 'common.edit' },
  photoAiEdit: { icon: 'groupAiEdit', name: 'common.aiEdit' },
  photoBeauty: { icon: 'groupBeauty', name: 'common.beauty' },
  photoAdjust: { icon: 'groupAdjust', name: 'common.adjust' },
  editGroup: { icon: 'groupEdit', name: 'common.edit' },
  textGroup: { icon: 'text', name: 'editor.text' },
  audioGroup: { icon: 'audio', name: 'editor.audioLabel' },
  effectsGroup: { icon: 'videoEffect', name: 'editor.effects' },
  filtersGroup: { icon: 'filters', name: 'common.filters' },
} as const satisfies { readonly [group: string]: { icon: string; name: TextName } }
export type ToolbarGroup = keyof typeof toolbarGroups

/** When credits are taken: with the first result, when it is saved, or when it is confirmed. */
export type ChargeMoment = 'onApply' | 'onSave' | 'onConfirm'

/**
 * Something that can be made or changed: all that the app knows of it stands in this one record. The backend reads the
 * prices here as well, so it is plain data. Where an editor offers it, its menu says.
 */
export interface Tool {
  readonly kind: JobKind
  /** How menus, running jobs and results call it. */
  readonly name?: TextName
  /** Its icon file among the editor's; without it the one that bears the kind's name. */
  readonly icon?: string
  /** The remote switch that offers it: on, unless the app's configuration says otherwise. */
  readonly featureFlagKey?: string
  /** In credits; without one it is free. Taken with the first result unless `charged` says otherwise. */
  readonly price?: number
  readonly charged?: ChargeMoment
  /** The backend's handler for pictures, and the one for videos where that differs. */
  readonly route?: JobRouteName
  readonly videoRoute?: JobRouteName
  /** What it does, in a sentence, with a pair of pictures from before and after below "assets/info/". */
  readonly help?: {
    readonly text: TextName
    /** The same of videos, where it changes those, too. */
    readonly ofVideos?: TextName
    readonly pictures: readonly [before: string, after: string]
  }
}

/** A tool in the tool bar of an editor. Several editors can offer the same tool, each with controls of its own. */
export interface MenuTool {
  readonly kind: JobKind
  /** What the editor shows while the tool is open; it reads the open session. A tool without one acts at once. */
  readonly panel?: () => Promise<{ readonly Panel: ComponentType }>
}

export interface ToolGroup<T extends MenuTool = MenuTool> {
  readonly kind: ToolbarGroup
  readonly children: ToolMenu<T>
}

/** What a tool bar offers, in its order. */
export type ToolMenu<T extends MenuTool = MenuTool> = readonly (T | ToolGroup<T>)[]

export const isToolGroup = <T extends MenuTool>(item: T | ToolGroup<T>): item is ToolGroup<T> => 'children' in item

/** All tools of a menu, also those in groups. */
export const toolsIn = <T extends MenuTool>(menu: ToolMenu<T>): T[] =>
  menu.flatMap((item) => (isToolGroup(item) ? toolsIn(item.children) : [item]))

/** The menu with only these tools. A group without any is left out. */
export const menuOf = <T extends MenuTool>(menu: ToolMenu<T>, keeps: (tool: T) => boolean): ToolMenu<T> =>
  menu.flatMap((item): ToolMenu<T> => {
    if (!isToolGroup(item)) return keeps(item) ? [item] : []
    const children = menuOf(item.children, keeps)
    return children.length ? [{ ...item, children }] : []
  })
