/*
 * Runs the camera screen: it plans the next shot, feeds the live preview and turns shutter taps
 * into photos or clips. `usePlan` settles id, look and first edit before the shutter is tapped. An
 * effect passes them to the device camera for the preview, and the same id and edit go along with
 * the shot, so both agree. A photo renews the plan at once, a recording when it ends. The camera
 * begins on mount, and is closed on unmount and while the gallery is open.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { logWarning } from '@/app/logging/log'
import { navigator } from '@/app/routing/navigator'
import { useScreenMetrics } from '@/app/screen'
import { CameraBottomBar } from '@/funnel_vintagecam/camera/CameraBottomBar'
import styles from '@/funnel_vintagecam/camera/CameraPage.module.css'
import { openCameraPicker } from '@/funnel_vintagecam/camera/CameraPickerPage'
import { CameraTopBar } from '@/funnel_vintagecam/camera/CameraTopBar'
import {
  type CaptureSettings,
  firstSettings,
  longestClipSec,
  nextTimerValue,
} from '@/funnel_vintagecam/camera/captureSettings'
import { deviceCamera } from '@/funnel_vintagecam/camera/deviceCamera'
import { loadAhead } from '@/funnel_vintagecam/camera/loadAhead'
import { shutterSamples } from '@/funnel_vintagecam/camera/shutterSound'
import { useCountdown, useNotice, useRecordingClock } from '@/funnel_vintagecam/camera/timers'
import { Viewfinder } from '@/funnel_vintagecam/camera/Viewfinder'
import funnel from '@/funnel_vintagecam/funnel.module.css'
import { openGallery } from '@/funnel_vintagecam/gallery/GalleryPage'
import { newGalleryItemId } from '@/funnel_vintagecam/gallery/galleryStore'
import { type CameraMode, currentModeCamera, loadVintageCameraConfig } from '@/funnel_vintagecam/shots/catalogue'
import { initialEditRecordFor, type VintageCamCropRect } from '@/funnel_vintagecam/shots/editRecords'
import { firstLeak, frameOfShot, looksOfShot } from '@/funnel_vintagecam/shots/shotLooks'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { AppSlider } from '@/gui_widgets/controls/AppSlider'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { textsOf, useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'

/**
 * Made once when the module loads and reused for each photo.
 */
const sound = shutterSamples()

/** The middle of a frame of this size in the shape of the viewfinder. */
function shownPart(width: number, height: number, shape: number): VintageCamCropRect {
  // The shares of width and height that are kept, limited to 1 so that nothing beyond the frame is
  // asked for. A frame of 1600 by 900 with shape 1.5 keeps 900 * 1.5 / 1600 = 0.84 of its width
  // and all of its height, so left is about 0.08 and right about 0.92.
  const [across, down] = [Math.min(1, (height * shape) / width), Math.min(1, width / shape / height)]
  return { left: (1 - across) / 2, top: (1 - down) / 2, right: (1 + across) / 2, bottom: (1 + down) / 2 }
}

/** What the next shot will be: its chance is decided before the shutter, so that it is what one sees. */
function usePlan(settings: CaptureSettings) {
  // Set when the looks cannot be loaded, so that the preview starts without them instead of
  // waiting for a catalogue.
  const [isPlain, setPlain] = useState(false)
  const catalogue = useLoaded(loadVintageCameraConfig, [], {
    failed: (error) => {
      logWarning('VintageCam has no looks', error)
      setPlain(true)
    },
  })
  const camera = useValue(deviceCamera().camera)
  // Until the camera reports a size, 2 by 3 yields the upright shape.
  const [size, setSize] = useState({ width: 2, height: 3 })
  useEffect(() => {
    if (!camera) return
    const note = () => {
      const { width, height } = camera.state.value
      // A size of 0 is skipped, since `shownPart` divides by it. Returning the old object for an
      // equal size keeps `firstEdit` from being made anew at each change of the camera's state.
      if (width && height) setSize((old) => (old.width === width && old.height === height ? old : { width, height }))
    }
    note()
    return camera.state.listen(note)
  }, [camera])
  // The light leak is worked out from look and id, so the id must be settled before the shot; it
  // stays until `renew` is called.
  const [id, setId] = useState(newGalleryItemId)
  const { mode, cameraIds, lookStrength } = settings
  const look = catalogue ? currentModeCamera(catalogue, mode, cameraIds[mode]) : null
  // A square frame counts as upright.
  const shape = size.width > size.height ? 3 / 2 : 2 / 3
  const firstEdit = useMemo(() => {
    // At strength 0 no leak is planned, and both leak fields stay out of the record.
    const leak = lookStrength > 0 ? firstLeak(look?.id ?? null, id) : null
    return initialEditRecordFor(
      {
        lookId: look?.id ?? null,
        lutIntensity: lookStrength,
        cropRect: shownPart(size.width, size.height, shape),
        ...(leak && { lightLeakIntensity: leak.intensity, lightLeakTone: leak.tone }),
      },
      mode,
    )
  }, [look, id, mode, lookStrength, size, shape])
  return { catalogue, isPlain, look, shape, id, firstEdit, renew: useCallback(() => setId(newGalleryItemId()), []) }
}

export function CameraPage() {
  const texts = useTexts('vintagecam')
  const service = deviceCamera()
  const camera = useValue(service.camera)
  const recording = useValue(service.recording)
  const [settings, setSettings] = useState(firstSettings)
  const set = (change: Partial<CaptureSettings>) => setSettings((old) => ({ ...old, ...change }))
  const { mode, timer, lookStrength } = settings
  const plan = usePlan(settings)
  const { catalogue, isPlain, look, shape, firstEdit, id } = plan
  const metrics = useScreenMetrics()
  // Wide and low, like a phone on its side: 900 by 400 counts, 1280 by 800 does not.
  const isLying = metrics.width > metrics.height && metrics.height < 520
  const [blinks, setBlinks] = useState(0)
  const [fresh, setFresh] = useState<{ id: string; url: string } | null>(null)
  const viewfinder = useRef<HTMLDivElement>(null)
  const notice = useNotice()
  /** Tapped, and not running yet; a second tap ends it as soon as it runs. */
  const [isStarting, setStarting] = useState(false)
  // A ref, because the `record` call that is still starting must see what a later tap wrote.
  const endsAtOnce = useRef(false)
  // Tells `browse`, once the gallery is closed, whether this page is still mounted.
  const isOpen = useRef(true)

  useEffect(() => {
    logScreenView('vin_camera')
    void service.begin()
    // The first sound of a page takes a while to come: that is not the shutter's.
    platform().device.playSound(new Float32Array(1))
    // `keepAwake` answers later. If the page has gone by then, the cleanup has already called this
    // empty function, so `gone` makes the late answer release at once.
    let awake = () => {}
    let gone = false
    void platform()
      .device.keepAwake()
      .then((stop) => {
        awake = stop
        if (gone) stop()
      })
    const stop = service.interrupted.listen(
      // It is in the gallery all the same.
      ({ isKept }) => {
        const { recordingStoppedAndKept, recordingStopped } = textsOf('vintagecam')
        void showMessageBar(isKept ? recordingStoppedAndKept : recordingStopped, { success: isKept })
      },
    )
    // Set here as well as at creation, because the cleanup clears it and the ref survives when
    // React's strict mode runs the effect twice.
    isOpen.current = true
    return () => {
      gone = true
      isOpen.current = false
      awake()
      // Listening ends after the close has settled, so an interruption that is announced during
      // the close is still shown.
      void service.close().finally(stop)
    }
  }, [service])

  useEffect(() => {
    // Nothing is shown until it is known whether there are looks.
    if (!catalogue && !isPlain) return
    const now = new Date()
    // The preview's looks and frame are worked out for an uncropped picture, as `shape` is passed
    // separately below. The shot keeps the crop in `firstEdit`.
    const record = firstEdit && { ...firstEdit, cropRect: { left: 0, top: 0, right: 1, bottom: 1 } }
    const looks = record && catalogue ? looksOfShot(record, { id, kind: mode, capturedAt: now }, catalogue) : {}
    const frame = record ? frameOfShot(record, mode) : undefined
    // 80 percent of the longer screen side in device pixels, at most 1280: a side of 800 gives 640
    // at ratio 1, and at ratio 3 it would be 1920, so 1280 is used.
    const side = Math.min(1280, Math.max(metrics.width, metrics.height) * devicePixelRatio * 0.8)
    // A photo gets its frame around it; a clip keeps its size.
    service.show({
      shape,
      side,
      looks: mode === 'video' ? { ...looks, frame } : looks,
      ...(mode === 'photo' && { frame }),
    })
  }, [service, catalogue, isPlain, firstEdit, id, mode, shape, metrics])

  useEffect(() => {
    if (camera && catalogue) void loadAhead(catalogue)
  }, [camera, catalogue])

  const present = (error: unknown) => void errorPresenter().present(error)
  const takePhoto = () => {
    const { device } = platform()
    device.playSound(sound)
    device.vibrate('medium')
    setBlinks((count) => count + 1)
    // Started before `renew`, so that the picture is copied before the next plan can change the
    // viewfinder. Without a look on show null is passed, and `fresh` stays as it was.
    const seen = smallPicture(service.hasLook.value ? viewfinder.current : null).then(
      (url) => url && setFresh({ id, url }),
    )
    // Does not wait for the photo, so the next shot gets its own id straight away. The `id` and
    // `firstEdit` of this closure still belong to the present shot, so the call below uses the
    // right ones.
    plan.renew()
    service.takePhoto({ id, capturedAt: new Date(), firstEdit }).catch(async (error) => {
      // If the thumbnail arrived after the reset, the tile would show a photo that failed.
      await seen
      setFresh(null)
      present(error)
    })
  }
  const countdown = useCountdown(takePhoto)
  const { cancel } = countdown
  // Whoever hides the app while it counts wants no photo of what comes next.
  useEffect(() => {
    if (!camera) cancel()
  }, [camera, cancel])
  const stopRecording = async () => {
    const seen = smallPicture(viewfinder.current).then((url) => url && setFresh({ id, url }))
    // `present` answers nothing, so after a failure `item` is undefined and the thumbnail is taken
    // back below.
    const item = await service.stopRecording().catch(present)
    await seen
    // It failed, or was a slip of the finger.
    if (!item) setFresh(null)
  }
  // The effect below returns `renew` as its cleanup, so it runs when `recording` turns false, not
  // when it turns true.
  const { renew } = plan
  // What one sees stays the same throughout a recording.
  useEffect(() => (recording ? renew : undefined), [recording, renew])
  const clock = useRecordingClock(recording, () => void stopRecording())
  const record = async () => {
    platform().device.vibrate('medium')
    // Asks the service itself, as the rendered `recording` may lag behind a quick tap.
    if (service.recording.value) return stopRecording()
    // A second tap during the start sets this flag and leaves; the first call reads it once the
    // recording runs and stops it. A tap that begins a new start clears it.
    endsAtOnce.current = isStarting
    if (isStarting) return
    setStarting(true)
    try {
      const hears = await service.startRecording({ id, capturedAt: new Date(), firstEdit })
      if (!hears) notice.show(texts.noSoundWithoutMicrophone, 3500)
      if (endsAtOnce.current) await stopRecording()
    } catch (error) {
      present(error)
    } finally {
      setStarting(false)
    }
  }
  // In photo mode a tap during the countdown cancels it, and without a camera the tap is logged
  // but takes nothing.
  const tapShutter = () => {
    logAnalyticsEvent('vin_shutter_tap', { camera: look?.id ?? 'none', mode })
    if (mode === 'video') void record()
    else if (countdown.left !== null) countdown.cancel()
    else if (service.camera.value) {
      if (timer) countdown.start(timer)
      else takePhoto()
    }
  }
  const nextTimer = () => {
    const next = nextTimerValue(timer)
    set({ timer: next })
    if (next) notice.show(texts.secondsShort({ seconds: next }), 1200)
    else notice.hide()
  }
  const pick = async () => {
    let isChoosing = true
    const choosing = openCameraPicker(mode, look?.id ?? null)
    // Whatever is chosen shows at once.
    const all = catalogue?.[mode].map((one) => {
      // Prepared at strength 100, because a pick resets the strength to 100 below.
      const record = initialEditRecordFor({ lookId: one.id, lutIntensity: 100 }, mode)!
      return looksOfShot(record, { id, kind: mode, capturedAt: new Date() }, catalogue)
    })
    // The callback turns false once the picker has closed, which lets the preparation learn that
    // it is no longer needed.
    void service.prepare(all ?? [], () => isChoosing)
    const picked = await choosing
    isChoosing = false
    // Leaving the picker without a choice changes nothing; a choice replaces the camera of this
    // mode alone.
    if (picked) setSettings((old) => ({ ...old, cameraIds: { ...old.cameraIds, [mode]: picked }, lookStrength: 100 }))
  }
  const browse = async () => {
    // Not awaited, so the gallery opens without delay.
    void service.close()
    await openGallery()
    // From here the tile follows the gallery's items again, which may have changed meanwhile.
    setFresh(null)
    // Both may have been left at once.
    if (isOpen.current) void service.open()
  }
  const changeMode = (next: CameraMode) => set({ mode: next })

  const isBusy = recording || isStarting || countdown.left !== null
  const latestBusy = useLatest(isBusy)
  return (
    <div className={funnel.room}>
      <h1 className="unseen">{texts.oldCam}</h1>
      <div className={styles.page} data-lying={isLying || undefined}>
        <CameraTopBar
          settings={settings}
          isBusy={isBusy}
          onBack={() => !latestBusy.current && void navigator().leave()}
          onModeChange={changeMode}
          onFlash={() => void service.setFlash(!service.flash.value).catch(present)}
          onTimer={nextTimer}
          onFlip={() => void service.flip().catch(present)}
        />
        <div ref={viewfinder} className={styles.stage}>
          <Viewfinder
            shape={shape}
            seconds={recording ? clock : null}
            notice={countdown.left === null ? notice.text : String(countdown.left)}
            isLarge={countdown.left !== null || Boolean(notice.text && notice.text.length < 5)}
            blinks={blinks}
          />
        </div>
        <div className={styles.strength} key={look?.id}>
          <AppSlider
            value={lookStrength}
            startValue={100}
            disabled={recording || isStarting}
            label={texts.lookStrength}
            activeColor="#c0c0c0"
            inactiveColor="rgb(192 192 192 / 40%)"
            thumbColor="#e8e8e8"
            onChanged={(next) => set({ lookStrength: next })}
          />
          <output>{lookStrength}</output>
        </div>
        <CameraBottomBar
          mode={mode}
          isRecording={recording}
          isStarting={isStarting && !recording}
          isBusy={isBusy}
          canShoot={camera !== null}
          share={clock / longestClipSec}
          look={look}
          fresh={fresh}
          onShutter={tapShutter}
          onGallery={() => void browse()}
          onPick={() => void pick()}
        />
      </div>
    </div>
  )
}

/** What the viewfinder shows now, for the corner where the shot will lie. The shutter does not wait for it. */
async function smallPicture(host: HTMLElement | null): Promise<string | null> {
  const picture = host?.querySelector('canvas')
  // Without a canvas, or with one of width 0, there is nothing to copy.
  if (!picture?.width) return null
  // Brings the shorter side to 160: a canvas of 1200 by 800 has scale 0.2 and becomes 240 by 160.
  const scale = 160 / Math.min(picture.width, picture.height)
  const [width, height] = [Math.round(picture.width * scale), Math.round(picture.height * scale)]
  // A failure here costs the thumbnail only, not the shot.
  const small = await createImageBitmap(picture, { resizeWidth: width, resizeHeight: height }).catch(() => null)
  if (!small) return null
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')!.drawImage(small, 0, 0)
  // Frees the bitmap's memory now instead of leaving it to garbage collection.
  small.close()
  return canvas.toDataURL('image/jpeg', 0.8)
}
