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
  setLens(lens: Lens): Promise<void> // also while recording
  setFlash(mode: 'off' | 'always' | 'torch'): Promise<void>
  setExposure(ev: number): Promise<void>
  takePhoto(): Promise<string> // path of a JPEG
  startRecording(): Promise<void>
  stopRecording(): Promise<string> // path of an MP4
  close(): Promise<void> // finishes a running recording first
}
export interface Cameras {
  lenses(): Promise<Lens[]>
  open(lens: Lens, audio: boolean): Promise<Camera>
}
export interface Recording {
  levels: Notifier<number> // dBFS, every 20 ms
  interrupted: Notifier
  stop(): Promise<string>
  cancel(): Promise<void>
}
export interface Microphone {
  record(path: string): Promise<Recording>
}
