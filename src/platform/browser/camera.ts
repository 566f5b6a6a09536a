import { lenses, mediaError, recordingsFolder } from '@/platform/browser/cameras'
import { correctedFrame, loadPhotos, photoOf } from '@/platform/browser/codec'
import { sizeOf } from '@/platform/browser/correctedFrame'
import { drawnVideo } from '@/platform/browser/drawnVideo'
import { signalOf } from '@/platform/browser/exposure'
import { keepStorage } from '@/platform/browser/files'
import { plainSound } from '@/platform/browser/microphone'
import { onEachFrame, pictureOf } from '@/platform/browser/picture'
import { loadRecorder, type Recorder, startRecorder } from '@/platform/browser/recorder'
import type { Camera, DrawFrame, FrameCorrection, Lens } from '@/platform/camera'
import { PlatformError } from '@/platform/errors'
import { type Files, nextTimeMs } from '@/platform/files'
import { Notifier, type Stop, ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

const photoQuality = 0.95
/** Photos are frames: as many pixels as the camera gives in a steady picture. */
const largest = { width: { ideal: 4096 }, height: { ideal: 3072 } }
const steadyFps = 24
/** Recordings need no more than this on their longer side, and phones encode no more in time. */
const recordedSide = 1920
/** A lamp needs this long until the exposure has followed it. */
const lampMs = 450
/** Whoever taps faster than photos are made waits a little, before the memory is full. */
const photosAtOnce = 6
/** So long after a shot nothing large is done: the screen answers the tap first. */
const answerMs = 30
/** What the picture can be brightened and darkened by where the camera itself cannot. */
const drawnExposure = { min: -2, max: 2 }

/** What track capabilities and constraints know beyond the DOM types. */
interface CameraAbilities extends MediaTrackCapabilities {
  torch?: boolean
  exposureCompensation?: { min: number; max: number }
}
type CameraSetting = { torch: boolean } | { exposureCompensation: number }

export async function openCamera(
  files: Files,
  first: Lens,
  audio: boolean,
  draw?: DrawFrame,
  keeps: 'drawn' | 'plain' = 'drawn',
): Promise<Camera> {
  let [track, lens] = await openLens(first)
  const video = document.createElement('video')
  Object.assign(video, { muted: true, playsInline: true, autoplay: true })
  /** What the camera itself cannot do for the exposure. */
  let gain = 1
  const correction = (): FrameCorrection => ({ mirrored: lens.facing !== 'back', gain })
  const view = draw ? drawnVideo(draw, video, correction) : null
  const interrupted = new Notifier()
  let sound: MediaStreamTrack | null = null
  try {
    if (audio) sound = await openSound()
    await show()
    await view?.now()
  } catch (error) {
    track.stop()
    sound?.stop()
    throw error
  }

  const ownExposure = abilities().exposureCompensation
  /** What is photographed and recorded. */
  const kept = view && keeps === 'drawn' ? view.element : video
  const state = new ValueNotifier({ lens, ...sizeOf(kept), audio, recording: false })
  const change = (next: Partial<typeof state.value>) => {
    state.value = { ...state.value, ...next }
  }
  const picture = view ? pictureOf(view.element) : pictureOf(video, () => void video.play().catch(() => {}))
  const stopView = view ? onEachFrame(video, () => void view.next()) : () => {}
  let ev = 0
  let flash: Parameters<Camera['setFlash']>[0] = 'off'
  let recording: { recorder: Recorder; stopFrames: Stop } | null = null
  let darken: Stop = () => {}
  let closed = false

  const noteSize = () => {
    const { width, height } = sizeOf(kept)
    if (width !== state.value.width || height !== state.value.height) change({ width, height })
  }
  video.onresize = noteSize
  view?.changes.listen(noteSize)

  async function show() {
    track.onended = () => interrupted.notify()
    video.srcObject = new MediaStream([track])
    video.style.transform = correction().mirrored ? 'scaleX(-1)' : ''
    await video.play()
  }
  function abilities(): CameraAbilities {
    return track.getCapabilities?.() ?? {}
  }
  const apply = (setting: CameraSetting) =>
    track.applyConstraints({ advanced: [setting as MediaTrackConstraintSet] }).catch((error) => {
      throw mediaError(error, 'camera')
    })

  /** The torch where there is one, else the screen. */
  const light = async (on: boolean, wholeScreen = false) => {
    darken()
    darken = () => {}
    if (abilities().torch) await apply({ torch: on })
    else if (on && state.value.lens.facing === 'front') darken = lightScreen(wholeScreen)
  }
  const applyFlash = () => light(flash === 'torch')
  /** The lamp of one shot must not go out over the next one, and a new lens has no picture at first. */
  let last: Promise<unknown> = Promise.resolve()
  const inTurn = <T>(action: () => Promise<T>): Promise<T> => {
    const done = last.then(action)
    last = done.catch(() => {})
    return done
  }
  const photos = new Set<Promise<unknown>>()

  const applyExposure = async () => {
    const isOwn = ownExposure && abilities().exposureCompensation
    if (isOwn) await apply({ exposureCompensation: ev })
    gain = isOwn ? 1 : 2 ** ev
    video.style.filter = gain === 1 ? '' : `brightness(${signalOf(gain)})`
  }
  function addFrame(recorder: Recorder) {
    const [own, size, correct] = [sizeOf(video), recordedSize(sizeOf(video)), correction()]
    const isPlain = !correct.mirrored && correct.gain === 1 && own.width - size.width < 2
    recorder.addFrame(video, isPlain ? undefined : (frame) => correctedFrame(frame, correct, size))
  }

  /** The present frame and how it is to be seen. */
  async function takeFrame(): Promise<[VideoFrame | ImageBitmap, FrameCorrection]> {
    const isLit = flash === 'always'
    try {
      if (isLit) {
        await light(true, true)
        await wait(lampMs)
      }
      if (kept === video) {
        const [frame, correct] = [new VideoFrame(video, { timestamp: 0 }), correction()]
        await wait(answerMs)
        return [await copyOf(frame), correct]
      }
      await view!.now()
      return [await createImageBitmap(kept), { mirrored: false, gain: 1 }]
    } catch (cause) {
      throw new PlatformError('failed', 'The camera delivers no picture', { cause })
    } finally {
      if (isLit) await light(false)
    }
  }

  /** Answers when the frame is taken. */
  async function shoot(): Promise<{ photo: Promise<Blob> }> {
    while (photos.size >= photosAtOnce) await Promise.race(photos)
    const photo = photoOf(...(await takeFrame()), photoQuality)
    const made: Promise<unknown> = photo.catch(() => {}).then(() => photos.delete(made))
    photos.add(made)
    return { photo }
  }

  async function changeLens(next: Lens): Promise<void> {
    const old = lens
    await light(false)
    // A phone runs one camera at a time.
    track.stop()
    try {
      ;[track, lens] = await openLens(next)
      change({ lens })
    } catch (error) {
      ;[track, lens] = await openLens(old).catch((lost) => {
        interrupted.notify()
        throw lost
      })
      throw error
    } finally {
      await show()
    }
    await applyExposure()
    await applyFlash()
  }

  const camera: Camera = {
    mount: picture.mount,
    state,
    interrupted,
    exposure: ownExposure ?? drawnExposure,
    get hasTorch() {
      return abilities().torch === true
    },
    async openSound() {
      sound ??= await openSound()
      // Somebody may answer long after the camera has closed.
      if (closed) sound.stop()
      change({ audio: true })
    },
    setLens: (next) => inTurn(() => changeLens(next)),
    async setFlash(mode) {
      flash = mode
      await applyFlash()
    },
    async setExposure(next) {
      ev = clamp(next, camera.exposure.min, camera.exposure.max)
      await applyExposure()
    },
    async takePhoto(announce) {
      const path = `${recordingsFolder}/${nextTimeMs()}.jpg`
      const shot = inTurn(shoot)
      await announce?.(path)
      await files.write(path, await (await shot).photo)
      return path
    },
    async startRecording(announce) {
      if (recording || state.value.recording) throw new PlatformError('busy', 'A recording runs already')
      change({ recording: true })
      try {
        void keepStorage()
        const path = `${recordingsFolder}/${nextTimeMs()}.mp4`
        await announce?.(path)
        const recorder = await startRecorder(
          files,
          { path, video: recordedSize(sizeOf(kept)), keep: true },
          sound && { track: sound, channels: sound.getSettings().channelCount === 1 ? 1 : 2 },
        )
        const stopFrames =
          kept === video
            ? onEachFrame(video, () => addFrame(recorder))
            : view!.changes.listen(() => recorder.addFrame(kept))
        recording = { recorder, stopFrames }
        return path
      } catch (error) {
        change({ recording: false })
        throw error
      }
    },
    async stopRecording() {
      if (!recording) throw new PlatformError('failed', 'No recording runs')
      const { recorder, stopFrames } = recording
      recording = null
      stopFrames()
      try {
        return await recorder.stop()
      } finally {
        change({ recording: false })
      }
    },
    async close() {
      if (closed) return
      closed = true
      try {
        await last
        if (recording) await camera.stopRecording()
      } finally {
        darken()
        stopView()
        track.stop()
        sound?.stop()
        video.srcObject = null
        picture.remove()
      }
    },
  }
  // The line may be gone when somebody has found their motif.
  for (const load of [loadPhotos, loadRecorder])
    void load().catch((error) => console.warn('Not all that the camera needs is loaded', error))
  return camera
}

/** Before the first permission nobody can name a lens: the browser takes any of that side, which may be a wide one. */
async function openLens(wanted: Lens): Promise<[MediaStreamTrack, Lens]> {
  const track = await openTrack(wanted)
  if (wanted.id) return [track, wanted]
  const known = await lenses()
  const given = known.find(({ id }) => id === track.getSettings().deviceId)
  const main = known.find(({ facing }) => facing === given?.facing)
  if (!given || !main || given.facing === 'external' || main === given) return [track, given ?? wanted]
  track.stop()
  return [await openTrack(main), main]
}

async function openTrack({ id, facing }: Lens): Promise<MediaStreamTrack> {
  const which = id ? { deviceId: { exact: id } } : { facingMode: facing === 'front' ? 'user' : 'environment' }
  const open = async (frameRate: ConstrainDoubleRange) => {
    const stream = await navigator.mediaDevices.getUserMedia({ video: { ...which, ...largest, frameRate } })
    return stream.getVideoTracks()[0]!
  }
  try {
    return await open({ ideal: 30, min: steadyFps }).catch((error) => {
      if ((error as Error).name !== 'OverconstrainedError') throw error
      return open({ ideal: 30 })
    })
  } catch (error) {
    throw mediaError(error, 'camera')
  }
}

async function openSound(): Promise<MediaStreamTrack> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: plainSound }).catch((error) => {
    throw mediaError(error, 'microphone')
  })
  return stream.getAudioTracks()[0]!
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** The frame in memory of its own, and closes it: a camera has few, and stands still while all are held. */
async function copyOf(frame: VideoFrame): Promise<VideoFrame | ImageBitmap> {
  try {
    const { format, visibleRect, timestamp, colorSpace } = frame
    if (!format || !visibleRect) return await createImageBitmap(frame)
    const bytes = new Uint8Array(frame.allocationSize())
    const layout = await frame.copyTo(bytes)
    const { width: codedWidth, height: codedHeight } = visibleRect
    return new VideoFrame(bytes, {
      format,
      codedWidth,
      codedHeight,
      timestamp,
      layout,
      colorSpace: colorSpace.toJSON(),
    })
  } finally {
    frame.close()
  }
}

/** Encoders take no odd sizes. */
function recordedSize({ width, height }: { width: number; height: number }) {
  const scale = Math.min(1, recordedSide / Math.max(width, height))
  return { width: Math.round(width * scale) & ~1, height: Math.round(height * scale) & ~1 }
}

/** A white screen, or a white frame around the picture for as long as somebody has to see it. */
function lightScreen(whole: boolean): Stop {
  const lamp = document.createElement('div')
  lamp.style.cssText = `position:fixed;inset:0;z-index:2147483647;pointer-events:none;${
    whole ? 'background:#fff' : 'box-shadow:inset 0 0 6vmin 9vmin #fff'
  }`
  document.body.append(lamp)
  return () => lamp.remove()
}
