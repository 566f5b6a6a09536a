import type { MenuTool } from '@/app/tools'

/** The tool bar of the collage. */
export const collageMenu: readonly MenuTool[] = [
  { kind: 'layout', panel: () => import('@/gui_collage/panels/LayoutPanel') },
  { kind: 'ratio', panel: () => import('@/gui_collage/panels/RatioPanel') },
  { kind: 'margin', panel: () => import('@/gui_collage/panels/MarginPanel') },
  { kind: 'border', panel: () => import('@/gui_collage/panels/BorderPanel') },
  { kind: 'backgroundColor', panel: () => import('@/gui_collage/panels/BackgroundPanel') },
]
