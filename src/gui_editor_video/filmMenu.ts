import type { JobKind } from '@/app/jobKind'
import { type MenuTool, type ToolMenu, toolsIn } from '@/app/tools'
import type { ItemList } from '@/engine/film/film'
import { canCutOut } from '@/gui_editor_video/cutting/canCutOut'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { extractSound, uploadSound } from '@/gui_editor_video/sound/soundActions'
import { canDelete, canSplit, deleteItem, duplicateItem, replaceItem, splitItem } from '@/gui_editor_video/toolActions'

/** A tool of the video editor: with controls of its own, or one that acts at once. */
export interface FilmTool extends MenuTool {
  readonly act?: (session: FilmSession) => unknown
  /** Without it the tool can always be used. */
  readonly isReady?: (session: FilmSession) => boolean
  /** It works on one clip, which shows alone meanwhile. The timeline makes way for the controls. */
  readonly isolates?: true
  /** It changes a part of that clip, which the person chooses above the controls. */
  readonly hasRange?: true
}

const split: FilmTool = { kind: 'splitMedia', act: splitItem, isReady: canSplit }
const replace: FilmTool = { kind: 'replaceItem', act: replaceItem }
const duplicate: FilmTool = { kind: 'duplicateItem', act: duplicateItem }
const remove: FilmTool = { kind: 'deleteItem', act: deleteItem, isReady: canDelete }

const volumePanel = () => import('@/gui_editor_video/panels/VolumePanel')
const volume: FilmTool = { kind: 'videoVolume', panel: volumePanel }
const fade: FilmTool = { kind: 'audioFade', panel: () => import('@/gui_editor_video/panels/FadePanel') }
const noise: FilmTool = { kind: 'deNoise', panel: () => import('@/gui_editor_video/panels/NoisePanel') }

const faceBlur: FilmTool = {
  kind: 'faceBlur',
  panel: () => import('@/gui_editor_video/panels/FaceBlurPanel'),
  isolates: true,
  hasRange: true,
}

const background: FilmTool = {
  kind: 'backgroundImage',
  panel: () => import('@/gui_editor_video/panels/BackgroundPanel'),
  isReady: canCutOut,
  isolates: true,
  hasRange: true,
}

const clipTools: ToolMenu<FilmTool> = [split, volume, noise, replace, duplicate, remove, background, faceBlur]

const soundTools: ToolMenu<FilmTool> = [
  { kind: 'addAudio', panel: () => import('@/gui_editor_video/panels/MusicPanel') },
  { kind: 'voiceOver', panel: () => import('@/gui_editor_video/panels/VoiceOverPanel') },
  { kind: 'uploadAudio', act: uploadSound },
  { kind: 'extractAudio', act: extractSound },
]

/** What the tool bar offers while nothing is chosen. A group shows once it has a tool. */
export const filmMenu: ToolMenu<FilmTool> = [
  { kind: 'editGroup', children: clipTools },
  { kind: 'textGroup', children: [] },
  { kind: 'audioGroup', children: soundTools },
  { kind: 'effectsGroup', children: [] },
  { kind: 'filtersGroup', children: [] },
]

/** What it offers for a chosen item. */
export const itemMenus: { readonly [list in ItemList]: ToolMenu<FilmTool> } = {
  videoClips: clipTools,
  videoOverlayClips: [split, volume, fade, noise, replace, duplicate, remove, background],
  textClips: [duplicate, remove],
  audioClips: [
    split,
    { kind: 'audioVolume', panel: volumePanel },
    fade,
    { kind: 'audioFilter', panel: () => import('@/gui_editor_video/panels/VoiceEffectPanel') },
    noise,
    replace,
    duplicate,
    remove,
  ],
  effectClips: [duplicate, remove],
  filterClips: [duplicate, remove],
}

/** Tools that open from elsewhere: a cut opens its transition, a keyframe its easing. */
export const otherTools: readonly FilmTool[] = []

const allTools = [...toolsIn(filmMenu), ...Object.values(itemMenus).flatMap((menu) => toolsIn(menu)), ...otherTools]

export const filmTool = (kind: JobKind | undefined): FilmTool | undefined => allTools.find((tool) => tool.kind === kind)
