import type { ToolGroup } from '@/app/tools'

/** The tool bar of the photo editor. */
export const photoMenu: readonly ToolGroup[] = [
  {
    kind: 'photoEdit',
    children: [
      { kind: 'eraser', panel: () => import('@/gui_editor/tools/eraser/EraserPanel') },
      { kind: 'textEraser', panel: () => import('@/gui_editor/tools/textEraser/TextEraserPanel') },
      { kind: 'cut', panel: () => import('@/gui_editor/tools/cut/CutPanel') },
      { kind: 'move', panel: () => import('@/gui_editor/tools/move/MovePanel') },
      { kind: 'crop', panel: () => import('@/gui_editor/tools/crop/CropPanel') },
      { kind: 'addText', panel: () => import('@/gui_editor/tools/addText/TextPanel') },
      { kind: 'addSticker', panel: () => import('@/gui_editor/tools/addSticker/StickerPanel') },
      { kind: 'faceBlur', panel: () => import('@/gui_editor/tools/faceBlur/FaceBlurPanel') },
    ],
  },
  {
    kind: 'photoAiEdit',
    children: [
      { kind: 'faceSwap', panel: () => import('@/gui_editor/tools/faceSwap/FaceSwapPanel') },
      { kind: 'enhance', panel: () => import('@/gui_editor/tools/ai/OneTapPanel') },
      { kind: 'colorize', panel: () => import('@/gui_editor/tools/ai/OneTapPanel') },
      { kind: 'restoreOld', panel: () => import('@/gui_editor/tools/ai/OneTapPanel') },
      { kind: 'retake', panel: () => import('@/gui_editor/tools/ai/OneTapPanel') },
      { kind: 'alter', panel: () => import('@/gui_editor/tools/alter/AlterPanel') },
      { kind: 'skyPaint', panel: () => import('@/gui_editor/tools/ai/VariantPickerPanel') },
      { kind: 'aiLighting', panel: () => import('@/gui_editor/tools/ai/VariantPickerPanel') },
      { kind: 'variations', panel: () => import('@/gui_editor/tools/variations/VariationsPanel') },
      { kind: 'dress', panel: () => import('@/gui_editor/tools/ai/VariantPickerPanel') },
      { kind: 'glass', panel: () => import('@/gui_editor/tools/ai/VariantPickerPanel') },
      { kind: 'hairVariant', panel: () => import('@/gui_editor/tools/ai/VariantPickerPanel') },
      { kind: 'beardPaint', panel: () => import('@/gui_editor/tools/ai/VariantPickerPanel') },
      { kind: 'outPaint', panel: () => import('@/gui_editor/tools/outPaint/OutPaintPanel') },
    ],
  },
  {
    kind: 'photoBeauty',
    children: [
      { kind: 'sculpt', panel: () => import('@/gui_editor/tools/sculpt/SculptPanel') },
      { kind: 'beautify', panel: () => import('@/gui_editor/tools/ai/OneTapPanel') },
      { kind: 'makeUp', panel: () => import('@/gui_editor/tools/makeUp/MakeUpPanel') },
      { kind: 'lighting', panel: () => import('@/gui_editor/tools/lighting/LightingPanel') },
      { kind: 'eye', panel: () => import('@/gui_editor/tools/eye/EyePanel') },
      { kind: 'teethWhiten', panel: () => import('@/gui_editor/tools/teethWhiten/TeethWhitenPanel') },
      { kind: 'geometry', panel: () => import('@/gui_editor/tools/geometry/GeometryPanel') },
    ],
  },
  {
    kind: 'photoAdjust',
    children: [
      { kind: 'tune', panel: () => import('@/gui_editor/tools/tune/TunePanel') },
      { kind: 'filters', panel: () => import('@/gui_editor/tools/filters/FiltersPanel') },
      { kind: 'imageEffects', panel: () => import('@/gui_editor/tools/imageEffects/ImageEffectsPanel') },
      { kind: 'colorsBend', panel: () => import('@/gui_editor/tools/colorsBend/ColorBalancePanel') },
      { kind: 'bokeh', panel: () => import('@/gui_editor/tools/bokeh/BokehPanel') },
    ],
  },
]
