/*
 * Registers spoken labels for the kit's icons and for the menu icons of toolbar groups and tools.
 * Each label is handed over as a function, so its text is looked up when asked for and not fixed
 * at registration. The tools are read from the app registry once, so they must be in it before the
 * call.
 */
import { appRegistry, toolMenuIconFor, toolNameFor } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { type ToolbarGroup, toolbarGroups } from '@/app/tools'
import { addIconLabels } from '@/gui_widgets/images/iconLabels'
import { kitIcon } from '@/gui_widgets/images/svgAsset'
import { textsOf } from '@/l10n/useTexts'

/** The catalogue text that names each icon of the kit. */
const labels = {
  done: 'apply',
  cancel: 'cancel',
  add: 'add',
  clear: 'clear',
  editPhoto: 'editPhoto',
  gallery: 'gallery',
  camera: 'camera',
  home: 'home',
  crown: 'pro',
  crownA: 'pro',
  crownB: 'pro',
  beforeAfter: 'compareBeforeAfter',
  back: 'undo',
  forward: 'redo',
  share: 'share',
  save: 'save',
  refresh: 'refresh',
  apply: 'apply',
  up: 'upLabel',
  menu: 'menu',
  folder: 'folder',
  bulb: 'hint',
  edit: 'edit',
  rename: 'rename',
  back_arrow: 'back',
} as const

/** Runs once at the start. */
export const registerIconLabels = (): void =>
  addIconLabels([
    ...Object.entries(labels).map(([icon, text]) => [kitIcon(icon), () => textsOf('common')[text]] as const),
    [kitIcon('report'), () => textsOf('homepage').report],
    ...[...Object.keys(toolbarGroups), ...appRegistry().tools.keys()].map((kind) => {
      // These entries come last, so where a tool shares its picture with an icon above, its name
      // replaces that label.
      const tool = kind as JobKind | ToolbarGroup
      return [toolMenuIconFor(tool), () => toolNameFor(tool)] as const
    }),
  ])
