import { clamp } from '@/platform/numbers'
import type { FlowPackage } from '@/remote_ui/packages/copies'
import type { Values } from '@/remote_ui/view/liveValues'

type Branch = FlowPackage['branch']

/** The layouts of a flow's pages: after the branching one those that the person has chosen there, in that order. */
export function pagesOf({ screens, branch }: FlowPackage, chosen: readonly number[]): readonly string[] {
  if (!branch) return screens
  const start = branch.after + 1
  return [...screens.slice(0, start), ...chosen.map((index) => branch.screens[index]!), ...screens.slice(start)]
}

/** The branch screens that a page's event names; nothing when it names none at all. */
export function chosenScreens(branch: Branch, selected: unknown): number[] | null {
  if (!branch || !Array.isArray(selected)) return null
  const whole = selected.filter((one) => typeof one === 'number').map(Math.trunc)
  return whole.filter((index) => index >= 0 && index < branch.screens.length)
}

export const isInBranch = (branch: Branch, chosen: readonly number[], page: number): boolean =>
  branch !== null && page > branch.after && page <= branch.after + chosen.length

const within = (value: number, count: number) => clamp(value, 0, count - 1)

/** What the pages read about their place. All of them see the place of the current one. */
export function placeData(
  { dots, branch }: FlowPackage,
  chosen: readonly number[],
  page: number,
  current: number,
): Values {
  const count = chosen.length
  return {
    ...(dots && { dotsIndex: within(current - dots.first, dots.count), dotsTotal: dots.count }),
    ...(branch &&
      count > 0 && {
        branchHasPrev: isInBranch(branch, chosen, page - 1),
        branchHasNext: isInBranch(branch, chosen, page + 1),
        ...(isInBranch(branch, chosen, page) && {
          branchIndex: within(current - branch.after - 1, count),
          branchTotal: count,
        }),
      }),
  }
}
