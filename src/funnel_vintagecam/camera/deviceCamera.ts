import { engine, platform, service } from '@/app/environment'
import { UserFacingError } from '@/app/errors'
import { logError, logWarning } from '@/app/logging/log'
import { newestOnly } from '@/app/logging/serialQueue'
import type { CameraId } from '@/engine/looks/camera/cameras'
import type { Looks } from '@/engine/looks/looks'
import type { Viewfinder } from '@/engine/looks/viewfinder'
import type { View } from '@/engine/looks/viewfinderWorker'
import { claimRecordings, keepShot, notePlan, type ShotPlan } from '@/funnel_vintagecam/gallery/captures'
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
  readonly plan: ShotPlan
}

/**
 * The device's camera for the camera page: open while the page is seen, with what the person has set. What it takes goes
 * into the gallery as it came.
 */
export class DeviceCameraService {
  readonly availability = new ValueNotifier<CameraAvailability>('opening')
  readonly camera = new ValueNotifier<Camera | null>(null)
  /** The picture looks as the shot will. Until then nobody should see it. */
  readonly hasLook = new ValueNotifier(false)
  readonly lenses = new ValueNotifier<readonly Lens[]>([])
  readonly recording = new ValueNotifier(false)
  readonly flash = new ValueNotifier(false)
  /** In stops. */
  readonly exposure = new ValueNotifier(0)
  /** A recording ended with the camera: it is in the gallery by now, or could not be kept. */
  readonly interrupted = new Notifier<{ isKept: boolean }>()
  #viewfinder: Viewfinder | null = null
  #view: View | null = null
  /** The old camera that one looks through. */
  #chosen: CameraId | null = null
  #wanted = false
  #changing: Promise<unknown> = Promise.resolve()
  #lens: Lens | null = null
  #running: RunningRecording | null = null
  /** A recording that ended is still written for a moment; the next one waits for that. */
  #finishing: Promise<unknown> = Promise.resolve()
  /** Shots on their way into the gallery. */
  readonly #coming = new Set<Promise<unknown>>()
  #release: Release | null = null

  constructor() {
    platform().device.lifecycle.listen((state) => {
      if (!this.#wanted) return
      if (state === 'resumed') void this.#inTurn(() => this.#open())
      else void this.#inTurn(() => this.#close())
    })
  }

  /** Opens the camera for somebody new to it: nothing is set yet. */
  begin(): Promise<void> {
    this.#lens = null
    this.flash.value = false
    this.exposure.value = 0
    return this.open()
  }

  /** Opens the camera as it was left, unless the person has to be asked first; `asks` does that. */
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
    // At strength 0 it is still the same one.
    const chosen = view.looks.taken?.camera ?? this.#chosen
    // A shot taken now has the new camera already.
    if (chosen !== this.#chosen) this.hasLook.value = false
    this.#chosen = chosen
    this.#view = view
    void this.#showIn(this.#viewfinder)
  }

  async #showIn(viewfinder: Viewfinder | null): Promise<void> {
    const view = this.#view
    if (!viewfinder || !view) return
    await viewfinder.show(view)
    if (viewfinder === this.#viewfinder && view === this.#view) this.hasLook.value = true
  }

  /** Makes looks ready while nobody sees the viewfinder. */
  async prepare(all: readonly Looks[], isHidden: () => boolean): Promise<void> {
    for (const looks of all) {
      if (!isHidden()) return
      await this.#viewfinder?.prepare(looks).catch((error) => logWarning('A look is not ready', error))
    }
  }

  setExposure(ev: number): Promise<void> {
    this.exposure.value = ev
    return this.#expose(ev)
  }

  readonly #expose = newestOnly(async (ev: number) => this.camera.value?.setExposure(ev))

  async setFlash(on: boolean): Promise<void> {
    this.flash.value = on
    try {
      await this.camera.value?.setFlash(flashMode(on, this.recording.value))
    } catch (error) {
      this.flash.value = !on
      throw error
    }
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
  async takePhoto(plan: ShotPlan): Promise<void> {
    try {
      const taking = this.#present().takePhoto((path) => notePlan(path, plan))
      await this.#whole(taking.then((path) => keepShot(path, plan)))
    } catch (error) {
      throw new CameraFailure('couldNotSaveThePhoto', error)
    }
  }

  /** Answers whether the recording has sound. */
  async startRecording(plan: ShotPlan): Promise<boolean> {
    const camera = this.#present()
    await this.#finishing
    try {
      const hears = await camera.openSound().then(
        () => true,
        (error) => {
          logWarning('VintageCam records without sound', error)
          return false
        },
      )
      return await this.#inTurn(async () => {
        // Whoever was asked for the microphone may have left meanwhile.
        if (this.camera.value !== camera) return true
        const path = await camera.startRecording((path) => notePlan(path, plan))
        this.#running = { path, plan }
        this.recording.value = true
        if (this.flash.value)
          await camera.setFlash('torch').catch((error) => logWarning('VintageCam has no torch', error))
        return hears
      })
    } catch (error) {
      throw new CameraFailure('couldNotStartTheCamera', error)
    }
  }

  /** Answers null where nothing runs, or nothing was recorded yet. */
  async stopRecording(): Promise<GalleryItem | null> {
    const camera = this.camera.value
    if (!this.#running || !camera) return null
    const running = this.#takeRunning()!
    const finishing = camera.stopRecording().catch((error) => {
      // A slip of the finger: what there is shows nothing.
      if (!(error instanceof PlatformError && error.code === 'aborted')) throw error
    })
    this.#finishing = finishing.catch(() => {})
    try {
      return await this.#whole(
        finishing.then(() => {
          if (this.flash.value) void camera.setFlash('always').catch(() => {})
          return keepShot(running.path, running.plan)
        }),
      )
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

  /** Nobody else may bring it in meanwhile, also after the camera has closed. */
  async #whole<T>(work: Promise<T>): Promise<T> {
    this.#coming.add(work)
    try {
      return await work
    } finally {
      this.#coming.delete(work)
    }
  }

  async #open(): Promise<void> {
    // Nobody may be seen by a camera that they don't see: it opens when they are back.
    if (this.camera.value || !this.#wanted || platform().device.lifecycle.value !== 'resumed') return
    this.availability.value = 'opening'
    const { cameras } = platform()
    const viewfinder = engine().openViewfinder()
    this.#viewfinder = viewfinder
    void this.#showIn(viewfinder)
    try {
      const lenses = await cameras.lenses()
      const lens = this.#lens ?? lenses.find(({ facing }) => facing === 'back') ?? lenses[0]
      if (!lens) throw new PlatformError('not-found', 'There is no camera')
      const camera = await cameras.open(lens, false, viewfinder.draw, 'plain')
      this.#release ??= await claimRecordings()
      this.lenses.value = await cameras.lenses()
      if (this.exposure.value) await camera.setExposure(this.exposure.value).catch(() => {})
      if (this.flash.value) await camera.setFlash('always').catch(() => {})
      camera.interrupted.listen(() => void this.#openAnew(camera))
      this.camera.value = camera
      this.availability.value = 'ready'
    } catch (error) {
      this.#closeViewfinder()
      logWarning('The camera did not open', error)
      this.availability.value = reasonOf(error)
    }
  }

  /** Every further shot would show what the camera saw last. */
  async #openAnew(lost: Camera): Promise<void> {
    await this.#inTurn(async () => this.camera.value === lost && this.#close())
    if (this.#wanted) await this.open()
  }

  async #close(): Promise<void> {
    const camera = this.camera.value
    if (!camera) return
    const running = this.#takeRunning()
    this.camera.value = null
    this.availability.value = 'opening'
    await camera.close().catch((error) => logWarning('The camera did not close cleanly', error))
    this.#closeViewfinder()
    if (running) {
      const { path, plan } = running
      await this.#whole(keepShot(path, plan)).then(
        (item) => item && this.interrupted.notify({ isKept: true }),
        (error) => {
          logError('An interrupted recording could not be kept', error)
          this.interrupted.notify({ isKept: false })
        },
      )
    }
    void Promise.allSettled(this.#coming).then(() => this.#leave())
  }

  #closeViewfinder(): void {
    this.#viewfinder?.close()
    this.#viewfinder = null
    this.hasLook.value = false
  }

  /** Whatever is left behind from now on may be brought in by others. */
  #leave(): void {
    if (this.camera.value || this.#coming.size) return
    void this.#release?.()
    this.#release = null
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
