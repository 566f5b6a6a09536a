import type { Tool } from '@/app/tools'

/** The tools of the collage, in the order of its tool bar. */
export const collageTools: readonly Tool[] = [
  {
    kind: 'layout',
    name: 'editor.layout',
    icon: 'collageLayout',
    group: 'collage',
    price: 1,
    charged: 'onSave',
    panel: () => import('@/gui_collage/panels/LayoutPanel'),
  },
  {
    kind: 'ratio',
    name: 'editor.ratio',
    icon: 'collageRatio',
    group: 'collage',
    panel: () => import('@/gui_collage/panels/RatioPanel'),
  },
  {
    kind: 'margin',
    name: 'editor.margin',
    icon: 'collageMargin',
    group: 'collage',
    panel: () => import('@/gui_collage/panels/MarginPanel'),
  },
  {
    kind: 'border',
    name: 'editor.border',
    icon: 'collageBorder',
    group: 'collage',
    panel: () => import('@/gui_collage/panels/BorderPanel'),
  },
  {
    kind: 'backgroundColor',
    name: 'editor.backgroundLabel',
    icon: 'collageBackgroundColor',
    group: 'collage',
    panel: () => import('@/gui_collage/panels/BackgroundPanel'),
  },
]
