/*
 * Runs changeClip against a fake platform and a fake engine, from the job that is sent to the clip
 * that the film holds afterwards. Each test opens a film, sends part of a clip, lets the fake
 * server finish or fail the job and waits until the session has taken the result in. Films are
 * JSON descriptions instead of video, so lengths and widths can be followed through sending,
 * writing and probing. The helpers share one device, which outlives a restart of the app. The last
 * tests cover the list of saved prompts and the choice of the seconds that are sent.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, engine, platform, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { analytics } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { parseContentSections } from '@/content/catalogue'
import type { Engine } from '@/engine/engine'
import { facesFile, trackOf } from '@/engine/film/faces/covers'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import { type ClipWish, changeClip } from '@/gui_editor_video/changing/changeClip'
import { newVersions } from '@/gui_editor_video/changing/newVersions'
import { savedPrompts } from '@/gui_editor_video/changing/savedPrompts'
import { evenFitSize, filmOfPart, shownPart, windowAt } from '@/gui_editor_video/changing/sendPart'
import { templateWish } from '@/gui_editor_video/changing/templateWish'
import { widerFilm } from '@/gui_editor_video/changing/widen'
import { cutOutClip } from '@/gui_editor_video/cutOut/cutOutClip'
import { setMatte } from '@/gui_editor_video/film/edits/cutOut'
import { duplicate } from '@/gui_editor_video/film/edits/duplicate'
import { setFaceBlur } from '@/gui_editor_video/film/edits/faceBlur'
import { remove } from '@/gui_editor_video/film/edits/remove'
import { setSpeed } from '@/gui_editor_video/film/edits/speed'
import { split } from '@/gui_editor_video/film/edits/split'
import { find } from '@/gui_editor_video/film/timeline'
import { filmResults } from '@/gui_editor_video/results/FilmResults'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { createFilm, reopenFilm } from '@/gui_editor_video/session/openFilm'
import { fakePlayer } from '@/gui_editor_video/testing'
import { videoTools } from '@/gui_editor_video/videoTools'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { renameProject } from '@/media/projects/projectChanges'
import { fakePlatform } from '@/platform/fake/fakePlatform'

/**
 * Files and cloud documents live here. Each test gets a new device, while restart() builds a new
 * app around the same one, so what was stored and which jobs were sent outlast a closed page.
 */
let device: ReturnType<typeof fakePlatform<Record<never, never>>>

/** Films whose bytes are their own description. */
const film = (duration: number, width = 1920) =>
  new File([JSON.stringify({ duration, width, height: 1080, fps: 30, isDecodable: true })], 'a.mp4', {
    type: 'video/mp4',
  })

const writeEmpty = (path: string) => platform().files.write(path, new Uint8Array(1))

/** Opens the app as after its page was closed. */
function restart(): void {
  // Parses the stored bytes as the JSON that film() wrote and gives null for a path that holds no
  // file. Whatever a test lets be probed as a film therefore has to come from film(); other bytes
  // would make JSON.parse throw.
  const probe: Engine['probe'] = async (path) => {
    // The real one reads what is still being stored.
    await new Promise((resolve) => setTimeout(resolve, 5))
    return platform().files.has(path) ? JSON.parse(new TextDecoder().decode(await platform().files.read(path))) : null
  }
  // Describes the written film by its first clip's length and the canvas width, which is how a
  // widened clip comes to report 2880 pixels when it is probed. The height stays at 1080 whatever
  // was asked for.
  const writeFilm: Engine['writeFilm'] = async ({ videoClips: [clip], canvasWidth }, _folder, path) =>
    platform().files.write(path, film(clip!.durationSec, canvasWidth))
  const thumb = { request: async () => null, requestEncoded: async () => new Uint8Array(1), close() {} }
  const openSession = () => ({ setBase: async () => {}, exportWithBorders: writeEmpty, close: async () => {} })
  const engine = { probe, writeFilm, openFilmPlayer: async () => fakePlayer(), openThumb: async () => thumb }
  // The engine object is new as well, so a spy or mock that a test has put on the earlier one does
  // not reach the app after a restart.
  setEnvironment(new AppEnvironment(device, { ...engine, vision: { openSession } } as unknown as Engine))
  const flow = { route: '/flow/run', videoRoute: '/flow/run' } as const
  appRegistry().add({
    tools: [
      ...videoTools,
      { kind: 'aiVideoEdit', price: 120, ...flow },
      { kind: 'outPaint', ...flow },
      { kind: 'eraser', videoRoute: '/video/erase' },
    ],
  })
}

// The order matters: restart() wraps the device that was just made, and the credits are stored
// under the user's uid, which exists only after signing in. Without the 1000 credits the priced
// jobs would have nothing to be paid from.
beforeEach(async () => {
  device = fakePlatform()
  restart()
  await device.cloud.auth.signInAnonymously()
  device.cloud.server.documents.patch(`userCredit/${device.cloud.auth.user.value!.uid}`, { pro_gift: 1000 })
})

const opened = async (seconds: number) => (await createFilm([film(seconds)], Promise.resolve(fakePlayer())))!
/**
 * Looks the clip up in the kept film at each call, because an edit or a result replaces that film.
 * A test that held on to an earlier item would go on reading the old version.
 */
const clip = (session: FilmSession, id = 'clip_0') => find(session.kept, id)!.item
/**
 * Each clip as version, start and length in seconds of the film, not of the file. Rounding to
 * three decimals keeps small errors of division out of the comparisons.
 */
const spans = ({ kept }: FilmSession) =>
  kept.videoClips.map((one) => [one.activeVersion, one.startSec, one.durationSec].map((value) => +value.toFixed(3)))
const jobPaths = () => device.cloud.server.documents.paths().filter((path) => path.startsWith('jobs/'))
/**
 * Finishes the job whose path comes last, which the tests take for the newest. A test that wants
 * to finish an earlier job has to keep its path before the next one is sent.
 */
const finish = (seconds: number) =>
  device.cloud.server.finishJob(jobPaths().at(-1)!.slice('jobs/'.length), film(seconds), 'mp4')
const finishPicture = () =>
  device.cloud.server.finishJob(jobPaths().at(-1)!.slice('jobs/'.length), new Blob(['picture']), 'png')
const wish: ClipWish = {
  kind: 'aiVideoEdit',
  prompt: 'evening light',
  isOwnPrompt: true,
  told: { event: 'aivid_edit', values: { source: 'new' } },
}
/**
 * Counts from the moment it is called, so it has to be set up before the result arrives. The
 * function it returns reads the log afresh each time and drops names that do not begin with aivid.
 */
const events = () => {
  const log = vi.spyOn(analytics(), 'event')
  return () => log.mock.calls.flatMap(([name]) => (name.startsWith('aivid') ? name : []))
}

test('only the chosen piece of a long clip changes, with its speed, and one step back it is as filmed', async () => {
  const session = await opened(20)
  // At double speed the first clip takes 10 seconds of the film but still shows seconds 0 to 20 of
  // its file. The copy keeps its 20 seconds and has to stay untouched throughout.
  session.change((now) => setSpeed(duplicate(now, 'clip_0'), 'clip_0', 2))
  const before = spans(session)
  const part = windowAt(shownPart(clip(session)), 6)
  expect(part).toEqual({ from: 6, to: 14 })
  await changeClip(session, clip(session), part, { ...wish, order: { seconds: 8 } })
  const sent = device.cloud.server.documents.read(jobPaths()[0]!)!.metadata_in
  expect(sent).toMatchObject({ creditdata: 160, path_in_video: 'remote/video.mp4' })
  expect(filmResults(session).workOn('clip_0', newVersions)).toBeDefined()

  // Whatever is done to the clip meanwhile, the result comes to its moments.
  session.change((now) => split(now, 'clip_0', 5))
  finish(8)
  await vi.waitFor(() =>
    expect(spans(session)).toEqual([
      [0, 0, 3],
      [1, 3, 2],
      [1, 5, 2],
      [0, 7, 3],
      [0, 10, 20],
    ]),
  )
  // The new file begins at second 6 of the old one, so the half that starts at second 10 is
  // trimmed by 10 - 6 = 4 seconds.
  expect(session.kept.videoClips[2]).toMatchObject({ trimStartSec: 4, lastAiEditPrompt: 'evening light' })
  // The first step takes back the result, the second the split. The result is thus a step of its
  // own, although nobody made an edit at that moment.
  session.step(-1)
  session.step(-1)
  expect(spans(session)).toEqual(before)
})

test('a matte comes also to the piece that something else was made of meanwhile', async () => {
  appRegistry().add({ tools: [{ kind: 'backgroundImage', route: '/flow/run', videoRoute: '/video/segment' }] })
  const session = await opened(8)
  await cutOutClip(session, clip(session), [{ second: 3, mask: new Blob(['mask']) }], { from: 0, to: 6 })
  // Kept now, because the change of the second half adds another job and finish() would then reach
  // that one.
  const [cutting] = jobPaths()
  session.change((now) => split(now, 'clip_0', 4))
  await changeClip(session, clip(session, 'clip_1'), shownPart(clip(session, 'clip_1')), wish)
  // The second half shows seconds 4 to 8 of the file, so its new version is 4 seconds long and
  // starts at zero. The matte that comes later still covers the whole 8 seconds of the first
  // version.
  finish(4)
  await vi.waitFor(() => expect(clip(session, 'clip_1').activeVersion).toBe(1))
  const write = vi.spyOn(engine(), 'writeFilm')
  device.cloud.server.finishJob(cutting!.slice('jobs/'.length), film(8), 'mp4')
  const matteOf = (id: string) => clip(session, id).cutOut?.mattePath
  await vi.waitFor(() => expect(matteOf('clip_1')).toMatch(/^clips\/clip_0\/1\/cut_/))
  expect(matteOf('clip_0')).toMatch(/^clips\/clip_0\/0\/cut_/)
  // Its file begins 4 seconds later, and so does the outline.
  expect(write.mock.lastCall![0].videoClips[0]).toMatchObject({ trimStartSec: 4, durationSec: 4 })
  // The cut-out was asked for seconds 0 to 6 of the old file. In the file that starts at second 4
  // this leaves 0 to 6 - 4 = 2.
  expect(clip(session, 'clip_1').cutOut).toMatchObject({ rangeStartPos: 0, rangeEndPos: 2 })
})

test('a result that comes after the page was closed is there when the film opens, and only then counts', async () => {
  const session = await opened(5)
  await changeClip(session, clip(session), shownPart(clip(session)), wish)
  await session.close()
  restart()
  finish(5)
  await backgroundJobs().restore()
  // The job has ended and was restored, but no film has taken the result yet, so the prompt may
  // not be saved. The same holds for the success event, which is expected only after the film is
  // opened again.
  expect(await savedPrompts().loadSavedPrompts()).toEqual([])
  const told = events()
  const again = (await reopenFilm(session.folder))!
  await vi.waitFor(() => expect(spans(again)).toEqual([[1, 0, 5]]))
  await vi.waitFor(() => expect(savedPrompts().prompts.value.map(({ prompt }) => prompt)).toEqual(['evening light']))
  expect(told()).toEqual(['aivid_edit_done'])
  again.step(-1)
  expect(spans(again)).toEqual([[0, 0, 5]])
})

test('a film that is closed while a result comes leaves it to the next opening', async () => {
  const session = await opened(5)
  await changeClip(session, clip(session), shownPart(clip(session)), wish)
  // Taken and bound before the spy replaces it; otherwise the mock would call itself without end.
  const probe = engine().probe.bind(engine())
  vi.spyOn(engine(), 'probe').mockImplementation(async (path) => {
    // Closes the film at the point where the result is already there but still being read, which
    // is the gap between finding a result and putting it into the film.
    await session.close()
    return probe(path)
  })
  finish(5)
  await vi.waitFor(() => expect(session.operations.over.aborted).toBe(true))
  await session.close()
  restart()
  await backgroundJobs().restore()
  const again = (await reopenFilm(session.folder))!
  await vi.waitFor(() => expect(spans(again)).toEqual([[1, 0, 5]]))
})

test('a film that is renamed shows its clips from where they lie now, and a result finds them there', async () => {
  const session = await opened(5)
  await changeClip(session, clip(session), shownPart(clip(session)), wish)
  const shown = vi.spyOn(session.player, 'show')
  await renameProject(session.folder, 'Lake')
  expect(shown.mock.lastCall![1].folder).toBe('projects/Lake/proc/')
  expect(filmResults(session).workOn('clip_0', newVersions)).toBeDefined()
  finish(5)
  await vi.waitFor(() => expect(spans(session)).toEqual([[1, 0, 5]]))
})

test('a result waits for a clip that was deleted and says so, since a step back may bring that again', async () => {
  const session = await opened(5)
  // A second clip keeps the film from being empty once the first is removed, and its 3 seconds
  // tell the two apart in the spans.
  await session.media.add([film(3)])
  await changeClip(session, clip(session), shownPart(clip(session)), wish)
  session.change((now) => remove(now, 'clip_0'))
  finish(5)
  await vi.waitFor(() => expect(navigator().top?.kind).toBe('dialog'))
  expect(spans(session)).toEqual([[0, 0, 3]])
  session.step(-1)
  // The step back brings clip_0 as it was before the removal, at version 0, and the waiting result
  // is then put into it. Waiting is needed because this happens after step() has returned.
  await vi.waitFor(() => expect(spans(session)[0]).toEqual([1, 0, 5]))
  // Who only looked back finds again what they had.
  session.step(1)
  expect(spans(session)).toEqual([[0, 0, 3]])
})

test('what is painted around a clip goes behind it, and a film of this clip alone gets its shape', async () => {
  const session = await opened(5)
  const borders = { top: 0, right: 0.25, bottom: 0, left: 0.25 }
  // Borders are shares of the clip's own size. A quarter on each side makes 1920 * 1.5 = 2880
  // pixels, while the height stays as it was.
  const wider: ClipWish = { kind: 'outPaint', around: { borders, second: 1 } }
  await changeClip(session, clip(session), shownPart(clip(session)), wider)
  device.cloud.server.finishJob(jobPaths()[0]!.slice('jobs/'.length), new Blob(['picture']), 'png')
  await vi.waitFor(() => expect(spans(session)).toEqual([[1, 0, 5]]))
  expect([clip(session).sourceWidth, session.kept.canvasWidth]).toEqual([2880, 2880])
  const part = { from: 0, to: 5 }
  const { videoClips, videoOverlayClips } = widerFilm(clip(session), { part, borders, around: 'clips/a/1/around.png' })
  expect(videoClips[0]).toMatchObject({ isImage: true, imageSourcePath: 'clips/a/1/around.png', durationSec: 5 })
  // Places are shares of the wider picture, hence the division by 1.5: the clip begins at 0.25 /
  // 1.5, a sixth of the width, and takes up two thirds of it. The painted picture lies beneath for
  // the whole 5 seconds.
  expect(videoOverlayClips[0]!.place).toMatchObject({ posX: 0.25 / 1.5, sizeW: 1 / 1.5, posY: 0, sizeH: 1 })
})

const face = { cx: 0.5, cy: 0.5, w: 0.1, h: 0.2, t: 1 }
/**
 * The track's one sighting, x 50 of 100 and y 25 of 50, is the same spot as the centre 0.5, 0.5 of
 * the face above. That is how trackOf can match the two, and both have to move alike when the
 * picture grows.
 */
const faces: FilmFaces = {
  ...{ width: 100, height: 50, seconds: [0, 1, 2] },
  tracks: [
    {
      from: 1,
      seen: [{ x: 50, y: 25, size: 10, angle: 0, score: 1 }],
      colours: [],
      covers: { from: 0, frames: [[0.5, 0.5, 0.1, 0.12, 0]] },
    },
  ],
}
const json = async (path: string) => JSON.parse(new TextDecoder().decode(await platform().files.read(path)))

test('a hidden face and an outline keep their places when the clip goes on beyond its edges', async () => {
  const session = await opened(5)
  const matte = { mattePath: 'clips/clip_0/0/cut_1.mp4', rangeStartPos: 2 }
  await platform().files.write(session.procFolder + facesFile(clip(session)), JSON.stringify(faces))
  session.change((now) =>
    setMatte(setFaceBlur(now, 'clip_0', { blurRadius: 100, targetFaces: [face] }), 'clip_0', matte),
  )
  const written = vi.spyOn(engine(), 'writeFilm')
  // The new picture is 0.25 + 1 + 0.75 = 2 times as wide, and uneven borders also shift the clip.
  // A share x becomes (x + 0.25) / 2, so the face's centre moves from 0.5 to 0.375 and its width
  // halves to 0.05.
  const borders = { top: 0, right: 0.75, bottom: 0, left: 0.25 }
  await changeClip(session, clip(session), shownPart(clip(session)), {
    kind: 'outPaint',
    around: { borders, second: 1 },
  })
  finishPicture()
  await vi.waitFor(() => expect(spans(session)).toEqual([[1, 0, 5]]))
  // Finds the film by the end of its target path, since widening writes both the new version and a
  // new outline through the same engine call.
  const filmAt = (path: string) => written.mock.calls.find(([, , to]) => to.endsWith(path))![0]
  expect(filmAt('/video.mp4').videoClips[0]!.imageSourcePath).toBe('clips/clip_0/1/around.png')
  const { faceBlurConfig, cutOut } = clip(session)
  expect(faceBlurConfig!.targetFaces).toEqual([{ cx: 0.375, cy: 0.5, w: 0.05, h: 0.2, t: 1 }])
  const carried = await json(session.procFolder + facesFile(clip(session)))
  // Sightings are in pixels of the picture that was searched: 25 of its 100 are added on the left,
  // so 50 becomes 75, and the size stays 10. The covers are shares, so both of their sizes halve,
  // although the height of the face itself does not.
  expect(carried.tracks[0]).toMatchObject({ seen: [{ x: 75, y: 25, size: 10 }], covers: { from: 0 } })
  expect(carried.tracks[0].covers.frames[0]).toEqual([0.375, 0.5, 0.05, 0.06, 0])
  expect(trackOf(carried, faceBlurConfig!.targetFaces[0]!)).toBe(0)

  expect(cutOut).toMatchObject({ mattePath: expect.stringMatching(/^clips\/clip_0\/1\/cut_/), rangeStartPos: 2 })
  // The old outline is laid at its own scale into the wider picture. Its centre lies at 0.375
  // instead of 0.5, which is the shift of -0.125.
  expect(filmAt(cutOut!.mattePath!).videoClips[0]).toMatchObject({
    mediaOverlayPath: matte.mattePath,
    transform: { dx: -0.125, dy: 0, scale: 1 },
  })
})

test('what is drawn around somebody who was cut out is not cut away', async () => {
  const session = await opened(5)
  session.change((now) => setMatte(now, 'clip_0', { mattePath: 'clips/clip_0/0/cut_1.mp4' }))
  const written = vi.spyOn(engine(), 'writeFilm')
  await changeClip(session, clip(session), shownPart(clip(session)), wish)
  // The clip goes out whole, yet a film is written for it, because the cut-out has to be in the
  // picture that is sent. The result already contains it, and cutting once more with the old
  // outline would remove what was newly drawn around the person.
  expect(written.mock.lastCall![0].videoClips[0]!.cutOut).toMatchObject({ mattePath: 'clips/clip_0/0/cut_1.mp4' })
  finish(5)
  await vi.waitFor(() => expect(spans(session)).toEqual([[1, 0, 5]]))
  expect(clip(session).cutOut).toBeUndefined()
})

test('whatever draws people anew gets a clip with its faces hidden, and the result needs no cover', async () => {
  const session = await opened(5)
  await platform().files.write(session.procFolder + facesFile(clip(session)), JSON.stringify(faces))
  const hide = (blurRadius: number) =>
    session.change((now) => setFaceBlur(now, 'clip_0', { blurRadius, targetFaces: [face] }))
  hide(100)
  const written = vi.spyOn(engine(), 'writeFilm')
  await changeClip(session, clip(session), shownPart(clip(session)), wish)
  expect(written.mock.lastCall![0].videoClips[0]!.faceBlurConfig).toMatchObject({ targetFaces: [face] })
  finish(5)
  await vi.waitFor(() => expect(spans(session)).toEqual([[1, 0, 5]]))
  expect(clip(session).faceBlurConfig).toBeUndefined()

  // Whoever was hidden only meanwhile is in the result as they were filmed.
  session.step(-1)
  await changeClip(session, clip(session), shownPart(clip(session)), wish)
  // What is drawn into the sent film is noted when it is sent. A cover that is set after that is
  // not in the result, so it stays on the clip and needs the file of faces beside the new version
  // too.
  hide(50)
  finish(5)
  // Version 2 and not 1, because the number of the version that was stepped back from is not given
  // out again.
  await vi.waitFor(() => expect(spans(session)).toEqual([[2, 0, 5]]))
  expect(clip(session).faceBlurConfig).toMatchObject({ blurRadius: 50 })
  expect(platform().files.has(session.procFolder + facesFile(clip(session)))).toBe(true)
})

test('marks, and the part that changes, are told by what is sent', async () => {
  const session = await opened(20)
  const marks = [
    { second: 7, mask: new Blob(['a']) },
    { second: 9.5, mask: new Blob(['b']) },
  ]
  // Only seconds 6 to 14 are sent, so the marks at 7 and 9.5 become 1 and 3.5. The changing part
  // is told in shares of those 8 seconds: (8 - 6) / 8 = 0.25 and (14 - 6) / 8 = 1.
  const wish: ClipWish = { kind: 'eraser', marks, within: { from: 8, to: 14 } }
  await changeClip(session, clip(session), { from: 6, to: 14 }, wish)
  expect(device.cloud.server.documents.read(jobPaths()[0]!)!.metadata_in).toMatchObject({
    route: '/video/erase',
    path_in_mask1: 'remote/mask1.png',
    marks: [
      { second: 1, mask: 'user:mask' },
      { second: 3.5, mask: 'user:mask1' },
    ],
    start_pos: 0.25,
    end_pos: 1,
  })
})

test('a template that would spoil the clip is refused before anything is paid', async () => {
  const session = await opened(5)
  const data = { 'word.mp4': { prompt: { en: 'USER_INPUT1 behind them' }, flowId: 'bigWord' } }
  const [template] = parseContentSections('a/config.json', { all: { data } }).sections[0]!.mediaItems
  const begin = () =>
    changeClip(session, clip(session), shownPart(clip(session)), templateWish(template!, ['PARTY'], 5))
  // Not awaited here, as it settles only once the check has been answered, and the test has to
  // give that answer itself below.
  const refusal = begin()
  await vi.waitFor(() => expect(jobPaths()).toHaveLength(1))
  const look = device.cloud.server.documents.read(jobPaths()[0]!)!.metadata_in
  expect(look).toMatchObject({ route: '/video/check', creditdata: 0 })
  const answer = new Blob([JSON.stringify({ refusals: { bigWord: 'no_people' } })])
  device.cloud.server.finishJob(jobPaths()[0]!.slice('jobs/'.length), answer, 'json')
  await expect(refusal).rejects.toMatchObject({ errorCode: 'no_people' })
  // Nobody has to look at the same clip twice.
  await expect(begin()).rejects.toMatchObject({ errorCode: 'no_people' })
  // Still just the check: the second attempt was answered from what the session remembers for this
  // file, version and part, and the job that costs credits was never started.
  expect(jobPaths()).toHaveLength(1)

  const { steps, parameters, order } = templateWish(template!, ['PARTY'], 5)
  expect([steps?.[0]?.prompt, parameters, order?.seconds]).toEqual([
    'PARTY behind them',
    { flow_id: 'bigWord', words: ['PARTY'] },
    5,
  ])
})

test('a job that failed leaves the clip as it is, and is no success', async () => {
  const session = await opened(5)
  const told = events()
  await changeClip(session, clip(session), shownPart(clip(session)), wish)
  device.cloud.server.failJob(jobPaths()[0]!.slice('jobs/'.length), 500)
  await vi.waitFor(() => expect(told()).toEqual(['aivid_edit_fail']))
  expect(filmResults(session).running.value).toEqual([])
  // A prompt is kept only with a result, so the list stays empty after a failure just as the clip
  // stays at version 0.
  expect([spans(session), savedPrompts().prompts.value]).toEqual([[[0, 0, 5]], []])
  // Its number is not given to anything else while a step may name it.
  expect(platform().files.has(`${session.procFolder}clips/clip_0/1/video.mp4`)).toBe(false)
})

test('a sentence is kept once, and a damaged list is copied aside before the next saving', async () => {
  const good = { id: '1_2', name: 'rain', prompt: 'rain', createdAt: '2026-05-04T10:11:12.000' }
  const path = 'profiles/your_filters.json'
  // The second entry has a date that cannot be read. The good one has to survive, and the whole
  // text, damaged entry included, has to turn up unchanged in a second file of the same folder.
  const text = JSON.stringify([good, { ...good, createdAt: 'never' }])
  await platform().files.write(path, text)
  const long = 'x'.repeat(31)
  // Of four sentences one is added: rain is there already, the padded one is trimmed and so makes
  // the next a duplicate, and the blank one is ignored. With 31 characters its name is just long
  // enough to be cut to 30 and an ellipsis.
  for (const prompt of ['rain', ` ${long} `, long, ' ']) await savedPrompts().addSavedPrompt(prompt)
  expect(savedPrompts().prompts.value.map(({ name }) => name)).toEqual(['rain', `${'x'.repeat(30)}…`])
  const [aside] = platform()
    .files.list('profiles')
    .filter((file) => file.path !== path)
  expect(new TextDecoder().decode(await platform().files.read(aside!.path))).toBe(text)
})

test('a sentence joins those that another tab has saved meanwhile', async () => {
  await savedPrompts().addSavedPrompt('rain')
  const path = 'profiles/your_filters.json'
  const saved = JSON.parse(new TextDecoder().decode(await platform().files.read(path)))
  const theirs = { ...saved[0], id: 'theirs', name: 'snow', prompt: 'snow' }
  // Written past the running app, whose own list still holds rain alone. Saving fog from that list
  // would lose snow, so the file has to be read again before it is written.
  await platform().files.write(path, JSON.stringify([...saved, theirs]))
  await savedPrompts().addSavedPrompt('fog')
  expect(savedPrompts().prompts.value.map(({ name }) => name)).toEqual(['rain', 'snow', 'fog'])
})

test('what is sent is as sharp as Full HD, and as it was filmed', async () => {
  const sizeOf = (width: number, height: number, side = 1920) =>
    Object.values(evenFitSize({ width, height }, side) ?? {})
  // Sides are fitted and then brought to even numbers: 1000 by 1001 within 999 gives about 998 by
  // 999, hence 998 twice. A size that already fits gives nothing, which tells the caller to leave
  // it alone.
  expect([sizeOf(3840, 2160), sizeOf(1000, 1001, 999), sizeOf(1920, 1080)]).toEqual([[1920, 1080], [998, 998], []])
  const session = await opened(20)
  session.change((now) => setSpeed(now, 'clip_0', 2))
  const [sent] = filmOfPart(clip(session), { from: 6, to: 14 }).videoClips
  // The part is counted in seconds of the file, so its 8 seconds go out at normal speed although
  // the film shows them in 4.
  expect(sent).toMatchObject({ trimStartSec: 6, durationSec: 8, speedFactor: 1, speedSegments: [] })
})

// A window is 8 seconds long, and remainders of 0.1 seconds are not left over. At 8.1 the whole
// clip is taken, a start at 0.1 moves back to 0, and one at 11.9, which would end at 19.9, moves
// on to 12 so that it ends with the clip.
test.each([
  [8.1, 0, 0, 8.1],
  [20, 0.1, 0, 8],
  [20, 5, 5, 13],
  [20, 11.9, 12, 20],
])(
  'of %f seconds, those from %f on change together with a few frames that would be left',
  (length, second, from, to) => {
    expect(windowAt({ from: 0, to: length }, second)).toEqual({ from, to })
  },
)
