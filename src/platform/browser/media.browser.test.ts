/*
 * Runs the camera, microphone and player code in a real browser and judges it by what it writes
 * and shows. Cameras and microphones write to the files from openFiles, so tests remove the
 * folders they fill; the player reads a fixed clip from memory instead. Finished recordings are
 * parsed again by inspect, while recorded holds a test back until enough frames have been sent to
 * a worker. Places for pictures come from host and leave the page after each test.
 */
import { BlobSource, Input, MP4 } from 'mediabunny'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { openCameras } from '@/platform/browser/cameras'
import { paintCorrected } from '@/platform/browser/correctedFrame'
import { exposedSignals } from '@/platform/browser/exposure'
import { openFiles } from '@/platform/browser/files'
import { openMicrophone } from '@/platform/browser/microphone'
import { onEachFrame } from '@/platform/browser/picture'
import { openPlayers } from '@/platform/browser/players'
import { fixedClip } from '@/platform/fake/fixedMedia'
import { memoryFiles } from '@/platform/fake/memoryDisk'

/** Until so many further frames have gone into a recording, which leaves some out on a busy machine. */
async function recorded(count: number): Promise<void> {
  // The spy still passes every message on, so the recording goes ahead as usual. Restoring it at
  // the end makes the next call count from zero again.
  const sent = vi.spyOn(Worker.prototype, 'postMessage')
  const frames = () => sent.mock.calls.filter(([message]) => message.name === 'frame')
  await expect.poll(() => frames().length).toBeGreaterThanOrEqual(count)
  sent.mockRestore()
}
/**
 * The size is fixed because an empty div would otherwise have no height.
 */
const host = () => {
  const element = document.createElement('div')
  element.style.cssText = 'width:100px;height:80px'
  document.body.append(element)
  return element
}
async function inspect(file: Blob) {
  // MP4 is the only format offered, so a recording in another container fails here.
  const input = new Input({ source: new BlobSource(file), formats: [MP4] })
  const [video, audio] = [await input.getPrimaryVideoTrack(), await input.getPrimaryAudioTrack()]
  // Without a sound track `audio` stays null, and without a picture `width` is undefined, so one
  // helper serves clips and voice recordings.
  return {
    duration: await input.computeDuration(),
    width: await video?.getDisplayWidth(),
    audio: audio && [await audio.getCodec(), await audio.getSampleRate(), await audio.getNumberOfChannels()],
  }
}

afterEach(() => document.body.replaceChildren())

describe('camera', () => {
  it('shows itself at several places, photographs, and records through a change of lens', async () => {
    const files = await openFiles()
    const cameras = openCameras(files)
    const [lens] = await cameras.lenses()
    const camera = await cameras.open(lens!, true)
    const [first, second] = [host(), host()]
    const stops = [camera.mount(first), camera.mount(second)]
    // A video element can have only one parent, so the second place gets a canvas. When the first
    // place is given up, the video moves over to the second.
    expect([first.firstChild?.nodeName, second.firstChild?.nodeName]).toEqual(['VIDEO', 'CANVAS'])
    stops[0]!()
    expect(second.firstChild?.nodeName).toBe('VIDEO')

    await camera.setExposure(1)
    // Decoding the photo gives the size of the picture itself, to be compared with the size that
    // the state tells.
    const photo = await createImageBitmap(await files.blob(await camera.takePhoto()))
    expect([photo.width, photo.height]).toEqual([camera.state.value.width, camera.state.value.height])

    await camera.startRecording()
    // The refused second start must not disturb the first recording, which goes on below.
    await expect(camera.startRecording()).rejects.toMatchObject({ code: 'busy' })
    const begun = performance.now()
    await recorded(5)
    // The time up to the change of lens. A clip that broke off at the change could not last longer
    // than this, so the greater duration below shows that both parts are in one file.
    const firstSec = (performance.now() - begun) / 1000
    // The same lens will do: what counts is that the camera is set anew in the middle of a
    // recording.
    await camera.setLens(lens!)
    await recorded(5)
    const clip = await camera.stopRecording()
    expect(clip).toMatch(/^recordings\/\d+\.mp4$/)
    const { duration, width, audio } = await inspect(await files.blob(clip))
    expect(duration).toBeGreaterThan(firstSec)
    // Phones encode no more in time.
    expect(width).toBe(Math.min(photo.width, 1920))
    expect(audio?.[1]).toBe(44_100)
    // This recording is never stopped. Closing the camera has to finish it, which is why two MP4
    // files are expected.
    await camera.startRecording()
    await recorded(5)
    await camera.close()
    expect(files.list('recordings').filter((entry) => entry.path.endsWith('.mp4'))).toHaveLength(2)
    await files.remove('recordings')
  })

  it('is the main one of its side, also before anybody could ask for a lens by name', async () => {
    const { mediaDevices } = navigator
    // The real device is needed because the camera is truly opened further down; the other three
    // entries exist only in this list.
    const [real] = await mediaDevices.enumerateDevices().then((all) => all.filter(({ kind }) => kind === 'videoinput'))
    const phone = [
      ['wide', 'camera2 2, facing back'],
      ['front', 'camera2 1, facing front'],
      [real!.deviceId, 'camera2 0, facing back'],
      ['far', 'camera2 10, facing back'],
    ].map(([deviceId, label]) => ({ kind: 'videoinput', deviceId, label }) as MediaDeviceInfo)
    const enumerate = vi.spyOn(mediaDevices, 'enumerateDevices').mockResolvedValue(phone)
    const cameras = openCameras(await openFiles())
    // The order follows the number in the label: 0, 1, 2, 10. Compared as text, 10 would come
    // before 2.
    expect((await cameras.lenses()).map(({ id }) => id)).toEqual([real!.deviceId, 'front', 'wide', 'far'])

    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    // Only the first stream claims to come from the wide lens. Later calls reach the browser and
    // report their real device.
    const getUserMedia = vi.spyOn(mediaDevices, 'getUserMedia').mockImplementationOnce(async (constraints) => {
      const stream = await open(constraints)
      vi.spyOn(stream.getVideoTracks()[0]!, 'getSettings').mockReturnValue({ deviceId: 'wide' })
      return stream
    })
    const camera = await cameras.open({ id: '', facing: 'back' }, false)
    // The real id can appear here only if the camera did not settle for the first stream, which
    // called itself 'wide'.
    expect(camera.state.value.lens).toEqual({ id: real!.deviceId, facing: 'back' })
    await camera.close()
    enumerate.mockRestore()
    getUserMedia.mockRestore()
  })

  it('shows a stop more or less as so much light, and burns nothing out', () => {
    const ramp = new OffscreenCanvas(256, 1)
    // A grey ramp: pixel x has the signal x in red, green and blue. Indexes 364 to 366 give 91,
    // and index 367 is the opaque alpha of the same pixel.
    const signals = Uint8ClampedArray.from({ length: 1024 }, (_, at) => (at % 4 === 3 ? 255 : at >> 2))
    ramp.getContext('2d')!.putImageData(new ImageData(signals, 256), 0, 0)
    for (const gain of [0.25, 0.5, 1.2, 2, 4]) {
      const canvas = paintCorrected(new OffscreenCanvas(1, 1), ramp, { mirrored: false, gain })
      // The canvas began as a single pixel, so it must have grown to the size of the ramp; beyond
      // its edge everything would read as 0.
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, 256, 1)
      const own = exposedSignals(gain)
      // What is painted may differ from the computed curve by 3 of 255 levels at most.
      expect(own.filter((signal, at) => Math.abs(signal - data[at * 4]!) > 3)).toHaveLength(0)
      // Signals are not proportional to light, hence the power of 2.2. At gain 2 the signal 90
      // should become about 123, since 90 × 2^(1/2.2) ≈ 123.
      const light = (signal: number) => (signal / 255) ** 2.2
      expect(light(own[90]!) / light(90) / gain).toBeCloseTo(1, 1)
      // The first signal that turns fully white must lie above 240, if there is one. Plain
      // brightening at gain 4 would already reach white near 136.
      expect(own.indexOf(255)).toSatisfy((at) => at < 0 || at > 240)
    }
  })

  it('says so when the browser takes it away', async () => {
    const getUserMedia = vi.spyOn(navigator.mediaDevices, 'getUserMedia')
    const cameras = openCameras(await openFiles())
    const [lens] = await cameras.lenses()
    const camera = await cameras.open(lens!, false)
    const interrupted = vi.fn()
    camera.interrupted.listen(interrupted)
    // The latest call returned the stream that the camera now uses, so this is the very track it
    // listens to.
    const [track] = (await getUserMedia.mock.results.at(-1)!.value).getVideoTracks()
    // Stopping a track from code fires no 'ended' event, so the test sends it itself.
    track.dispatchEvent(new Event('ended'))
    expect(interrupted).toHaveBeenCalledOnce()
    // Neither the other lens nor the one before.
    getUserMedia.mockRejectedValue(new DOMException('Another page has it', 'NotReadableError'))
    await expect(camera.setLens(lens!)).rejects.toMatchObject({ code: 'busy' })
    // Once for the ended track, and once more because the failed change leaves the camera without
    // any stream.
    expect(interrupted).toHaveBeenCalledTimes(2)
    getUserMedia.mockRestore()
    await camera.close()
  })

  it('takes no photo before a new lens has a picture', async () => {
    const files = await openFiles()
    const cameras = openCameras(files)
    const [lens] = await cameras.lenses()
    const camera = await cameras.open(lens!, false)
    const photo = new Promise<string>((resolve) => {
      // The photo is asked for at the first change of state, while setLens may still be at work.
      // The listener removes itself first, so later changes take no further photos.
      const stop = camera.state.listen(() => {
        stop()
        resolve(camera.takePhoto())
      })
    })
    await camera.setLens(lens!)
    expect((await createImageBitmap(await files.blob(await photo))).width).toBe(camera.state.value.width)
    await camera.close()
    await files.remove('recordings')
  })

  it('leaves out a frame whose stream has just been changed for another', () => {
    const [video, seen] = [document.createElement('video'), vi.fn()]
    const told: VideoFrameRequestCallback[] = []
    // Collects the callbacks instead of waiting for frames; push returns the new length, which
    // passes for the handle.
    video.requestVideoFrameCallback = (callback) => told.push(callback)
    const stop = onEachFrame(video, seen)
    // The element has no stream, so it has no picture to hand on when the frame is announced.
    told[0]!(0, {} as VideoFrameCallbackMetadata)
    expect(seen).not.toHaveBeenCalled()
    // The skipped frame must still ask for the next one, or the picture would stand still from
    // then on.
    expect(told).toHaveLength(2)
    stop()
  })

  it('shows, photographs and records what is drawn of its frames, or keeps them plain', async () => {
    const files = await openFiles()
    const cameras = openCameras(files)
    const [lens] = await cameras.lenses()
    // Its size differs from that of the camera, so 90 by 60 in a result proves that the drawing
    // was used.
    const canvas = new OffscreenCanvas(90, 60)
    const context = canvas.getContext('2d')!
    const sizes = new Set<number>()
    let drawn = 0
    const draw = async (frame: VideoFrame) => {
      drawn++
      // Remembers how wide the frames arrive, for the comparison with the plain photo at the end.
      sizes.add(frame.displayWidth)
      context.fillStyle = 'rgb(200 0 0)'
      context.fillRect(0, 0, 90, 60)
      return canvas
    }
    const camera = await cameras.open(lens!, false, draw)
    const place = host()
    camera.mount(place)
    expect(camera.state.value).toMatchObject({ width: 90, height: 60 })
    const photo = await createImageBitmap(await files.blob(await camera.takePhoto()))
    const seen = new OffscreenCanvas(90, 60).getContext('2d')!
    for (const picture of [photo, place.querySelector('canvas')!]) {
      seen.drawImage(picture, 0, 0)
      // Compression may shift the red a little, so up to 3 levels away from 200 is accepted.
      expect(Math.abs(seen.getImageData(45, 30, 1, 1).data[0]! - 200)).toBeLessThan(4)
    }
    await camera.startRecording()
    // Frames were drawn before the recording too, so only those after this point count.
    const before = drawn
    await expect.poll(() => drawn).toBeGreaterThan(before + 5)
    expect(await inspect(await files.blob(await camera.stopRecording()))).toMatchObject({ width: 90 })
    await camera.close()

    const plain = await cameras.open(lens!, false, draw, 'plain')
    const shot = await createImageBitmap(await files.blob(await plain.takePhoto()))
    // With 'plain' the photo is as wide as the camera's own frames, not 90. The single entry also
    // shows that every frame came to the drawing in one width.
    expect([...sizes]).toEqual([shot.width])
    await plain.close()
    await files.remove('recordings')
  })
})

describe('microphone', () => {
  it('writes mono AAC and tells its level', async () => {
    const files = await openFiles()
    const recording = await openMicrophone(files).record('voice/one.m4a')
    const levels: number[] = []
    recording.levels.listen((level) => levels.push(level))
    await expect.poll(() => levels.length).toBeGreaterThan(40)
    // The test's microphone is silent between its beeps, on a busy machine for long.
    await expect.poll(() => Math.max(...levels)).toBeGreaterThan(-40)
    expect(await recording.stop()).toBe('voice/one.m4a')
    const { duration, audio } = await inspect(await files.blob('voice/one.m4a'))
    expect(duration).toBeGreaterThan(0.8)
    expect(audio).toEqual(['aac', 44_100, 1])
    // Levels are decibels below full scale, so 0 is the loudest possible.
    expect(Math.max(...levels)).toBeLessThanOrEqual(0)
    // A cancelled recording leaves no file behind.
    await (await openMicrophone(files).record('voice/two.m4a')).cancel()
    expect(files.has('voice/two.m4a')).toBe(false)
    await files.remove('voice')
  })

  it('can try the same file again after a failure', async () => {
    const files = await openFiles()
    // Fails once only. The second try uses the real method, and the same path must be free again.
    vi.spyOn(AudioWorklet.prototype, 'addModule').mockRejectedValueOnce(new Error('offline'))
    await expect(openMicrophone(files).record('voice/one.m4a')).rejects.toThrow('offline')
    await (await openMicrophone(files).record('voice/one.m4a')).cancel()
  })
})

describe('player', () => {
  it('plays, seeks, ends and tells its state', async () => {
    const files = memoryFiles()
    await files.write('clip.mp4', fixedClip)
    const player = await openPlayers(files).open('clip.mp4')
    expect(player.state.value).toMatchObject({ playing: false, width: 64, height: 48 })
    expect(player.state.value.duration).toBeCloseTo(1, 1)
    await player.seek(0.5)
    expect(player.state.value.position).toBeCloseTo(0.5, 1)
    // A busy page could hear of the start after the end.
    player.setLooping(true)
    // While the clip loops it cannot end, so giving up one of two places can be checked at
    // leisure. Looping is then switched off to let it reach its end.
    await player.play()
    const stop = player.mount(host())
    player.mount(host())
    stop()
    expect(player.state.value.playing).toBe(true)
    player.setLooping(false)
    await expect.poll(() => player.state.value.ended).toBe(true)
    player.close()
    // The same path now holds text, which the player must refuse with a code of its own rather
    // than wait for a picture.
    await files.write('clip.mp4', 'no video')
    await expect(openPlayers(files).open('clip.mp4')).rejects.toMatchObject({ code: 'unsupported' })
  })

  it('stays paused when its start is refused after that', async () => {
    const files = memoryFiles()
    await files.write('clip.mp4', fixedClip)
    const player = await openPlayers(files).open('clip.mp4')
    const start = vi.spyOn(HTMLMediaElement.prototype, 'play')
    start.mockRejectedValueOnce(new DOMException('No touch yet', 'NotAllowedError'))
    // Not awaited, so that the pause comes before the refusal is dealt with.
    const playing = player.play()
    player.pause()
    await playing
    // After the pause the refused start must not be tried again, and play itself must not reject.
    expect(start).toHaveBeenCalledOnce()
    start.mockRestore()
    player.close()
  })
})
