/*
 * Checks what becomes of job results in an edited film when the tool that asked for them is kept,
 * dropped or opened again. Each test starts from a fresh fake platform and a film of two clips,
 * opens a tool, sends a job and then plays the backend through `finish`. Results come in
 * asynchronously, so `vi.waitFor` polls the kept film until it looks as expected. A job has to be
 * sent before it can be finished.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { JobCancelledException, QuietStop } from '@/app/errors'
import { appRegistry } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { analytics } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { changeClip } from '@/gui_editor_video/changing/changeClip'
import { cutOutClip } from '@/gui_editor_video/cutOut/cutOutClip'
import { addVoice } from '@/gui_editor_video/film/edits/sound'
import { setMuted } from '@/gui_editor_video/film/edits/values'
import { emptyFilm } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { find } from '@/gui_editor_video/film/timeline'
import { filmResults } from '@/gui_editor_video/results/FilmResults'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let platform: ReturnType<typeof fakePlatform<Record<never, never>>>
let session: FilmSession
const source = { sourceWidth: 640, sourceHeight: 360, fps: 30, durationSec: 8 }
/**
 * Gives the same size, rate and length as `source`, since the files written below hold only the
 * text "film".
 */
const probe: Engine['probe'] = async () => ({ duration: 8, width: 640, height: 360, fps: 30 }) as never

beforeEach(async () => {
  platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, { openThumb: async () => null, probe } as unknown as Engine))
  appRegistry().add({
    tools: [
      { kind: 'backgroundImage', videoRoute: '/video/segment' },
      { kind: 'enhance', videoRoute: '/video/enhance' },
      { kind: 'aiVideoEdit', videoRoute: '/flow/run' },
    ],
  })
  await platform.cloud.auth.signInAnonymously()
  session = await openedFilm(withClips(emptyFilm(), [source, source]), fakePlayer())
  for (const id of ['clip_0', 'clip_1'])
    await platform.files.write(`${session.procFolder}clips/${id}/0/video.mp4`, 'film')
})

/**
 * Looks the clip up in the kept film on each call, so an edit starts from its present version and
 * not from an earlier step.
 */
const clip = (id: string) => find(session.kept, id)!.item
const open = (tool: JobKind, id: string) => {
  // The choice comes first: `begin` notes the selected id, and `abort` selects it again after
  // taking steps back.
  session.selected.value = id
  session.begin(tool, { alone: id })
}
const whole = { from: 0, to: 8 }
const cutOut = (id: string) => cutOutClip(session, clip(id), [], { from: undefined, to: undefined })
const finish = (kind: JobKind) => {
  const { documents } = platform.cloud.server
  // Only a job still at status 0 counts. If none of this kind is waiting, `job` is undefined and
  // `slice` throws, which fails the test.
  const job = documents.paths().find((path) => {
    const { status, metadata_in } = documents.read(path) as { status?: number; metadata_in?: { kind: string } }
    return path.startsWith('jobs/') && status === 0 && metadata_in?.kind === kind
  })
  platform.cloud.server.finishJob(job!.slice('jobs/'.length), new Blob(['film']), 'mp4')
}
/** Which version each clip shows, and whether somebody was cut out of it. */
const looks = () =>
  session.kept.videoClips.map(({ activeVersion, cutOut }) => `${activeVersion}${cutOut?.mattePath ? ' cut out' : ''}`)

test('a tool that is dropped takes its own result back, not that of another one; a step forth brings it again', async () => {
  open('enhance', 'clip_1')
  await changeClip(session, clip('clip_1'), whole, { kind: 'enhance' })
  // Nothing has reached the film yet, so there is no step to take back. The job itself stays
  // waiting, and `finish` finds it further down.
  await session.abort()
  open('backgroundImage', 'clip_0')
  await cutOut('clip_0')
  finish('backgroundImage')
  // Waiting here fixes the order of the steps: the cut-out comes first, the new version of the
  // other clip on top of it.
  await vi.waitFor(() => expect(looks()).toEqual(['0 cut out', '0']))
  finish('enhance')
  await vi.waitFor(() => expect(looks()).toEqual(['0 cut out', '1']))
  expect(session.state.value.tool?.kind).toBe('backgroundImage')

  await session.abort()
  expect([looks(), session.selected.value]).toEqual([['0', '1'], 'clip_0'])
  // The steps now run from 0 and 0, over 0 and 1, to "0 cut out" and 1. The film stood at the
  // middle one, so one step forth shows the cut-out and two steps back reach the beginning.
  session.step(1)
  expect(looks()).toEqual(['0 cut out', '1'])
  session.step(-1)
  session.step(-1)
  expect(looks()).toEqual(['0', '0'])
})

test('a voice-over that is dropped takes what was spoken back, but not what was done beside it', async () => {
  session.begin('voiceOver')
  session.change((film) => addVoice(film, { path: 'audio/voice_over_1.m4a', durationSec: 2 }, 1, 0))
  // Unlike `change`, `bring` remembers its edit for the film it makes, which lets `abort` tell it
  // from the tool's own steps.
  session.bring((film) => setMuted(film, true))
  await session.abort()
  const heard = () => [session.kept.audioClips.length, session.kept.isMuted]
  expect(heard()).toEqual([0, true])
  session.step(1)
  expect(heard()).toEqual([1, true])
})

test('what a tool has shown and kept stays, also when it is dropped the next time', async () => {
  open('backgroundImage', 'clip_0')
  await cutOut('clip_0')
  finish('backgroundImage')
  await vi.waitFor(() => expect(looks()[0]).toBe('0 cut out'))
  await session.confirm()
  // The tool now begins with a film that already has the cut-out, and `abort` goes back no further
  // than that.
  open('backgroundImage', 'clip_0')
  await session.abort()
  expect(looks()[0]).toBe('0 cut out')
})

test('a tool with nothing more to do closes with its result, but not with that of another clip', async () => {
  open('enhance', 'clip_0')
  await changeClip(session, clip('clip_0'), whole, { kind: 'enhance' })
  await session.confirm()
  open('enhance', 'clip_1')
  finish('enhance')
  await vi.waitFor(() => expect(looks()).toEqual(['1', '0']))
  // The result belonged to clip_0, while the open tool of the same kind works on clip_1 and has
  // not sent anything yet.
  expect(session.state.value.tool?.kind).toBe('enhance')
  await changeClip(session, clip('clip_1'), whole, { kind: 'enhance' })
  finish('enhance')
  await vi.waitFor(() => expect(session.state.value.tool).toBeNull())
  expect(looks()).toEqual(['1', '1'])
})

test('who gives up before the clip is sent hears of no failure, and nothing is left', async () => {
  const log = vi.spyOn(analytics(), 'event')
  // Reading the file fails as if the person had given up, before any job exists.
  vi.spyOn(platform.files, 'blob').mockRejectedValue(new JobCancelledException('given up'))
  const wish = { kind: 'aiVideoEdit', told: { event: 'aivid_edit', values: {} } } as const
  await expect(changeClip(session, clip('clip_0'), whole, wish)).rejects.toThrow(QuietStop)
  // The wish's own event, "aivid_edit", falls under this prefix too, so neither a start nor a
  // failure may be logged.
  expect(log.mock.calls.filter(([name]) => name.startsWith('aivid'))).toEqual([])
  expect([filmResults(session).running.value, navigator().top]).toEqual([[], undefined])
  // The clip shows version 0, so its next one would lie in folder 1.
  expect(platform.files.has(`${session.procFolder}clips/clip_0/1`)).toBe(false)
})
