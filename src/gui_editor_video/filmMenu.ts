import type { JobKind } from '@/app/jobKind'
import { type MenuTool, type ToolMenu, toolsIn } from '@/app/tools'
import { type ItemList, type ParamKey, paramKeys } from '@/engine/film/film'
import type { Found } from '@/gui_editor_video/film/timeline'
import { isPicture } from '@/gui_editor_video/items/itemFrame'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { extractSound, uploadSound } from '@/gui_editor_video/sound/soundActions'
import {
  canChange,
  canDelete,
  canReplace,
  canSplit,
  deleteItem,
  duplicateItem,
  isPlayed,
  layOnTop,
  replaceItem,
  splitItem,
} from '@/gui_editor_video/toolActions'

/** A tool of the video editor: with controls of its own, or one that acts at once. */
export interface FilmTool extends MenuTool {
  readonly act?: (session: FilmSession) => unknown
  /** Without it the tool can always be used. */
  readonly isReady?: (session: FilmSession) => boolean
  /** It works on one clip, which shows alone meanwhile. The timeline makes way for the controls. */
  readonly isolates?: true
  /** It changes a part of that clip, which the person chooses above the controls. */
  readonly hasRange?: true
  /** Its controls are so low that the clips stay in sight above them. */
  readonly isLow?: true
  /** What is chosen can be moved on the picture meanwhile, also when the tool has only tried it. */
  readonly places?: true
  /** What it changes that can have keyframes. */
  readonly changes?: readonly ParamKey[]
}

const split: FilmTool = { kind: 'splitMedia', act: splitItem, isReady: canSplit }
const replace: FilmTool = { kind: 'replaceItem', act: replaceItem, isReady: canReplace }
const duplicate: FilmTool = { kind: 'duplicateItem', act: duplicateItem }
const remove: FilmTool = { kind: 'deleteItem', act: deleteItem, isReady: canDelete }

const volumePanel = () => import('@/gui_editor_video/panels/VolumePanel')
const volume: FilmTool = {
  kind: 'videoVolume',
  panel: volumePanel,
  isReady: isPlayed,
  isLow: true,
  changes: ['audioVolume'],
}
const fade: FilmTool = {
  kind: 'audioFade',
  panel: () => import('@/gui_editor_video/panels/FadePanel'),
  isReady: isPlayed,
}
const noise: FilmTool = {
  kind: 'deNoise',
  panel: () => import('@/gui_editor_video/panels/NoisePanel'),
  isReady: isPlayed,
  isLow: true,
}

const animations: FilmTool = {
  kind: 'animations',
  panel: () => import('@/gui_editor_video/panels/AnimationsPanel'),
}
const crop: FilmTool = {
  kind: 'crop',
  panel: () => import('@/gui_editor_video/panels/CropPanel'),
  isolates: true,
}
const speed: FilmTool = {
  kind: 'motion',
  panel: () => import('@/gui_editor_video/panels/SpeedPanel'),
  isReady: isPlayed,
  isolates: true,
  hasRange: true,
}
const opacity: FilmTool = {
  kind: 'opacity',
  panel: () => import('@/gui_editor_video/panels/OpacityPanel'),
  isLow: true,
  changes: ['opacity'],
}

const erasePanel = () => import('@/gui_editor_video/panels/EraseClipPanel')
const changePanel = () => import('@/gui_editor_video/panels/ClipChangePanel')
const moreFrames: FilmTool = { kind: 'fpsIncrease', panel: changePanel, isReady: isPlayed, isolates: true }

/** What makes a new version of a clip. */
const aiTools: ToolMenu<FilmTool> = [
  {
    kind: 'photoAiEdit',
    children: [
      {
        kind: 'aiEditCommon',
        panel: () => import('@/gui_editor_video/panels/ClipTemplatesPanel'),
        isReady: canChange,
        isolates: true,
      },
      {
        kind: 'aiEditFree',
        panel: () => import('@/gui_editor_video/panels/ClipPromptPanel'),
        isReady: canChange,
        isolates: true,
      },
      { kind: 'eraser', panel: erasePanel, isReady: isPlayed, isolates: true, hasRange: true },
      { kind: 'textEraser', panel: erasePanel, isReady: isPlayed, isolates: true, hasRange: true },
      { kind: 'enhance', panel: changePanel, isReady: canChange, isolates: true },
      { kind: 'colorize', panel: changePanel, isReady: canChange, isolates: true },
      {
        kind: 'outPaint',
        panel: () => import('@/gui_editor_video/panels/WiderClipPanel'),
        isReady: canChange,
        isolates: true,
      },
    ],
  },
]

const faceBlur: FilmTool = {
  kind: 'faceBlur',
  panel: () => import('@/gui_editor_video/panels/FaceBlurPanel'),
  isolates: true,
  hasRange: true,
}

const background: FilmTool = {
  kind: 'backgroundImage',
  panel: () => import('@/gui_editor_video/panels/BackgroundPanel'),
  isReady: canChange,
  isolates: true,
  hasRange: true,
}

const clipTools: ToolMenu<FilmTool> = [
  split,
  replace,
  duplicate,
  remove,
  speed,
  moreFrames,
  animations,
  crop,
  { kind: 'videoRotate', panel: () => import('@/gui_editor_video/panels/RotatePanel'), isLow: true },
  opacity,
  background,
  faceBlur,
  volume,
  noise,
]

const soundTools: ToolMenu<FilmTool> = [
  { kind: 'addAudio', panel: () => import('@/gui_editor_video/panels/MusicPanel') },
  { kind: 'voiceOver', panel: () => import('@/gui_editor_video/panels/VoiceOverPanel'), isLow: true },
  { kind: 'uploadAudio', act: uploadSound },
  { kind: 'extractAudio', act: extractSound },
]

const textPanel = () => import('@/gui_editor_video/panels/TextPanel')
const stickerPanel = () => import('@/gui_editor_video/panels/StickerPanel')

const captions: FilmTool = { kind: 'captions', panel: () => import('@/gui_editor_video/panels/CaptionsPanel') }

/** What can be done to a clip. */
export const clipMenu: ToolMenu<FilmTool> = [...clipTools, ...aiTools]

/** What the tool bar offers for the film and its clips. A group shows once it has a tool. */
export const filmMenu: ToolMenu<FilmTool> = [
  { kind: 'editGroup', children: [{ kind: 'videoOverlay', act: layOnTop }, ...clipMenu] },
  ...aiTools,
  {
    kind: 'textGroup',
    children: [
      { kind: 'addText', panel: textPanel, places: true },
      { kind: 'addSticker', panel: stickerPanel, places: true },
      captions,
    ],
  },
  { kind: 'audioGroup', children: soundTools },
  {
    kind: 'effectsGroup',
    children: [{ kind: 'addEffect', panel: () => import('@/gui_editor_video/panels/EffectsPanel') }],
  },
  {
    kind: 'filtersGroup',
    children: [
      { kind: 'addFilter', panel: () => import('@/gui_editor_video/panels/FiltersPanel') },
      { kind: 'videoTune', panel: () => import('@/gui_editor_video/panels/TunePanel') },
      { kind: 'videoColorsBend', panel: () => import('@/gui_editor_video/panels/ColorsPanel') },
    ],
  },
  {
    kind: 'videoAspectRatio',
    panel: () => import('@/gui_editor_video/panels/RatioPanel'),
    isLow: true,
    places: true,
  },
]

type ItemMenu = Exclude<ItemList, 'videoClips'> | 'stickers' | 'pictures' | 'captions'

/** What it offers for anything else that is chosen. */
export const itemMenus: { readonly [name in ItemMenu]: ToolMenu<FilmTool> } = {
  // In the order of the clips' own.
  videoOverlayClips: [
    split,
    replace,
    duplicate,
    remove,
    speed,
    moreFrames,
    animations,
    crop,
    opacity,
    background,
    volume,
    fade,
    noise,
    ...aiTools,
  ],
  pictures: [split, replace, duplicate, remove, animations, crop, opacity, background, ...aiTools],
  textClips: [{ kind: 'editText', panel: textPanel, places: true }, duplicate, remove],
  audioClips: [
    split,
    { kind: 'audioVolume', panel: volumePanel, isLow: true, changes: ['audioVolume'] },
    fade,
    { kind: 'audioFilter', panel: () => import('@/gui_editor_video/panels/VoiceEffectPanel') },
    noise,
    replace,
    duplicate,
    remove,
  ],
  effectClips: [replace, duplicate, remove],
  filterClips: [
    {
      kind: 'adjustFilter',
      panel: () => import('@/gui_editor_video/panels/AdjustFilterPanel'),
      changes: paramKeys,
    },
    replace,
    duplicate,
    remove,
  ],
  captions: [{ kind: 'editText', panel: textPanel, places: true }, captions, remove],
  stickers: [{ kind: 'editSticker', panel: stickerPanel, places: true }, duplicate, remove],
}

/** The menu for an item, where it has one of its own: stickers lie among the texts, and pictures among the films on top. */
export function menuNameOf({ item, list }: Found): ItemMenu | null {
  if (list === 'videoClips') return null
  if (list === 'videoOverlayClips' && isPicture(item)) return 'pictures'
  if (item.captionCues) return 'captions'
  return item.stickerAssetPath ? 'stickers' : list
}

/** What can be done to an item. */
export function toolsFor(found: Found): readonly FilmTool[] {
  const menu = menuNameOf(found)
  return toolsIn(menu ? itemMenus[menu] : clipMenu)
}

/** Tools that open from elsewhere: a joint opens its transition, a keyframe its easing. */
export const otherTools: readonly FilmTool[] = [
  { kind: 'videoTransition', panel: () => import('@/gui_editor_video/panels/TransitionPanel') },
  { kind: 'keyframeEasing', panel: () => import('@/gui_editor_video/panels/EasingPanel') },
]

const allTools = [...toolsIn(filmMenu), ...Object.values(itemMenus).flatMap((menu) => toolsIn(menu)), ...otherTools]

export const filmTool = (kind: JobKind | undefined): FilmTool | undefined => allTools.find((tool) => tool.kind === kind)
