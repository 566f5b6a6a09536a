import { engine, platform, service } from '@/app/environment'
import { UserFacingError } from '@/app/errors'
import { logError, logWarning } from '@/app/logging/log'
import { newestOnly } from '@/app/logging/serialQueue'
import type { Viewfinder } from '@/engine/looks/viewfinder'
import type { View } from '@/engine/looks/viewfinderWorker'
import {
  claimRecordings,
  keepPhoto,
  keepRecording,
  notePlan,
  type ShotPlan,
} from '@/funnel_vintagecam/gallery/captures'
import type { GalleryItem } from '@/funnel_vintagecam/gallery/galleryStore'
import { textsOf } from '@/l10n/useTexts'
import type { Camera, Lens } from '@/platform/camera'
import { PlatformError } from '@/platform/errors'
import { Notifier, ValueNotifier } from '@/platform/notifier'
import type { Release } from '@/platform/oneTabAtATime'

/** Why there is no picture, as far as a person can do something about it. */
export type CameraAvailability =
  'opening' | 'ready' | 'requestable' | 'blocked' | 'missing' | 'insecure' | 'inUse' | 'failed'

class CameraFailure extends UserFacingError {
  override name = 'CameraFailure'
  constructor(
    readonly text: 'couldNotStartTheCamera' | 'couldNotSaveThePhoto' | 'recordingStopped',
    cause?: unknown,
  ) {
    super(`The camera failed: ${text}`, { cause })
    // A person reads one sentence; why it was said stands in the log.
    logError(this.message, cause)
  }
  get userMessage(): string {
    if (this.cause instanceof UserFacingError) return this.cause.userMessage
    const isFull = this.cause instanceof PlatformError && this.cause.code === 'no-space'
    return isFull ? textsOf('common').notEnoughSpace : textsOf('vintagecam')[this.text]
  }
}

function reasonOf(error: unknown): CameraAvailability {
  const code = error instanceof PlatformError ? error.code : undefined
  if (code === 'permission-denied') return 'blocked'
  if (code === 'not-found') return 'missing'
  if (code === 'unsupported') return 'insecure'
  return code === 'busy' ? 'inUse' : 'failed'
}

interface RunningRecording {
  readonly path: string
  readonly release: Release
}

/**
 * The device's camera for the camera page: open while the page is seen, with what the person has set. What it takes goes
 * into the gallery as it came.
 */
export class DeviceCameraService {
  readonly availability = new ValueNotifier<CameraAvailability>('opening')
  readonly camera = new ValueNotifier<Camera | null>(null)
  readonly lenses = new ValueNotifier<readonly Lens[]>([])
  readonly recording = new ValueNotifier(false)
  /** A recording that ended with the camera, and is in the gallery by now. */
  readonly interrupted = new Notifier<GalleryItem | null>()
  #viewfinder: Viewfinder | null = null
  #view: View | null = null
  #wanted = false
  #changing: Promise<unknown> = Promise.resolve()
  #lens: Lens | null = null
  #flash = false
  #exposure = 0
  #running: RunningRecording | null = null
  /** A recording that ended is still written for a moment; the next one waits for that. */
  #finishing: Promise<unknown> = Promise.resolve()

  constructor() {
    platform().device.lifecycle.listen((state) => {
      if (!this.#wanted) return
      if (state === 'resumed') void this.#inTurn(() => this.#open())
      else void this.#inTurn(() => this.#close())
    })
  }

  /** Opens the camera, unless the person has to be asked first; `asks` does that. */
  async open(asks = false): Promise<void> {
    this.#wanted = true
    if (!asks && !this.camera.value) {
      const status = await platform().permissions.status('camera')
      if (status !== 'granted') {
        const reasons = { denied: 'requestable', permanentlyDenied: 'blocked' } as const
        this.availability.value = reasons[status as keyof typeof reasons] ?? 'insecure'
        return
      }
    }
    await this.#inTurn(() => this.#open())
  }

  /** Ends a running recording and keeps it. */
  close(): Promise<void> {
    this.#wanted = false
    return this.#inTurn(() => this.#close())
  }

  show(view: View): void {
    this.#view = view
    this.#viewfinder?.show(view)
  }

  readonly setExposure = newestOnly(async (ev: number) => {
    this.#exposure = ev
    await this.camera.value?.setExposure(ev)
  })

  async setFlash(on: boolean): Promise<void> {
    await this.camera.value?.setFlash(flashMode(on, this.recording.value))
    this.#flash = on
  }

  async flip(): Promise<void> {
    const camera = this.camera.value
    const next = nextLens(this.lenses.value, camera?.state.value.lens)
    if (!camera || !next) return
    await this.#inTurn(async () => {
      await camera.setLens(next)
      this.#lens = next
      // After the first permission lenses have names.
      this.lenses.value = await platform().cameras.lenses()
    })
  }

  /** Takes one picture. It is safe when this resolves; its look follows. */
  async takePhoto(plan: ShotPlan): Promise<GalleryItem> {
    try {
      return await keepPhoto(await this.#present().takePhoto(), plan)
    } catch (error) {
      throw new CameraFailure('couldNotSaveThePhoto', error)
    }
  }

  /** Answers whether the recording has sound. */
  async startRecording(plan: ShotPlan): Promise<boolean> {
    const camera = this.#present()
    await this.#finishing
    const release = (await claimRecordings()) ?? (async () => {})
    try {
      const hears = await camera.openSound().then(
        () => true,
        (error) => {
          logWarning('VintageCam records without sound', error)
          return false
        },
      )
      const path = await camera.startRecording()
      this.#running = { path, release }
      this.recording.value = true
      // Without its note a recording is kept all the same, only not as it was seen.
      await notePlan(path, plan).catch((error) => logWarning('A recording runs without its note', error))
      if (this.#flash) await camera.setFlash('torch').catch((error) => logWarning('VintageCam has no torch', error))
      return hears
    } catch (error) {
      if (!this.#running) await release()
      throw new CameraFailure('couldNotStartTheCamera', error)
    }
  }

  async stopRecording(): Promise<GalleryItem | null> {
    const camera = this.camera.value
    if (!this.#running || !camera) return null
    const running = this.#takeRunning()!
    const finishing = camera.stopRecording()
    this.#finishing = finishing.catch(() => {})
    try {
      await finishing
      if (this.#flash) void camera.setFlash('always').catch(() => {})
      return await this.#keep(running)
    } catch (error) {
      throw new CameraFailure('recordingStopped', error)
    }
  }

  #present(): Camera {
    if (!this.camera.value) throw new PlatformError('failed', 'No camera is open')
    return this.camera.value
  }

  #takeRunning(): RunningRecording | null {
    const running = this.#running
    this.#running = null
    this.recording.value = false
    return running
  }

  async #keep({ path, release }: RunningRecording): Promise<GalleryItem> {
    try {
      return await keepRecording(path)
    } finally {
      await release()
    }
  }

  async #open(): Promise<void> {
    if (this.camera.value || !this.#wanted) return
    this.availability.value = 'opening'
    const { cameras } = platform()
    const viewfinder = engine().openViewfinder()
    if (this.#view) viewfinder.show(this.#view)
    try {
      const lenses = await cameras.lenses()
      const lens = this.#lens ?? lenses.find(({ facing }) => facing === 'back') ?? lenses[0]
      if (!lens) throw new PlatformError('not-found', 'There is no camera')
      const camera = await cameras.open(lens, false, viewfinder.draw, 'plain')
      this.#viewfinder = viewfinder
      this.lenses.value = await cameras.lenses()
      if (this.#exposure) await camera.setExposure(this.#exposure).catch(() => {})
      if (this.#flash) await camera.setFlash('always').catch(() => {})
      this.camera.value = camera
      this.availability.value = 'ready'
    } catch (error) {
      viewfinder.close()
      logWarning('The camera did not open', error)
      this.availability.value = reasonOf(error)
    }
  }

  async #close(): Promise<void> {
    const camera = this.camera.value
    if (!camera) return
    const running = this.#takeRunning()
    this.camera.value = null
    this.availability.value = 'opening'
    await camera.close().catch((error) => logWarning('The camera did not close cleanly', error))
    this.#viewfinder?.close()
    this.#viewfinder = null
    if (!running) return
    const item = await this.#keep(running).catch((error) => {
      logError('An interrupted recording could not be kept', error)
      return null
    })
    this.interrupted.notify(item)
  }

  /** Opening and closing never overlap: a phone has one camera. */
  #inTurn<T>(act: () => Promise<T>): Promise<T> {
    const done = this.#changing.then(act)
    this.#changing = done.catch(() => {})
    return done
  }
}

const flashMode = (on: boolean, records: boolean) => (on ? (records ? 'torch' : 'always') : 'off')

/** The other side of the phone; a computer's cameras take turns. */
export function nextLens(lenses: readonly Lens[], present: Lens | undefined): Lens | null {
  const others = lenses.filter(({ id, facing }) => id !== present?.id || facing !== present.facing)
  const opposite = present && { front: 'back', back: 'front', external: undefined }[present.facing]
  if (opposite)
    return (
      others.find(({ facing }) => facing === opposite) ?? others.find(({ facing }) => facing === 'external') ?? null
    )
  const at = lenses.findIndex(({ id }) => id === present?.id)
  return others.length ? lenses[(at + 1) % lenses.length]! : null
}

export const deviceCamera = service(() => new DeviceCameraService())
