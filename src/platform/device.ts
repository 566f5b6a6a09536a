import type { Notifier, Stop, Value } from '@/platform/notifier'

export interface Metrics {
  width: number
  height: number
  pixelRatio: number
  keyboard: number // keyboard: the height that it covers
  safe: { top: number; right: number; bottom: number; left: number }
}
export interface Device {
  app: { appName: string; packageName: string; version: string; buildNumber: string; buildSignature: string }
  facts: { brand: string; model: string; release: string; sdkLevel: number | null; physical: boolean }
  metrics: Value<Metrics>
  lifecycle: Value<'resumed' | 'hidden' | 'detached'>
  online: Value<boolean>
  reducedMotion: Value<boolean>
  savesData(): boolean // the line is slow, or paid by the byte: nothing large is fetched before somebody needs it
  locales: readonly string[] // 'nb' and 'nn' read as 'no'
  firstLink: string | null // the address that opened the app
  links: Notifier<string> // later ones: notification taps, shortcuts, shared pictures
  timeZone(): { id: string; offsetMinutes: number }
  lockOrientation(to: 'any' | 'portrait'): void
  vibrate(strength: 'light' | 'medium'): void
  playSound(samples: Float32Array<ArrayBuffer>): void // a short one, at once: mono, 44,100 samples a second
  keepAwake(): Promise<Stop>
  blockScreenshots(on: boolean): Promise<boolean> // no browser can: false
  showFirstFrame(): void // removes the static splash of index.html
}
