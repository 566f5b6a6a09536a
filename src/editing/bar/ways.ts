import type { JobKind } from '@/app/jobKind'
import { isToolGroup, type MenuTool, type ToolbarGroup, type ToolGroup, type ToolMenu } from '@/app/tools'

/** The groups that lead to a tool, from the outermost in; null where the menu does not have it. */
export function wayTo(menu: ToolMenu, tool: JobKind): ToolbarGroup[] | null {
  for (const item of menu) {
    if (!isToolGroup(item)) {
      if (item.kind === tool) return []
      continue
    }
    const rest = wayTo(item.children, tool)
    if (rest) return [item.kind, ...rest]
  }
  return null
}

/** The groups of a way, as far as the menu has them: it may be another one by now. */
export function groupsAlong<T extends MenuTool>(menu: ToolMenu<T>, way: readonly ToolbarGroup[]): ToolGroup<T>[] {
  const [first, ...rest] = way
  const group = menu.filter(isToolGroup<T>).find(({ kind }) => kind === first)
  return group ? [group, ...groupsAlong(group.children, rest)] : []
}
