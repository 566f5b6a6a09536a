import type { Moves } from '@/engine/gpu/moves'
import type { Apart } from '@/engine/gpu/passes'
import type { Picture } from '@/platform/camera'
import type { Pixels } from '@/platform/codec'
import type { Watch } from '@/platform/errors'
import type { Value } from '@/platform/notifier'

export type CompositorState = 'idle' | 'opening' | 'ready' | 'playing' | 'paused' | 'seeking' | 'error' | 'exporting' // codes 0 to 7
export interface SpeedSegment {
  sourceEndSec: number
  speed: number
} // counted from trimStartSec
export interface EditClip {
  clipId: string
  path: string
  isImage?: true
  trimStartSec: number
  trimEndSec: number
  offsetSec: number
  speedFactor: number
  speedSegments?: SpeedSegment[]
  audioVolume: number // percent, 0 to 200
}
export interface EditTransition {
  shaderSource: string
  durationSec: number
  fromClipIndex: number
  toClipIndex: number
  uniforms: Record<string, boolean | number | number[]>
}
export interface EditList {
  clips: EditClip[]
  transitions: EditTransition[]
  totalDurationSec?: number
}
export interface CropBox {
  cropLeft?: number
  cropTop?: number
  cropRight?: number
  cropBottom?: number
} // shares of the source; default: all
export interface CanvasTransform extends CropBox {
  // shift of the centre in canvas shares, y down; scale 1 fits inside; radians
  positionX: number
  positionY: number
  scale: number
  rotation: number
  mirrored: boolean
}
export interface Placement {
  posX: number
  posY: number
  sizeW: number
  sizeH: number
  rotation?: number
} // top left corner, canvas shares
export interface FaceBlur {
  blurRadius?: number
  targetFaces?: { cx: number; cy: number; w: number; h: number }[]
  startTime?: number
  endTime?: number
}

export type Curve = 'Sine' | 'Quad' | 'Cubic' | 'Quart' | 'Quint' | 'Expo' | 'Circ' | 'Back' | 'Elastic' | 'Bounce'
export type Easing = 'linear' | `easeIn${Curve}` | `easeOut${Curve}` | `easeInOut${Curve}`
export interface Keyframe {
  t: number
  v: number
  e?: Easing
} // t from the track's startSec
export type ParamKey =
  | 'opacity'
  | 'audioVolume'
  | 'posX'
  | 'posY'
  | 'sizeW'
  | 'sizeH'
  | 'rotation'
  | 'canvasPosX'
  | 'canvasPosY'
  | 'canvasScale'
  | 'canvasRotation'
  | 'intensity'
  | 'brightness'
  | 'contrast'
  | 'hue'
  | 'saturation'
  | 'warmth'
  | 'blur'
  | 'sharpness'
  | 'colorRed'
  | 'colorGreen'
  | 'colorBlue'
export type Params = { [key in ParamKey]?: number }
export interface TrackBase {
  trackId: string
  startSec: number
  endSec: number
  trimStartSec?: number
  contentOffsetSec?: number
  rowIndex?: number
  opacity?: number
  intensity?: number // percent
  keyframes?: { [key in ParamKey]?: Keyframe[] }
  label?: string
  durationSec?: number
  contentDurationSec?: number
  fps?: number
  sourceWidth?: number
  sourceHeight?: number // from here on not read
  activeVersion?: number
  thumbnailVersion?: number
  minStartSec?: number
  keyframeTimes?: number[]
}
export type OverlayFields = Placement &
  CropBox & { overlayId: string; mediaOverlayPath?: string; isVideoOverlay?: boolean }
export type Track = TrackBase &
  (
    | {
        type: 'filter'
        shaderSource: string
        effectFilePath: string
        lutSize: number
        lutData: Float32Array | number[]
      }
    | { type: 'tune' | 'color'; paramsJson: string } // <id>_tune, <id>_color
    | { type: 'dynamic'; shaderSource: string; effectFilePath?: string; targetOverlayId?: string } // effect; an animation when the id holds _anim_
    | { type: 'opacity' } // <clip>_opacity
    | ({
        type: 'canvas_transform'
        canvasPosX: number
        canvasPosY: number
        canvasScale: number
        canvasRotation: number
        canvasMirrored: boolean
      } & CropBox) // <clip>_canvas
    | {
        type: 'audio'
        audioFilePath: string
        audioVolume: number
        audioFadeInSec: number
        audioFadeOutSec: number // overlay sound: <id>_audio
        speedFactor?: number
        speedSegments?: SpeedSegment[]
        originalAudioFilePath?: string
        audioFilterName?: string
        paramsJson?: string
      } // the last three not read
    | ({
        type: 'text' | 'sticker'
        stickerAssetPath?: string
        resolvedStickerPath?: string
        lottieAssetPath?: string
        lottieJsonContent?: string
        customText?: string
        fontFamily?: string
        fontPath?: string
        justify?: number
      } & OverlayFields)
    | ({
        type: 'video_overlay'
        overlayTrimStartSec: number
        chromaKey: boolean
        speedFactor: number
        speedSegments?: SpeedSegment[]
      } & OverlayFields)
  )
export type TrackCommand =
  | { op: 'set_all'; tracks: Track[] }
  | { op: 'add_track'; track: Track }
  | { op: 'clear_tracks' }
  | { op: 'update_track'; trackId: string; patch: Record<string, unknown> } // merges the given fields; an unknown id is ignored
export type PreviewOverlay = Placement & { itemId: string; opacity: number; startSec: number; endSec: number } & (
    | {
        type: 'lottie'
        lottieJson: string
        customText: string
        fontFamily: string | null
        fontPath?: string
        justify: number
        loop: boolean
      }
    | { type: 'image'; path: string }
  )
export interface ExportSettings {
  outputPath: string
  width: number
  height: number
  fps: number
  bitrate: number
  audioBitrate: number
  muted: boolean
}

export interface Compositor extends Picture {
  state: Value<CompositorState>
  position: Value<number>
  info: Value<{ width: number; height: number; duration: number }> // zeros while nothing is open
  open(path: string): Promise<void> // one file alone, as clip 0
  openEdl(list: EditList): Promise<void>
  close(): void
  destroy(): Promise<void> // ends an export; later calls throw
  play(): void
  pause(): void
  seek(seconds: number): void
  isolateClip(index: number): void
  restoreComposite(): void
  setTotalDuration(seconds: number): void // 0: the clips decide
  setVolume(gain: number): void // preview only
  setCanvasSize(width: number, height: number): void
  setPreviewSize(width: number, height: number): void // 0, 0: as large as the canvas
  setCanvasTransform(transform: CanvasTransform): void // the clip under the playhead
  setClipTransform(index: number, transform: CanvasTransform): void
  setCanvasGestureActive(active: boolean): void
  setClipAudioVolume(index: number, percent: number): void
  setMl(models: { faceMesh: boolean; blazeFaceModelPath: string; meshModelPath: string }): void
  setClipMl(index: number, models: Parameters<Compositor['setMl']>[0]): void
  setFaceBlur(blur: FaceBlur): void // {} ends it
  setClipFaceBlur(index: number, blur: FaceBlur): void
  stackMutate(command: TrackCommand): void
  evaluateClipParams(trackId: string, seconds: number): Params // seconds from the item's start; keyframed values only
  setTune(values: Params): void // preview layers from here on; each call replaces all values
  addEffect(shader: string, id: string): void // replaces the effect with this id
  setEffectLut(id: string, lut: Float32Array, size: number): void
  removeEffect(id: string): void
  clearEffects(): void
  addOverlay(overlay: PreviewOverlay): void
  updateOverlay(place: Placement & { itemId: string }): void // also any track's overlayId
  removeOverlay(id: string): void
  clearOverlays(): void
  clearAudioTracks(): void
  refreshFrame(): void // reprocess_frame too: one redraw per display frame
  startExport(settings: ExportSettings, watch?: Watch): Promise<void> // get_export_progress and cancel_export are the watch
}
export interface MediaProbe {
  // sizes are upright; a sound file has no width, height and fps
  duration: number
  width?: number
  height?: number
  fps?: number
  videoDuration?: number
  hasAudio?: boolean
  rotation?: number
  codec?: string
  container?: string
  bitDepth?: number
  isHDR?: boolean
  isVFR?: boolean
  isDecodable?: boolean // by this browser
}
export interface Thumb {
  // thumb_is_ready, take_result and free are the promise; every request ends
  request(seconds: number, size?: number): Promise<ImageBitmap | null> // size of the shorter side, default 150
  requestEncoded(seconds: number): Promise<Uint8Array | null> // JPEG in full size
  close(): void
}
export interface StillCompositor extends Picture {
  // compositor_image_…: live photo previews of at most 2 megapixels
  setSource(image: ImageBitmap | Pixels): void
  addEffect(shader: string, name: 'lut_filter' | 'image_effect', hook?: string): void
  setEffectLut(name: 'lut_filter', lut: Float32Array, size: number): void
  configureEffect(name: 'lut_filter' | 'image_effect', values: { intensity: number }): void // 0 to 1
  clearEffects(): void
  setTune(values: Params & { vignette?: number }): void
  setBokeh(bokeh: { shape: number; radius: number; intensity: number }): void
  setBokehMaskPng(mask: Uint8Array): void // the hooks of effects see people there, too
  removeBokeh(): void
  setMoves(moves: Moves | null): void // bends the picture
  setApart(apart: Apart | null): void // then only people move
  process(): void // draws, once per display frame
  destroy(): void
}
