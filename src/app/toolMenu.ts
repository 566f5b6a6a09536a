import type { JobKind } from '@/app/jobKind'

/** The groups of the editors' tool bars, those of the photo editor first. */
export const toolbarGroups = [
  'photoEdit',
  'photoAiEdit',
  'photoBeauty',
  'photoAdjust',
  'editGroup',
  'textGroup',
  'effectsGroup',
  'filtersGroup',
  'audioGroup',
  'mediaOverlay',
  'videoAiEdit',
] as const
export type ToolbarGroup = (typeof toolbarGroups)[number]

/** A tool as every menu knows it. The editor adds the panel that it opens. */
export interface Tool {
  readonly kind: JobKind
  /** The remote switch that offers the tool. */
  readonly featureFlagKey?: string
}

export interface ToolGroup {
  readonly kind: ToolbarGroup
  readonly children: readonly Tool[]
}

const switchedBy = (featureFlagKey: string, ...kinds: JobKind[]): Tool[] =>
  kinds.map((kind) => ({ kind, featureFlagKey }))

/** The tools of the photo editor in their order, for its own tool bar and for the menu of the home. */
export const photoTools: readonly ToolGroup[] = [
  {
    kind: 'photoEdit',
    children: [
      { kind: 'eraser' },
      ...switchedBy('inpaint_overlays', 'textEraser'),
      { kind: 'cut' },
      { kind: 'move' },
      ...switchedBy('is_crop', 'crop'),
      { kind: 'addText' },
      ...switchedBy('face_blur', 'faceBlur'),
    ],
  },
  {
    kind: 'photoAiEdit',
    children: [
      ...switchedBy('face_swap', 'faceSwap'),
      ...switchedBy('is_enhance', 'enhance'),
      ...switchedBy('is_colorize', 'colorize'),
      ...switchedBy('is_restore_old', 'restoreOld'),
      ...switchedBy('is_retake', 'retake'),
      ...switchedBy('is_editpaint', 'alter'),
      ...switchedBy('is_sky_paint', 'skyPaint'),
      ...switchedBy('is_ai_lighting', 'aiLighting'),
      ...switchedBy('is_variations', 'variations'),
      ...switchedBy('is_dress', 'dress'),
      ...switchedBy('is_glasses', 'glass'),
      ...switchedBy('is_hair_variant', 'hairVariant', 'beardPaint'),
      { kind: 'outPaint' },
    ],
  },
  {
    kind: 'photoBeauty',
    children: [
      ...switchedBy('is_facial', 'sculpt'),
      ...switchedBy('is_enhance', 'beautify'),
      ...switchedBy('is_facial', 'makeUp', 'lighting', 'eye', 'teethWhiten'),
      ...switchedBy('is_basic_edits', 'geometry'),
    ],
  },
  {
    kind: 'photoAdjust',
    children: switchedBy('is_basic_edits', 'tune', 'filters', 'imageEffects', 'colorsBend', 'bokeh'),
  },
]

/** Tools and groups whose icon file does not bear their own name. */
const iconFiles: { readonly [kind in JobKind | ToolbarGroup]?: string } = {
  adjustEffect: 'groupAdjust',
  adjustFilter: 'groupAdjust',
  addFilter: 'filters',
  aiEditDress: 'clothes',
  aiEditEmotion: 'emotion',
  aiEditFloating: 'floating',
  aiEditHair: 'hair',
  aiEditLight: 'light',
  aiEditMakeup: 'makeup',
  aiEditSky: 'sky',
  aiLighting: 'facelight',
  aiVideoEdit: 'groupAiEdit',
  alter: 'editpaint',
  audioFade: 'fade',
  audioFilter: 'filters',
  audioVolume: 'videoVolume',
  backgroundColor: 'collageBackgroundColor',
  backgroundImage: 'bgdImage',
  beardPaint: 'beard',
  bodyAnimate: 'danceMotion',
  border: 'collageBorder',
  cloth: 'clothes',
  colorsBend: 'colors',
  cropRotate: 'cropRoterate',
  cut: 'bgdImage2',
  dress: 'clothes',
  editImageOverlay: 'editText',
  editSticker: 'editText',
  enhance: 'enhance2',
  eraser: 'inpaint',
  faceAnimate: 'faceMotion',
  geometry: 'stretch',
  glass: 'glasses',
  hairVariant: 'hair',
  imageEffects: 'addEffect',
  keyframeEasing: 'easing',
  layout: 'collageLayout',
  lighting: 'light',
  makeUp: 'makeup',
  margin: 'collageMargin',
  motion: 'speed',
  move: 'mover',
  outPaint: 'outpaint',
  ratio: 'collageRatio',
  restoreOld: 'restore',
  skyPaint: 'sky',
  splitMedia: 'splitVideo',
  textEraser: 'inpaintOverlays',
  uploadAudio: 'upload',
  videoColorsBend: 'colors',
  videoRotate: 'orientation',
  videoTune: 'tune',

  editGroup: 'editVideo',
  textGroup: 'text',
  effectsGroup: 'videoEffect',
  filtersGroup: 'filters',
  audioGroup: 'audio',
  videoAiEdit: 'aiEdit',
  photoEdit: 'groupEdit',
  photoAiEdit: 'groupAiEdit',
  photoBeauty: 'groupBeauty',
  photoAdjust: 'groupAdjust',
}

/** The icon of a tool or of a group of tools. */
export const toolMenuIconFor = (kind: JobKind | ToolbarGroup) => ({
  path: `assets/icons/${iconFiles[kind] ?? kind}.svg`,
  package: 'gui_editor',
})
