/*
 * Runs films through createFilm and reopenFilm on a fake device with a fake backend, and checks
 * which clips, files, steps and messages come of it. The bytes of a fake medium are JSON that
 * describes it, so probe and backend read the same facts. Its codec picks the behaviour: 'slow'
 * waits, 'old' cannot be opened here, 'cut' gets its length from the backend. Clips may still
 * arrive after a film has opened, hence the polls. The tests share slow, device and told, which
 * beforeEach resets.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { Deferred } from '@/app/logging/runner'
import type { Engine } from '@/engine/engine'
import type { MediaProbe } from '@/engine/media/probe'
import { setMuted } from '@/gui_editor_video/film/edits/values'
import { type FilmSession, mostSteps } from '@/gui_editor_video/session/FilmSession'
import { createFilm, reopenFilm } from '@/gui_editor_video/session/openFilm'
import { uploadSound } from '@/gui_editor_video/sound/soundActions'
import { fakePlayer } from '@/gui_editor_video/testing'
import { videoTools } from '@/gui_editor_video/videoTools'
import { overlayNotices } from '@/gui_widgets/popups/notices'
import type { FakeCloud } from '@/platform/fake/fakeCloud'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { nameOf } from '@/platform/filePaths'

/** Clips whose bytes are their own description; `ready` lets a slow one be read. */
const film = (name: string, info: Partial<MediaProbe> | null = {}) =>
  new File(
    [JSON.stringify(info && { duration: 4, width: 1920, height: 1080, fps: 30, isDecodable: true, ...info })],
    name,
    {
      type: 'video/mp4',
    },
  )
/**
 * The probe waits for the promise that is here when it has read a 'slow' clip, so a test has to
 * put its own in before it adds one.
 */
let slow: Promise<unknown>
let device: ReturnType<typeof fakePlatform<Record<never, never>>>

/** What it says of itself, to those who know its codec. */
const described = async (bytes: Blob): Promise<Partial<MediaProbe> | null> => JSON.parse(await bytes.text())

/** The backend reads old films too, and answers one that browsers show. */
async function openBackend({ auth, documents, server }: FakeCloud): Promise<void> {
  await auth.signInAnonymously()
  const add = documents.add.bind(documents)
  // Each added document is taken for a job and answered before add returns, so whoever awaits it
  // finds the job finished or failed.
  documents.add = async (collection, data, id) => {
    const added = await add(collection, data, id)
    const sent = (name: string) => server.file(`${auth.user.value!.uid}/remote/${name}`)
    const info = await described((sent('video.mp4') ?? sent('sound.m4a'))!)
    const saved = info?.codec === 'cut' ? { duration: 2 } : {}
    // The last codec wins: 'old' comes back as 'avc', which the probe no longer turns down, and
    // 'cut' with a duration of 0 comes back with 2 seconds.
    if (info) server.finishJob(id!, film('converted', { ...info, ...saved, codec: 'avc' }), 'mp4')
    else server.failJob(id!, 415, 'bad_media')
    return added
  }
}

beforeEach(async () => {
  slow = Promise.resolve()
  const probe: Engine['probe'] = async (path) => {
    // The real one reads what is still being stored.
    await new Promise((resolve) => setTimeout(resolve, 5))
    const info = platform().files.has(path) ? await described(await platform().files.blob(path)) : null
    if (info?.codec === 'slow') await slow
    // A missing file, a description of null and the codec 'old' all give null; only the backend's
    // answer tells the last two apart.
    return info?.codec === 'old' ? null : (info as MediaProbe | null)
  }
  const engine = { probe, openFilmPlayer: async () => fakePlayer(), openThumb: async () => null }
  device = fakePlatform()
  setEnvironment(new AppEnvironment(device, engine as unknown as Engine))
  appRegistry().add({ tools: videoTools })
  told.clear()
  overlayNotices().notices.listen((notices) => {
    for (const notice of notices) if (notice.kind === 'toast') told.set(notice.id, notice.text)
  })
  await openBackend(device.cloud)
})

const begin = (...files: File[]) => createFilm(files, Promise.resolve(fakePlayer()))
const clipsOf = ({ kept }: FilmSession) => kept.videoClips.map(({ clipId }) => clipId)
/** What a person was told, also when it has left the screen. */
const told = new Map<number, string>()
const said = () => [...told.values()]
const fileOf = (id: string) => `clips/${id}/0/video.mp4`
/**
 * Leaves out info.json, which keepFacts writes at its own pace. Notes such as arriving.json stay
 * in, so a list without them also shows that they were cleared away.
 */
const mediaOf = ({ procFolder }: FilmSession) =>
  platform()
    .files.list(`${procFolder}clips`, true)
    .flatMap(({ path, folder }) => (folder || path.endsWith('info.json') ? [] : path.slice(procFolder.length)))

test('a film opens with the first clip that is ready; each one comes into its place, and broken ones are named', async () => {
  const ready = new Deferred()
  slow = ready.promise
  const session = (await begin(
    film('a', { codec: 'slow' }),
    film('b', { height: 0 }),
    film('c'),
    film('d', { width: 0 }),
  ))!
  await expect.poll(() => session.media.arriving.value.map(({ name }) => name)).toEqual(['a'])
  // Ids follow the places in the selection, so c is clip_2 although it comes first. There is one
  // step because createFilm adds its clips with isStep false: they cannot be taken back.
  expect([clipsOf(session), session.steps.all.length]).toEqual([['clip_2'], 1])
  await expect.poll(() => said().at(-1)).toMatch(/^“b”, “d” cannot be used/)
  ready.complete()
  await expect.poll(() => clipsOf(session)).toEqual(['clip_0', 'clip_2'])
  await expect.poll(() => mediaOf(session)).toEqual(['clips/clip_0/0/video.mp4', 'clips/clip_2/0/video.mp4'])
})

test('clips that are added together are taken back together, also when one comes later', async () => {
  const ready = new Deferred()
  const session = (await begin(film('a')))!
  slow = ready.promise
  const adding = session.media.add([film('b'), film('c', { codec: 'slow' }), film('d')])
  await expect.poll(() => clipsOf(session)).toEqual(['clip_0', 'clip_1', 'clip_3'])
  session.step(-1)
  expect(clipsOf(session)).toEqual(['clip_0'])
  ready.complete()
  await adding
  // c has arrived while its step was undone: the film keeps to clip_0, and c waits in the step
  // ahead, between b and d.
  expect(clipsOf(session)).toEqual(['clip_0'])
  session.step(1)
  expect(clipsOf(session)).toEqual(['clip_0', 'clip_1', 'clip_2', 'clip_3'])
  expect(session.canStep(1)).toBe(false)
})

test('an open tool takes back what it has done, also once the oldest steps make way for new ones', async () => {
  const session = (await begin(film('a')))!
  const mute = () => session.change((film) => setMuted(film, !film.isMuted))
  for (let step = 0; step < mostSteps; step++) mute()
  session.begin('voiceOver')
  // The history is full, so this step pushes out the oldest and the others move down by one. The
  // place where the tool began has to move along: as a fixed index it would now point at the
  // newest step, and nothing could be taken back.
  mute()
  expect(session.canStep(-1)).toBe(true)
  session.step(-1)
  expect(session.canStep(-1)).toBe(false)
})

test('a clip that the app has made becomes a film of its own, and stays where it is', async () => {
  const made = 'projects/5/proc/1.mp4'
  await platform().files.write(made, film('a'))
  const session = (await createFilm([made], Promise.resolve(fakePlayer())))!
  expect(clipsOf(session)).toEqual(['clip_0'])
  await expect.poll(() => mediaOf(session)).toEqual(['clips/clip_0/0/video.mp4'])
  expect(platform().files.has(made)).toBe(true)
})

test('what this browser cannot open, or not to its end, is converted; only what the backend cannot read is damaged', async () => {
  const untyped = new File([film('old.mpg', { codec: 'old' })], 'old.mpg')
  const session = (await begin(untyped, film('broken.avi', null), film('cut.mp4', { codec: 'cut', duration: 0 })))!
  await expect.poll(() => clipsOf(session)).toEqual(['clip_0', 'clip_2'])
  await expect.poll(said).toEqual([expect.stringMatching(/^“broken.avi” cannot be used/)])
  // convertClip writes converted.mp4 beside the clip and then moves it over video.mp4, so neither
  // folder holds a second file.
  await expect.poll(() => mediaOf(session)).toEqual(['clips/clip_0/0/video.mp4', 'clips/clip_2/0/video.mp4'])
})

test('a sound that this browser cannot play is converted, too', async () => {
  const session = (await begin(film('a')))!
  await platform().files.write('picked/song.wma', film('song.wma', { codec: 'old', hasAudio: true }))
  device.picker.answers.push(['picked/song.wma'])
  await uploadSound(session)
  expect(session.kept.audioClips).toMatchObject([{ label: 'song', audioFilePath: expect.stringMatching(/\.m4a$/) }])
})

test('without a clip that can be used nothing is left of a film', async () => {
  expect(await begin(film('a', null))).toBeNull()
  // The folder was made before the clip was tried; createFilm closes the session and removes it
  // when no clip has come in.
  expect(platform().files.list('projects')).toEqual([])
  await expect.poll(said).toEqual([expect.stringMatching(/^“a” cannot be used/)])
})

test('where films cannot be shown, or no project made, nothing is left of one', async () => {
  await expect(createFilm([film('a')], Promise.reject(new Error('No decoder')))).rejects.toThrow('No decoder')
  expect(platform().files.list('projects')).toEqual([])
  const player = fakePlayer()
  const close = vi.spyOn(player, 'close')
  vi.spyOn(platform().files, 'makeFolder').mockRejectedValue(new Error('Full'))
  await expect(createFilm([film('a')], Promise.resolve(player))).rejects.toThrow('Full')
  // openWith has the player closed without waiting for it, so this may come after the error.
  await vi.waitFor(() => expect(close).toHaveBeenCalled())
})

test('a clip that was on its way when the film was left is there when it opens again; one never stored is told of', async () => {
  const ready = new Deferred()
  const session = (await begin(film('a'), film('b')))!
  await expect.poll(() => clipsOf(session)).toHaveLength(2)
  slow = ready.promise
  void session.media.add([film('c', { codec: 'slow' })], { behind: 'clip_0' })
  await expect.poll(() => mediaOf(session).map(nameOf)).toContain('arriving.json')
  session.seek(1.5)
  await session.close()
  ready.complete()
  // As if the whole app had been closed before all of one was copied, and before another one's note was gone.
  await platform().files.remove(`${session.procFolder}clips/clip_1/0/video.mp4`)
  // The film holds clip_0 already, so takeUp removes this note without reading the order in it.
  await platform().files.write(`${session.procFolder}clips/clip_0/0/arriving.json`, '{"ids":["clip_0"]}')

  const again = (await reopenFilm(session.folder))!
  expect(again.playhead.value).toBe(1.5)
  // takeUp goes on after reopenFilm has returned, as there are clips to show. clip_1 has no medium
  // and its probe gives null, so it is dropped; clip_2 has both medium and note, and comes in
  // behind clip_0.
  await expect.poll(() => clipsOf(again)).toEqual(['clip_0', 'clip_2'])
  expect(said()).toEqual([expect.stringContaining('were not saved yet')])
  await expect.poll(() => mediaOf(again)).toEqual(['clips/clip_0/0/video.mp4', 'clips/clip_2/0/video.mp4'])
  again.step(-1)
  // One step back takes out clip_2. clip_1 does not return, because it was lost from the earlier
  // step as well.
  expect(clipsOf(again)).toEqual(['clip_0'])
})

test('what was spoken when the page was killed lies at its place, once', async () => {
  const session = (await begin(film('a')))!
  const { files } = platform()
  const audio = `${session.procFolder}audio/voice_over_`
  await files.write(`${audio}1.m4a`, film('spoken', { duration: 5 }))
  // Of 5 recorded seconds the first 3 lie before beginSec. The other 2 are placed at second 1 of
  // the film, with a content offset of 3.
  await files.write(`${audio}1.json`, '{"startSec":1,"beginSec":3}')
  // The next start of the app finds this one, and of the others nothing was spoken.
  await files.write(`${audio}2.json`, '{"startSec":2,"beginSec":3}')
  await files.write(`${audio}3.m4a`, film('countdown', { duration: 2 }))
  await files.write(`${audio}3.json`, '{"startSec":2,"beginSec":3}')
  await files.write(`${audio}4.m4a`, film('unnoted'))
  // A film that is closed before it takes them keeps them.
  await session.close()
  for (let times = 0; times < 2; times++) {
    const again = (await reopenFilm(session.folder))!
    // The array has to match in length, so the second round fails if the voice is put in twice.
    expect(again.kept.audioClips).toMatchObject([{ startSec: 1, contentOffsetSec: 3, durationSec: 2 }])
    await again.close()
    const left = files.list(`${session.procFolder}audio`).map(({ path }) => nameOf(path))
    // Recording 3 ends at 2 seconds, before its beginSec of 3, and goes with its note; 4 goes
    // because neither a note nor a step names it.
    expect(left).toEqual(['voice_over_1.m4a', 'voice_over_2.json'])
    // The page died before the note was gone.
    await files.write(`${audio}1.json`, '{"startSec":1,"beginSec":3}')
  }
})

test('what lies on a film goes, too, when its file was never stored', async () => {
  const session = (await begin(film('a')))!
  await session.media.addOnTop(film('b'))
  await session.media.addOnTop(film('c'))
  const [b, c] = session.kept.videoOverlayClips
  await expect.poll(() => mediaOf(session)).toHaveLength(3)
  await session.close()
  await platform().files.remove(session.procFolder + b!.mediaOverlayPath)
  const again = (await reopenFilm(session.folder))!
  await expect.poll(() => again.kept.videoOverlayClips.map(({ clipId }) => clipId)).toEqual([c!.clipId])
  expect(said()).toEqual([expect.stringContaining('were not saved yet')])
})

test('a film whose steps cannot be read begins anew with what was made of its clips last; nothing of it is lost', async () => {
  const session = (await begin(film('a', { duration: 3 }), film('b', { duration: 5 })))!
  await expect.poll(() => clipsOf(session)).toHaveLength(2)
  await session.media.addOnTop(film('c'))
  await session.close()
  const [top] = session.kept.videoOverlayClips
  // A higher version of clip_0, with 4 seconds against 3, so the durations below tell which one
  // was taken.
  await platform().files.write(`${session.procFolder}clips/clip_0/1/video.mp4`, film('later', { duration: 4 }))
  await platform().files.write(`${session.procFolder}project_state.json`, '{')
  const again = (await reopenFilm(session.folder))!
  await expect.poll(() => again.kept.videoClips.map(({ durationSec }) => durationSec)).toEqual([4, 5])
  await again.close()
  const first = 'clips/clip_0/0/video.mp4'
  // The old folders end at clip_1, so new ids start at 1 + 1 = 2, and the two newest media now lie
  // under clip_2 and clip_3. The older version of clip_0 and the overlay stay: removeUnused
  // removes nothing while a state file is set aside.
  expect(mediaOf(again).sort()).toEqual([first, ...['clip_2', 'clip_3'].map(fileOf), top!.mediaOverlayPath])
})
