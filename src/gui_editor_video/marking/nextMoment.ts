import type { Part } from '@/gui_editor_video/film/edits/speed'

/** What is marked leads both ways: before the first mark and after the last one a further mark belongs here. */
const outwards = 2 / 3

/** Where one more mark helps most: in the widest gap that the others leave. All in shares of the clip. */
export function nextMoment(marks: readonly number[], { from, to }: Part): number {
  const inOrder = marks.filter((at) => at >= from && at <= to).sort((one, other) => one - other)
  if (!inOrder.length) return (from + to) / 2
  const [first, last] = [inOrder[0]!, inOrder.at(-1)!]
  const gaps = [
    { at: first + (from - first) * outwards, reach: (first - from) * outwards },
    { at: last + (to - last) * outwards, reach: (to - last) * outwards },
    ...inOrder.slice(1).map((at, index) => ({ at: (at + inOrder[index]!) / 2, reach: (at - inOrder[index]!) / 2 })),
  ]
  return gaps.reduce((widest, gap) => (gap.reach > widest.reach ? gap : widest)).at
}
