import type { JobKind } from '@/app/jobKind'
import { isToolGroup, type MenuTool, type ToolbarGroup, type ToolGroup, type ToolMenu } from '@/app/tools'

/** The groups that are open in a tool bar, from the outermost in. */
export type Way = readonly ToolbarGroup[]

/** A group that holds a single tool is that tool: nobody taps twice for it. */
export function onlyToolOf<T extends MenuTool>({ children }: ToolGroup<T>): T | null {
  const [only, ...others] = children
  return only && !others.length && !isToolGroup(only) ? only : null
}

/** The groups that lead to a tool; null where the menu does not have it. */
export function wayTo(menu: ToolMenu, tool: JobKind): Way | null {
  for (const item of menu) {
    if ((isToolGroup(item) ? onlyToolOf(item) : item)?.kind === tool) return []
    if (!isToolGroup(item)) continue
    const rest = wayTo(item.children, tool)
    if (rest) return [item.kind, ...rest]
  }
  return null
}

/** The groups of a way, as far as the menu has them: it may be another one by now. */
export function groupsAlong<T extends MenuTool>(menu: ToolMenu<T>, way: Way): ToolGroup<T>[] {
  const [first, ...rest] = way
  const group = menu.filter(isToolGroup<T>).find(({ kind }) => kind === first)
  return group ? [group, ...groupsAlong(group.children, rest)] : []
}
