/*
 * Assembles a platform that needs no real camera, store or cloud, out of small fakes that keep
 * their state in memory and deliver fixed media. One file store is handed to the cameras, the
 * microphone, the players and the codec, so a path that one of them delivers can be opened by
 * another. A test steers the fakes through the same objects that their methods read, such as the
 * queue of picker answers or the permission table, and afterwards looks at what was shared, saved
 * or shown. Parts given as `changes` take the place of the fake ones.
 */
import type { Ad, AdEvent, Ads } from '@/platform/ads'
import { openCodec } from '@/platform/browser/codec'
import { openPlayers } from '@/platform/browser/players'
import type { Camera, Cameras, Lens, Microphone, Recording } from '@/platform/camera'
import type { Device, Metrics } from '@/platform/device'
import { PlatformError } from '@/platform/errors'
import { fakeCloud } from '@/platform/fake/fakeCloud'
import { memoryPreferences } from '@/platform/fake/fakeCloudHost'
import { fakeCodec } from '@/platform/fake/fakeCodec'
import { fixedClip, fixedPhoto, fixedVoice } from '@/platform/fake/fixedMedia'
import { memoryFiles } from '@/platform/fake/memoryDisk'
import { nameOf } from '@/platform/filePaths'
import { type Files, nextTimeMs } from '@/platform/files'
import type { Handover } from '@/platform/handover'
import { mediaTypeOf } from '@/platform/mediaType'
import type { Notice, Notices } from '@/platform/notices'
import { Notifier, ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'
import type { PermissionKind, PermissionStatus, Permissions } from '@/platform/permissions'
import type { Picker } from '@/platform/picker'
import type { Platform } from '@/platform/platform'
import type { Players } from '@/platform/player'

/**
 * Decided once, when the module loads: a `document` that is defined later does not switch the
 * players and the codec.
 */
const inBrowser = typeof document !== 'undefined'

/**
 * A whole platform over memory. Beside what the app sees, each part has what a test wants to set or to look at. In browser
 * tests pictures and videos are the real ones.
 */
export function fakePlatform<C extends Partial<Platform> = Record<never, never>>(changes?: C) {
  const files = memoryFiles()
  const cloud = fakeCloud()
  // `satisfies` checks the parts against `Platform` and still keeps their own wider types, so a
  // test can reach extras like `answers` or `shown`. A request for which the cloud has no answer
  // ends as a 404 with an empty body, not as a rejection.
  const own = {
    files,
    preferences: memoryPreferences(),
    device: fakeDevice(),
    permissions: fakePermissions(),
    picker: fakePicker(),
    cameras: fakeCameras(files),
    microphone: fakeMicrophone(files),
    players: inBrowser ? openPlayers(files) : fakePlayers(files),
    codec: inBrowser ? openCodec(files) : fakeCodec(files),
    handover: fakeHandover(),
    notices: fakeNotices(),
    ads: fakeAds(),
    cloud,
    http: (async (url, request) =>
      cloud.http(url, request) ?? { status: 404, headers: new Headers(), body: new Uint8Array() }) as Platform['http'],
  } satisfies Platform
  // A given part replaces the fake one as a whole, nothing is merged inside it. The cast gives
  // such a key the type of what was passed in, so a test sees its own extras there.
  return { ...own, ...changes } as Omit<typeof own, keyof C> & C
}

/**
 * Typed as `ValueNotifier` so that a test can assign `value` and play a resize, a pause or a lost
 * connection.
 */
type Settable = {
  metrics: ValueNotifier<Metrics>
  lifecycle: ValueNotifier<Device['lifecycle']['value']>
  online: ValueNotifier<boolean>
  reducedMotion: ValueNotifier<boolean>
}

function fakeDevice(): Device & Settable {
  const metrics: Metrics = {
    width: 390,
    height: 844,
    pixelRatio: 2,
    keyboard: 0,
    safe: { top: 0, right: 0, bottom: 0, left: 0 },
  }
  return {
    app: { appName: 'Tavimo', packageName: 'app.tavimo', version: '1.0.0', buildNumber: '1', buildSignature: '' },
    facts: { brand: 'Test', model: 'Node', release: '1', sdkLevel: null, physical: false },
    metrics: new ValueNotifier(metrics),
    lifecycle: new ValueNotifier<Device['lifecycle']['value']>('resumed'),
    online: new ValueNotifier(true),
    reducedMotion: new ValueNotifier(false),
    savesData: () => false,
    locales: ['en-US'],
    firstLink: null,
    links: new Notifier<string>(),
    // Fixed to UTC, so that results do not depend on the zone of the machine that runs the tests.
    timeZone: () => ({ id: 'UTC', offsetMinutes: 0 }),
    lockOrientation() {},
    vibrate() {},
    playSound() {},
    // Resolves to a function, because the caller gets something to call later; here that does
    // nothing.
    keepAwake: async () => () => {},
    blockScreenshots: async () => false,
    showFirstFrame() {},
  }
}

function fakePermissions(): Permissions & { statuses: Record<PermissionKind, PermissionStatus> } {
  const statuses: Record<PermissionKind, PermissionStatus> = {
    camera: 'granted',
    microphone: 'granted',
    notifications: 'granted',
    photos: 'granted',
  }
  // Both look into the table at the time of the call, so setting `statuses.camera` counts from the
  // next call on. A request changes nothing by itself: what is denied there stays denied.
  return { statuses, status: async (kind) => statuses[kind], request: async (kind) => statuses[kind] }
}

/** Each pick takes the next of `answers`: paths of files that the test wrote. Without one it is a closed chooser. */
function fakePicker(): Picker & { answers: string[][] } {
  // The methods hold on to this very array. A test has to push into it, as assigning another array
  // to `answers` would not reach them.
  const answers: string[][] = []
  const next = async () => answers.shift() ?? []
  // Uses up a whole answer even if it holds several paths: with [['a', 'b'], ['c']] the first call
  // gives 'a', the second 'c', and the third null.
  const one = async () => (await next())[0] ?? null
  const several = async (limit: number) => (await next()).slice(0, limit)
  return {
    answers,
    dateOf: () => null,
    photo: one,
    photos: several,
    video: one,
    media: several,
    audio: one,
    // Takes from the same queue as the other picks. The text inside each `File` is the path
    // itself; name and type are derived from the path, so 'in/cat.png' becomes 'cat.png' with ten
    // bytes.
    originals: async (limit) =>
      (await several(limit)).map((path) => new File([path], nameOf(path), { type: mediaTypeOf(path) })),
  }
}

const lenses: Lens[] = [
  { id: 'back', facing: 'back' },
  { id: 'front', facing: 'front' },
]

function fakeCameras(files: Files): Cameras {
  // The path is handed out only after the write has ended, so whoever receives it can read the
  // file at once.
  const deliver = async (path: string, content: Uint8Array) => {
    await files.write(path, content)
    return path
  }
  const open = async (lens: Lens, audio: boolean): Promise<Camera> => {
    const state = new ValueNotifier({ lens, width: 64, height: 48, audio, recording: false })
    // Carries the name from `startRecording` to the call that ends the recording, which is when
    // the file is written.
    let path = ''
    // Guards both directions: a second start and a stop without a start throw 'failed' and leave
    // the state as it was.
    const record = (recording: boolean) => {
      if (state.value.recording === recording)
        throw new PlatformError('failed', recording ? 'A recording runs already' : 'No recording runs')
      state.value = { ...state.value, recording }
    }
    return {
      state,
      interrupted: new Notifier(),
      exposure: { min: -2, max: 2 },
      hasTorch: true,
      async openSound() {
        state.value = { ...state.value, audio: true }
      },
      mount: () => () => {},
      async setLens(next) {
        state.value = { ...state.value, lens: next }
      },
      async setFlash() {},
      async setExposure() {},
      async takePhoto(announce) {
        // `nextTimeMs` never repeats a number, so two photos within one millisecond still get two
        // names.
        const photo = `recordings/${nextTimeMs()}.jpg`
        // The caller hears the path before anything is written, and the write waits until it has
        // dealt with that.
        await announce?.(photo)
        return deliver(photo, fixedPhoto)
      },
      async startRecording(announce) {
        // Has to come first: a refused second start must not replace the `path` of the recording
        // that is running.
        record(true)
        path = `recordings/${nextTimeMs()}.mp4`
        await announce?.(path)
        return path
      },
      async stopRecording() {
        record(false)
        return deliver(path, fixedClip)
      },
      async close() {
        // Closing in the middle of a recording still saves the clip under its announced path;
        // closing an idle camera writes nothing.
        if (!state.value.recording) return
        record(false)
        await deliver(path, fixedClip)
      },
    }
  }
  return { lenses: async () => lenses, open }
}

function fakeMicrophone(files: Files): Microphone {
  return {
    async record(path) {
      return {
        levels: new Notifier<number>(),
        seconds: 0,
        interrupted: new Notifier(),
        // Nothing exists at `path` before this, therefore `cancel` has nothing to clean up.
        async stop() {
          await files.write(path, fixedVoice)
          return path
        },
        async cancel() {},
      } satisfies Recording
    },
  }
}

/** Every video lasts one second and ends when it is told to. */
function fakePlayers(files: Files): Players {
  return {
    async open(path) {
      // The content is not used. Waiting for it makes `open` reject when the file cannot be read.
      await files.blob(path)
      const state = new ValueNotifier({ playing: false, ended: false, position: 0, duration: 1, width: 64, height: 48 })
      const change = (next: Partial<typeof state.value>) => {
        state.value = { ...state.value, ...next }
      }
      return {
        state,
        mount: () => () => {},
        // The position does not advance by itself, and `ended` only becomes true when a test sets
        // it through `state`. Playing or seeking clears it again.
        play: async () => change({ playing: true, ended: false }),
        pause: () => change({ playing: false }),
        seek: async (seconds) => change({ position: clamp(seconds), ended: false }),
        setVolume() {},
        setLooping() {},
        close: () => change({ playing: false }),
      }
    },
  }
}

interface HandedOver {
  shared: Parameters<Handover['share']>[0][]
  saved: string[]
  opened: string[]
  /**
   * Wrapped in an object so that the test and `pasteText` look at the same place after `copyText`
   * has replaced the string.
   */
  clipboard: { text: string | null }
}

function fakeHandover(): Handover & HandedOver {
  const { shared, saved, opened, clipboard }: HandedOver = {
    shared: [],
    saved: [],
    opened: [],
    clipboard: { text: null },
  }
  return {
    shared,
    saved,
    opened,
    clipboard,
    needsTap: false,
    async share(what) {
      shared.push(what)
      return 'completed'
    },
    async saveToGallery(paths) {
      saved.push(...paths)
    },
    async copyText(text) {
      clipboard.text = text
    },
    pasteText: async () => clipboard.text,
    openUrl(url) {
      const allowed = /^(https?|mailto|tel):/.test(url)
      if (allowed) opened.push(url)
      return allowed
    },
    webFrame: (url) => (/^https?:/.test(url) ? { src: url, sandbox: 'allow-scripts allow-forms' } : null),
  }
}

function fakeNotices(): Notices & { shown: Map<string, Notice> } {
  const shown = new Map<string, Notice>()
  return {
    shown,
    async show(notice) {
      // Keyed by id: a second notice with the same id replaces the first, and `cancel` with an
      // unknown id changes nothing.
      shown.set(notice.id, notice)
      return true
    },
    async cancel(id) {
      shown.delete(id)
    },
  }
}

/** Ads that are watched to their end at once. */
function fakeAds(): Ads {
  return {
    async load(format) {
      const events = new Notifier<AdEvent>()
      return {
        events,
        show() {
          // Both events are sent while `show` runs, the reward before the dismissal, so listeners
          // have to be on `events` before that call. Formats other than 'rewarded' only tell of
          // the dismissal.
          if (format === 'rewarded') events.notify({ kind: 'reward', amount: 1, type: 'reward' })
          events.notify({ kind: 'dismissed' })
        },
        close() {},
      } satisfies Ad
    },
  }
}
