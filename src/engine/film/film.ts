/** The numbers that the next items get, each with how their ids begin. They only grow, also after an undo. */
export const idStarts = {
  nextOverlayId: 'overlay_',
  nextClipId: 'clip_',
  nextEffectId: 'effect_',
  nextFilterId: 'filter_',
  nextAudioId: 'audio_',
} as const
export type Counter = keyof typeof idStarts
export const counters = Object.keys(idStarts) as readonly Counter[]

/** Where an item shows, from below to above; sounds are only heard. */
type Layer = 'clips' | 'colors' | 'effects' | 'media' | 'texts' | 'sounds'

/** The lists of a film, each with its kind of items. Whatever is stored, shown, heard or numbered follows from here. */
const kinds = {
  /** What the film is made of, one clip after the other. */
  videoClips: { counter: 'nextClipId', layer: 'clips' },
  /** Texts, stickers and captions. */
  textClips: { counter: 'nextOverlayId', layer: 'texts' },
  effectClips: { counter: 'nextEffectId', layer: 'effects' },
  /** Colour tables and tunes. */
  filterClips: { counter: 'nextFilterId', layer: 'colors' },
  audioClips: { counter: 'nextAudioId', layer: 'sounds' },
  /** Pictures and films that lie on the film. */
  videoOverlayClips: { counter: 'nextOverlayId', layer: 'media' },
} as const satisfies { readonly [list: string]: { readonly counter: Counter; readonly layer: Layer } }
export type ItemList = keyof typeof kinds
export const itemLists = Object.keys(kinds) as readonly ItemList[]

type Items = { readonly [list in ItemList]: readonly TimelineItem[] }

/**
 * What a film is: plain records that the editor changes, the engine shows and the project keeps. Nothing in them is changed
 * in place. Times are seconds, percents whole numbers with 100 as the neutral value.
 */
export interface VideoProjectDocument extends Items, Readonly<Record<Counter, number>> {
  readonly canvasWidth: number
  readonly canvasHeight: number
  /** The clips' own sound is off. */
  readonly isMuted: boolean
  /** Items stay with the clips that they lie on. */
  readonly linkMode: boolean
  /** Which edit made this step. */
  readonly description?: string
  readonly createdAt: string
}

/** Something for each list of a film. */
export const perList = <T>(make: (list: ItemList) => T): { readonly [list in ItemList]: T } =>
  Object.fromEntries(itemLists.map((list) => [list, make(list)])) as { readonly [list in ItemList]: T }

/** The film's numbers, each made anew. */
export const perCounter = (make: (counter: Counter) => number): Readonly<Record<Counter, number>> =>
  Object.fromEntries(counters.map((counter) => [counter, make(counter)])) as Readonly<Record<Counter, number>>

export const noItems = perList((): readonly never[] => [])

export const counterOf = (list: ItemList): Counter => kinds[list].counter

/** The lists of these layers, and all their items, in the order of the layers. */
export const listsIn = (...layers: readonly Layer[]): readonly ItemList[] =>
  layers.flatMap((layer) => itemLists.filter((list) => kinds[list].layer === layer))
export const itemsIn = (film: Items, ...layers: readonly Layer[]): readonly TimelineItem[] =>
  listsIn(...layers).flatMap((list) => film[list])

const within =
  (...layers: readonly Layer[]) =>
  (list: ItemList): boolean =>
    layers.includes(kinds[list].layer)
/** Its items are films and pictures, which have versions. */
export const isMedia = within('clips', 'media')
/** They lie on the picture, each in a place of its own. */
export const isOnPicture = within('media', 'texts')
export const isSound = within('sounds')

/** The clips, and the films and pictures that lie on them. */
export const mediaItems = (film: Items): readonly TimelineItem[] => itemsIn(film, 'clips', 'media')

/** Anything that lies on the timeline. Each kind uses the fields that it needs. */
export interface TimelineItem {
  readonly clipId: string
  readonly label: string
  readonly startSec: number
  readonly durationSec: number
  /** Where in its source the item begins, counted from `contentOffsetSec`. */
  readonly trimStartSec: number
  readonly contentOffsetSec: number
  /** How much there is of the source. */
  readonly contentDurationSec: number
  readonly fps: number
  /** 0 is the top row; higher rows are drawn over lower ones. */
  readonly rowIndex: number
  readonly sourceWidth: number
  readonly sourceHeight: number

  // The medium of a clip: "clips/<mediaClipId>/<activeVersion>/".
  /** The clip whose folder holds the file; absent for the item's own. */
  readonly mediaClipId?: string
  readonly activeVersion: number
  readonly thumbnailVersion: number
  readonly isImage?: boolean
  readonly imageSourcePath?: string

  // How fast it runs: segments, or one speed for all of it.
  readonly speedFactor: number
  readonly speedSegments: readonly SpeedSegment[]

  // How a clip lies on the canvas.
  readonly transform: CanvasTransform
  readonly opacity: number
  readonly transition?: TransitionConfig
  readonly animations?: AnimationSettings
  readonly faceBlurConfig?: FaceBlurConfig
  readonly cutOut?: CutOut
  /** The screen's colour is taken out of the picture. */
  readonly chromaKeyTransparent?: boolean
  /** That colour as 0xRRGGBB; absent for pure green. */
  readonly chromaKeyColor?: number

  // What lies on the picture.
  readonly overlayId?: string
  readonly place: Placement
  readonly text?: TextOverlayStyle
  readonly stickerAssetPath?: string
  readonly stickerGiphyId?: string
  readonly mediaOverlayPath?: string
  readonly isVideoOverlay?: boolean
  readonly captionCues?: readonly CaptionOverlayRef[]

  // Looks.
  readonly effectFilePath?: string
  readonly tuneValues?: Readonly<Record<string, number>>
  readonly filterIntensity: number

  // Sound.
  readonly audioVolume: number
  readonly audioFadeInSec: number
  readonly audioFadeOutSec: number
  /** What is heard: the source, or what `audioFilter` made of it. */
  readonly audioFilePath?: string
  readonly originalAudioFilePath?: string
  readonly audioFilter?: string
  readonly peakAmplitude?: number
  readonly minStartSec: number

  /** In seconds from the item's start. */
  readonly keyframeTimes: readonly number[]
  readonly keyframes: { readonly [key in ParamKey]?: Keyframes }

  readonly lastAiEditPrompt?: string
  readonly lastAiEditModel?: string
}

/** A speed up to a second of the source, counted from the item's in-point. Behind the last one its speed goes on. */
export interface SpeedSegment {
  readonly sourceEndSec: number
  readonly speed: number
}

/** Shares of the source from its left and upper edge. */
export interface Crop {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

export interface CanvasTransform {
  /** Shift of the middle in shares of the canvas; y grows downwards. */
  readonly dx: number
  readonly dy: number
  /** 1 fits into the canvas. */
  readonly scale: number
  /** In radians, clockwise. */
  readonly rotation: number
  readonly mirrored: boolean
  readonly crop: Crop
}

/** Upper left corner and size in shares of the canvas, turned about the middle. */
export interface Placement {
  readonly posX: number
  readonly posY: number
  readonly sizeW: number
  readonly sizeH: number
  readonly rotation: number
}

/** How a clip becomes the next one. */
export interface TransitionConfig {
  readonly shaderPath: string
  /** As long as was asked for; shorter clips make it shorter. */
  readonly durationSec: number
  readonly uniforms: Readonly<Record<string, number | boolean | readonly number[]>>
}

export interface AnimationSettings {
  readonly startFilePath?: string
  readonly startDurationSec: number
  readonly endFilePath?: string
  readonly endDurationSec: number
  readonly comboFilePath?: string
  readonly comboStartSec: number
  readonly comboEndSec: number
}

/** Faces that nobody may recognise. Times are seconds of the file. */
export interface FaceBlurConfig {
  /** From 0 to 100. */
  readonly blurRadius: number
  /** `t` is the second in which the face was chosen. */
  readonly targetFaces: readonly { cx: number; cy: number; w: number; h: number; t?: number }[]
  readonly startTime?: number
  readonly endTime?: number
}

/** Somebody or something stands alone. Times are seconds of the file. */
export interface CutOut {
  /** A grey film: white stays. Without it the clip is not cut. */
  readonly mattePath?: string
  /** What is behind: "color", "image", "blurred" for the clip itself out of focus; absent or "transparent" for nothing. */
  readonly replaceKind?: string
  readonly replaceColor?: number
  readonly replaceImagePath?: string
  readonly rangeStartPos?: number
  readonly rangeEndPos?: number
}

/** The words of a text, and what they look like. */
export interface TextOverlayStyle {
  /** The file that tells how it moves. Its own font, colour and alignment hold until the person chooses others. */
  readonly assetPath: string
  readonly customText: string
  readonly fontFamily?: string
  /** As 0xRRGGBB. */
  readonly color?: number
  /** 0 to the left, 1 to the right, 2 in the middle. */
  readonly justify?: number
}

/** A line of captions with its times, counted from the start of their source. All lines share one place and one look. */
export interface CaptionOverlayRef {
  readonly overlayId: string
  readonly offsetStartSec: number
  readonly offsetEndSec: number
  readonly text: string
  /** Absent where only the whole line has its times. */
  readonly words?: readonly CaptionWord[]
}

/** A spoken word, counted from the start of its line. What parts it from the next one belongs to it: joined they are the text. */
export interface CaptionWord {
  readonly text: string
  readonly startSec: number
  readonly endSec: number
}

/** What of an item can change over time. */
export const paramKeys = [
  'opacity',
  'audioVolume',
  'posX',
  'posY',
  'sizeW',
  'sizeH',
  'rotation',
  'canvasPosX',
  'canvasPosY',
  'canvasScale',
  'canvasRotation',
  'intensity',
  'brightness',
  'contrast',
  'hue',
  'saturation',
  'warmth',
  'blur',
  'sharpness',
  'colorRed',
  'colorGreen',
  'colorBlue',
] as const
export type ParamKey = (typeof paramKeys)[number]

/** The values of one parameter, ascending by time. */
export type Keyframes = readonly Keyframe[]

export interface Keyframe {
  /** Seconds from the item's start. */
  readonly time: number
  readonly value: number
  /** Shapes the way to the next one. */
  readonly easing: KeyframeEasing
}

export const keyframeEasings = [
  'linear',
  'easeInSine',
  'easeOutSine',
  'easeInOutSine',
  'easeInQuad',
  'easeOutQuad',
  'easeInOutQuad',
  'easeInCubic',
  'easeOutCubic',
  'easeInOutCubic',
  'easeInQuart',
  'easeOutQuart',
  'easeInOutQuart',
  'easeInQuint',
  'easeOutQuint',
  'easeInOutQuint',
  'easeInExpo',
  'easeOutExpo',
  'easeInOutExpo',
  'easeInCirc',
  'easeOutCirc',
  'easeInOutCirc',
  'easeInBack',
  'easeOutBack',
  'easeInOutBack',
  'easeInElastic',
  'easeOutElastic',
  'easeInOutElastic',
  'easeInBounce',
  'easeOutBounce',
  'easeInOutBounce',
] as const
export type KeyframeEasing = (typeof keyframeEasings)[number]

export const wholeCrop: Crop = { left: 0, top: 0, right: 1, bottom: 1 }
export const plainTransform: CanvasTransform = {
  dx: 0,
  dy: 0,
  scale: 1,
  rotation: 0,
  mirrored: false,
  crop: wholeCrop,
}
export const plainPlace: Placement = { posX: 0.5, posY: 0.5, sizeW: 0.2, sizeH: 0.2, rotation: 0 }

/** What an item has unless somebody says otherwise. */
export const plainItem = {
  trimStartSec: 0,
  contentOffsetSec: 0,
  rowIndex: 0,
  sourceWidth: 0,
  sourceHeight: 0,
  activeVersion: 0,
  thumbnailVersion: 0,
  speedFactor: 1,
  speedSegments: [],
  transform: plainTransform,
  opacity: 100,
  place: plainPlace,
  filterIntensity: 100,
  audioVolume: 100,
  audioFadeInSec: 0,
  audioFadeOutSec: 0,
  minStartSec: 0,
  keyframeTimes: [],
  keyframes: {},
} as const satisfies Partial<TimelineItem>

/** A new item of these values, and of the plain ones for all others. */
export const newItem = (
  item: Pick<TimelineItem, 'clipId' | 'label' | 'startSec' | 'durationSec' | 'fps'> & Partial<TimelineItem>,
): TimelineItem => ({ ...plainItem, contentDurationSec: item.durationSec, ...item })
