/*
 * Pairs the menu icons of photo tools and toolbar groups with functions that give their names. Two
 * tables map each kind to a text key, one for the 'common' texts and one for 'editor', and the
 * exported function joins them into one list. The texts are looked up only when a function is
 * called.
 */
import type { JobKind } from '@/app/jobKind'
import { type ToolbarGroup, toolMenuIconFor } from '@/app/toolMenu'
import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import { textsOf } from '@/l10n/useTexts'

/**
 * Narrowed to string keys, so a key that the catalogue lacks fails to compile in the tables below.
 */
type CommonKey = keyof ReturnType<typeof textsOf<'common'>> & string
type EditorKey = keyof ReturnType<typeof textsOf<'editor'>> & string

/** The names of the photo tools and their groups. */
const commonNames = {
  photoEdit: 'edit',
  photoAiEdit: 'aiEdit',
  photoBeauty: 'beauty',
  photoAdjust: 'adjust',
  eraser: 'eraser',
  textEraser: 'textEraser',
  cut: 'backgroundEraser',
  move: 'move',
  crop: 'crop',
  addText: 'addText',
  faceBlur: 'blur',
  faceSwap: 'faceSwap',
  enhance: 'autoEnhance',
  colorize: 'colorize',
  restoreOld: 'restore',
  retake: 'retake',
  alter: 'alter',
  skyPaint: 'sky',
  aiLighting: 'aiLighting',
  dress: 'clothes',
  glass: 'glasses',
  hairVariant: 'hair',
  beardPaint: 'beard',
  outPaint: 'expand',
  sculpt: 'faceSculpt',
  beautify: 'beautify',
  makeUp: 'makeup',
  lighting: 'light',
  eye: 'eyes',
  teethWhiten: 'teeth',
  filters: 'filters',
  colorsBend: 'color',
} as const satisfies { readonly [kind in JobKind | ToolbarGroup]?: CommonKey }

const editorNames = {
  variations: 'variation',
  geometry: 'shape',
  tune: 'tune',
  imageEffects: 'effects',
  bokeh: 'bokeh',
} as const satisfies { readonly [kind in JobKind]?: EditorKey }

/**
 * `Object.entries` types its keys as plain strings; the cast gives back the kinds, which
 * `satisfies` has checked in both tables.
 */
const entriesOf = <T extends object>(names: T) => Object.entries(names) as [JobKind | ToolbarGroup, T[keyof T]][]

/**
 * Icons are resolved anew at each call, not when the module loads.
 */
export const toolIconLabels = (): (readonly [SvgAssetRef, () => string])[] => [
  ...entriesOf(commonNames).map(([kind, text]) => [toolMenuIconFor(kind), () => textsOf('common')[text]] as const),
  ...entriesOf(editorNames).map(([kind, text]) => [toolMenuIconFor(kind), () => textsOf('editor')[text]] as const),
]
