import type { Notifier, Stop, Value } from '@/platform/notifier'

export interface Picture {
  mount(host: HTMLElement): Stop
} // the first host gets the element, further ones a copy of each frame
export interface Lens {
  id: string
  facing: 'front' | 'back' | 'external'
}
export interface Camera extends Picture {
  state: Value<{ lens: Lens; width: number; height: number; audio: boolean; recording: boolean }>
  exposure: { min: number; max: number } // EV
  interrupted: Notifier // the device or the browser took it away: its picture stands still from then on
  hasTorch: boolean // of the present lens; a front lens lights with the screen
  openSound(): Promise<void> // the microphone joins an open camera; without it recordings are silent
  setLens(lens: Lens): Promise<void> // also while recording
  setFlash(mode: 'off' | 'always' | 'torch'): Promise<void>
  setExposure(ev: number): Promise<void>
  takePhoto(announce?: Announce): Promise<string> // path of a JPEG
  startRecording(announce?: Announce): Promise<string> // the path that the MP4 will have
  stopRecording(): Promise<string> // fails as 'aborted' while there is no picture yet
  close(): Promise<void> // finishes a running recording first
}
/** Is told a path before there is a file. */
export type Announce = (path: string) => Promise<unknown>
/** How a frame is to be seen: a lens that looks at its person is a mirror, and what a camera cannot expose longer is made brighter. */
export interface FrameCorrection {
  mirrored: boolean
  gain: number // how many times the light
}
/**
 * Makes of a frame what the camera shows, such as the same with a look. It comes as the lens saw it, and is to be corrected.
 * The frame is closed afterwards, unless it was before, and so is a bitmap that comes back.
 */
export type DrawFrame = (
  frame: VideoFrame,
  correction: FrameCorrection,
) => CanvasImageSource | Promise<CanvasImageSource>
export interface Cameras {
  lenses(): Promise<Lens[]>
  // photos and recordings are what was drawn; 'plain' keeps the frames as they came, for whoever draws them again
  open(lens: Lens, audio: boolean, draw?: DrawFrame, keeps?: 'drawn' | 'plain'): Promise<Camera>
}
export interface Recording {
  levels: Notifier<number> // dBFS, every 20 ms
  readonly seconds: number // how long the file is by now: as far as the last level
  interrupted: Notifier
  stop(): Promise<string>
  cancel(): Promise<void>
}
export interface Microphone {
  record(path: string): Promise<Recording> // what a killed page has recorded lies there at the next start
}
