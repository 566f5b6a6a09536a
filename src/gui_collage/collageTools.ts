import type { Tool } from '@/app/tools'

/** What changes a collage. */
export const collageTools: readonly Tool[] = [
  {
    kind: 'layout',
    name: 'editor.layout',
    icon: 'collageLayout',
    price: 1,
    charged: 'onSave',
  },
  {
    kind: 'ratio',
    name: 'editor.ratio',
    icon: 'collageRatio',
  },
  {
    kind: 'margin',
    name: 'editor.margin',
    icon: 'collageMargin',
  },
  {
    kind: 'border',
    name: 'editor.border',
    icon: 'collageBorder',
  },
  {
    kind: 'backgroundColor',
    name: 'editor.backgroundLabel',
    icon: 'collageBackgroundColor',
  },
]
