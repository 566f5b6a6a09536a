import { type ItemList, itemLists, type ParamKey, type TimelineItem } from '@/engine/film/film'

/** What sets one kind of items apart from the others. */
interface ItemKind {
  /** What is stored of an item, beside what all have. */
  readonly stored: readonly (keyof TimelineItem)[]
  /** The values that a keyframe holds. */
  readonly animated: (item: TimelineItem) => readonly ParamKey[]
  /** It moves with the clip that it lies on, when the two are linked. */
  readonly follows?: true
  /** There is nothing to change behind the last clip. */
  readonly endsWithClips?: true
  /** It can be cut in two. */
  readonly splits?: true
  /** Whether it plays something that begins and ends somewhere. */
  readonly plays: (item: TimelineItem) => boolean
}

const medium = [
  'activeVersion',
  'thumbnailVersion',
  'mediaClipId',
  'overlayId',
  'sourceWidth',
  'sourceHeight',
  'opacity',
  'audioVolume',
  'transform',
  'speedFactor',
  'speedSegments',
  'animations',
  'cutOut',
  'chromaKeyTransparent',
  'chromaKeyColor',
  'lastAiEditPrompt',
  'lastAiEditModel',
] as const
const placed = ['posX', 'posY', 'sizeW', 'sizeH', 'rotation'] as const
const tunes = ['brightness', 'contrast', 'hue', 'saturation', 'warmth', 'blur', 'sharpness'] as const
const colors = ['colorRed', 'colorGreen', 'colorBlue'] as const
const never = () => false

export const itemKinds: { readonly [list in ItemList]: ItemKind } = {
  videoClips: {
    stored: [...medium, 'isImage', 'imageSourcePath', 'faceBlurConfig', 'transition'],
    animated: () => ['opacity', 'canvasPosX', 'canvasPosY', 'canvasScale', 'canvasRotation'],
    splits: true,
    plays: ({ isImage }) => !isImage,
  },
  textClips: {
    stored: [
      'overlayId',
      'activeVersion',
      'stickerAssetPath',
      'stickerGiphyId',
      'text',
      'captionCues',
      'transform',
      'rowIndex',
    ],
    animated: () => placed,
    follows: true,
    plays: never,
  },
  effectClips: {
    stored: ['effectFilePath', 'tuneValues', 'rowIndex'],
    animated: () => [],
    follows: true,
    endsWithClips: true,
    plays: never,
  },
  filterClips: {
    stored: ['effectFilePath', 'tuneValues', 'filterIntensity', 'rowIndex'],
    animated: (item) => (item.effectFilePath ? ['intensity'] : tunedKeys(item)),
    follows: true,
    endsWithClips: true,
    plays: never,
  },
  audioClips: {
    stored: [
      'mediaClipId',
      'audioFilePath',
      'originalAudioFilePath',
      'audioFilter',
      'audioVolume',
      'audioFadeInSec',
      'audioFadeOutSec',
      'peakAmplitude',
      'minStartSec',
      'rowIndex',
    ],
    animated: () => ['audioVolume'],
    splits: true,
    plays: () => true,
  },
  videoOverlayClips: {
    stored: [...medium, 'mediaOverlayPath', 'isVideoOverlay', 'audioFadeInSec', 'audioFadeOutSec', 'rowIndex'],
    animated: () => ['audioVolume', ...placed, 'opacity'],
    splits: true,
    plays: ({ isVideoOverlay }) => isVideoOverlay === true,
  },
}

/** The lists whose items can stay with the clips that they lie on. */
export const followers = itemLists.filter((list) => itemKinds[list].follows)

/** The tunes that an item sets; 0 counts, too. */
function tunedKeys({ tuneValues = {}, keyframes }: TimelineItem): readonly ParamKey[] {
  const isSet = (key: ParamKey) => (key === 'warmth' ? 'warmness' : key) in tuneValues || !!keyframes[key]?.length
  return [...tunes, ...colors].filter(isSet)
}
