/*
 * Checks how an export is set up, how its remaining time is estimated, and how its job lives from
 * start to end. The engine is replaced by a `writeFilm` that hangs on the shared `written` until a
 * test completes or fails it, and that leaves its watch in `given`. So a test starts an export,
 * waits for `started()`, steps in while the film is being written, and then looks at the job and
 * at the files that are left.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import { Deferred } from '@/app/logging/runner'
import type { Engine } from '@/engine/engine'
import type { VideoProjectDocument } from '@/engine/film/film'
import { expectedEnd } from '@/gui_editor_video/expectedEnd'
import { hasChangedSince } from '@/gui_editor_video/export/exportedFilm'
import {
  exportFilm,
  exportOf,
  filmInWriting,
  resumeExport,
  tellInterrupted,
} from '@/gui_editor_video/export/exportFilm'
import { computeExportSize, exportSettingsFor, usualChoice } from '@/gui_editor_video/export/exportSettings'
import { setMuted } from '@/gui_editor_video/film/edits/values'
import { emptyFilm, writeProjectHistory } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { jobFailureText } from '@/jobs/jobFailure'
import { PlatformError, type Watch } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const clip = (sourceWidth: number, sourceHeight: number, fps = 30) => ({
  sourceWidth,
  sourceHeight,
  fps,
  durationSec: 4,
})
const photo = { sourceWidth: 4000, sourceHeight: 3000, picture: '.jpg' }
const filmOf = (...clips: Parameters<typeof withClips>[1]) => withClips(emptyFilm(), clips)

// Each row gives the clips, then the expected resolution, frame rate and size. The resolution is
// the shorter side, so 4000 × 3000 at 1440 becomes 1920 × 1440. A small film is not enlarged: 360
// × 640 keeps its size at 480. Sides come out even, which makes 1000 × 1001 at 720 a square of
// 720.
test.each([
  ['a phone film', [clip(1080, 1920, 29.97)], 1080, 30, [1080, 1920]],
  ['one of 4K', [clip(3840, 2160, 120)], 1440, 60, [2560, 1440]],
  ['a small one before a sharp one', [clip(640, 360, 27.5), clip(3840, 2160)], 1440, 25, [2560, 1440]],
  ['a photo between films', [clip(1280, 720), photo], 720, 30, [1280, 720]],
  ['photos alone', [photo], 1440, 30, [1920, 1440]],
  ['one smaller than any choice', [clip(360, 640)], 480, 30, [360, 640]],
  ['an odd shape', [clip(1000, 1001)], 720, 30, [720, 720]],
])('%s is written in its own shape, as sharp and fast as it is', (_, clips, resolution, fps, [width, height]) => {
  const film = filmOf(...clips)
  const choice = usualChoice(film)
  expect(choice).toEqual({ resolution, fps, mbps: 20 })
  expect(exportSettingsFor(film, choice)).toEqual({ width, height, fps, bitrate: 20_000_000, audioBitrate: 128_000 })
  // Checked at 480 as well because shapes such as 16:9 don't divide evenly there: 480 × 16 / 9 is
  // 853.3.
  expect(computeExportSize(film, 480).width % 2).toBe(0)
})

test('the time left follows from how it went, once that says something', () => {
  const first = { share: 0.1, atMs: 1000 }
  // A tenth took 1000 ms, so the remaining 0.8 takes 8000 ms more, counted from 2000.
  expect(expectedEnd(first, { share: 0.2, atMs: 2000 })).toEqual(new Date(10_000))
  // Too little to judge by: here only 0.02 of the 0.03 that is needed, and in the next case 400 ms
  // of 500.
  expect(expectedEnd(first, { share: 0.12, atMs: 2000 })).toBeUndefined()
  expect(expectedEnd(first, { share: 0.5, atMs: 1400 })).toBeUndefined()
  // A slower stretch does not take time back that was promised.
  expect(expectedEnd(first, { share: 0.2, atMs: 3000 }, new Date(10_000))).toEqual(new Date(10_000))
})

const project = 'projects/1/'
const film = filmOf(clip(640, 360))
const choice = usualChoice(film)
let written: Deferred
let given: Watch | undefined

beforeEach(() => {
  written = new Deferred()
  given = undefined
  const writeFilm = vi.fn<Engine['writeFilm']>(async (_film, _folder, path, _settings, watch = {}) => {
    given = watch
    // Held for this call alone, since a test may put a new `written` in place for the next export.
    // Aborting the first must not fail the second.
    const own = written
    watch.signal?.addEventListener('abort', () => own.fail(new PlatformError('cancelled', 'Stopped')))
    await own.promise
    await platform().files.write(path, 'film')
  })
  setEnvironment(new AppEnvironment(fakePlatform(), { writeFilm } as unknown as Engine))
})

/**
 * Also waits for a second export: `given` still holds the aborted watch of the first until
 * `writeFilm` is called again.
 */
const started = () => vi.waitFor(() => expect(given?.signal?.aborted).toBe(false))
const left = () =>
  platform()
    .files.list(project, true)
    .flatMap(({ path, folder }) => (folder || path.endsWith('.film') ? [] : path))

test('an export is a job of the app until its file is whole', async () => {
  const done = exportFilm(project, film, choice)
  await started()
  given?.onProgress?.(0.4)
  expect([exportOf(project)?.progress, filmInWriting(project)]).toEqual([0.4, film])
  written.complete()
  await done
  expect(exportOf(project)).toMatchObject({ status: 'completed', outputPath: `${project}proc/export_final.mp4` })
  expect([filmInWriting(project), left()]).toEqual([undefined, [`${project}proc/export_final.mp4`]])
})

test('a film that goes on being edited during its export is another one than its file; taken back, it is the same', async () => {
  const now = (film: VideoProjectDocument) =>
    platform().files.write(`${project}proc/project_state.json`, writeProjectHistory({ all: [film], at: 0 }))
  const done = exportFilm(project, film, choice)
  await started()
  const edited = setMuted(film, true)
  await now(edited)
  written.complete()
  await done
  expect(await hasChangedSince(project)).toBe(true)
  // This film is a new object that has also gone through the state file, so only equal content can
  // make it count as unchanged.
  await now(setMuted(edited, false))
  expect(await hasChangedSince(project)).toBe(false)
})

test('who gives it up, or deletes the film, ends it without a word; a full disk is told', async () => {
  const done = exportFilm(project, film, choice)
  await started()
  await backgroundJobs().cancelJob(exportOf(project)!.id)
  // Resolves although `writeFilm` was rejected with `cancelled`: giving up is not an error for the
  // caller.
  await done
  expect([given?.signal?.aborted, exportOf(project), left()]).toEqual([true, undefined, []])

  written = new Deferred()
  written.fail(new PlatformError('no-space', 'Full'))
  await exportFilm(project, film, choice)
  expect(jobFailureText(exportOf(project)!)).toContain('free space')
})

test('one that takes the place of another begins anew, too, when its page ends', async () => {
  const first = exportFilm(project, film, choice)
  await started()
  // Has to be replaced before the second export starts, or that would wait on the promise that the
  // abort of the first one fails.
  written = new Deferred()
  const next = exportFilm(project, film, choice)
  await first
  await started()
  // The first export has cleared up by now, and must not have taken along the JSON file of the one
  // that replaced it.
  expect(left()).toEqual([`${project}proc/export_final.json`])
  written.complete()
  await next
  expect(left()).toEqual([`${project}proc/export_final.mp4`])
})

test('one that ended with its page is told of, and begins anew with its film, once', async () => {
  // Never completed, so it stands for an export whose page was killed in the middle of writing.
  void exportFilm(project, film, choice)
  await started()
  // The same platform goes into a new environment: the files of the broken export are still there,
  // but its job is no longer in memory.
  const killed = platform()
  const writeFilm = vi.fn(async () => {})
  setEnvironment(new AppEnvironment(killed, { writeFilm } as unknown as Engine))
  await platform().files.write(`${project}config.json`, '{}')
  await tellInterrupted()
  expect(jobFailureText(exportOf(project)!)).toContain('not finished')
  await resumeExport(project, film)
  expect(exportOf(project)).toMatchObject({ status: 'completed' })
  await resumeExport(project, film)
  // One call for two resumes, with the path and settings of the first export.
  expect(writeFilm.mock.calls).toEqual([
    [film, `${project}proc/`, `${project}proc/export_final.mp4`, exportSettingsFor(film, choice), expect.anything()],
  ])
})
