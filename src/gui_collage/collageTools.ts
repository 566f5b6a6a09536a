import type { Tool } from '@/app/tools'

/** The tools of the collage, in the order of its tool bar. */
export const collageTools: readonly Tool[] = [
  { kind: 'layout', icon: 'collageLayout', group: 'collage', price: 1, charged: 'onSave' },
  { kind: 'ratio', icon: 'collageRatio', group: 'collage' },
  { kind: 'margin', icon: 'collageMargin', group: 'collage' },
  { kind: 'border', icon: 'collageBorder', group: 'collage' },
  { kind: 'backgroundColor', icon: 'collageBackgroundColor', group: 'collage' },
]
