/*
 * Checks when sound effects are rendered, by watching the jobs that reach a fake engine and the
 * film that the session keeps. Every test starts from a film whose one sound, `audio_0`, has the
 * robot effect but no rendered file. `keepEffectFiles` follows the whole session, while
 * `makeEffectFile` asks for a single effect; a test that needs a failing, waiting or stoppable job
 * gives `run` another behaviour before it starts the work.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { replaceSound } from '@/gui_editor_video/film/edits/replace'
import { addSound, setVoiceEffect } from '@/gui_editor_video/film/edits/sound'
import { emptyFilm, readProjectHistory, writeProjectHistory } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import { find } from '@/gui_editor_video/film/timeline'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { effectsMade, keepEffectFiles, makeEffectFile } from '@/gui_editor_video/sound/effectFiles'
import { removeNoise } from '@/gui_editor_video/sound/removeNoise'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import { fakePlatform } from '@/platform/fake/fakePlatform'

let session: FilmSession
const run = vi.fn<Engine['runAudioJob']>()

beforeEach(async () => {
  // Without a behaviour of its own `run` returns undefined, which counts as a finished job when
  // awaited.
  vi.resetAllMocks()
  setEnvironment(new AppEnvironment(fakePlatform(), { runAudioJob: run } as unknown as Engine))
  const clip = { sourceWidth: 640, sourceHeight: 360, fps: 30, durationSec: 9 }
  const song = { path: 'audio/one.mp3', label: 'One', durationSec: 5 }
  const film = setVoiceEffect(addSound(withClips(emptyFilm(), [clip]), song, 0), 'audio_0', 'robot')
  session = await openedFilm(film, fakePlayer())
})

test('an effect whose file is missing is made again, also for a sound that was replaced', async () => {
  keepEffectFiles(session)
  const next = { path: 'audio/two.mp3', label: 'Two', durationSec: 3 }
  session.change((film) => replaceSound(film, 'audio_0', next))
  session.seek(1)
  // Exactly two jobs: the seek must not ask for a third. Nothing is awaited before this, so both
  // have to be requested at once.
  expect(run.mock.calls.map(([job]) => job)).toEqual(
    ['one', 'two'].map((name) => ({
      op: 'effect',
      inPath: `${session.procFolder}audio/${name}.mp3`,
      outPath: `${session.procFolder}audio_filtered/audio_0_${name}_robot.wav`,
      effect: 'robot',
    })),
  )
})

test('where an effect cannot be made its voice is heard without, says so, and is tried again at the next opening', async () => {
  run.mockRejectedValue(new Error('Broken'))
  keepEffectFiles(session)
  await vi.waitFor(() => expect(session.kept.audioClips).toMatchObject([{ audioFilePath: 'audio/one.mp3' }]))
  expect(session.kept.audioClips[0]!.audioFilter).toBe('robot')
  const [stored] = readProjectHistory(writeProjectHistory(session.steps)).all
  // The stored film still names the robot file although the open one plays `one.mp3`; that is what
  // lets the next opening try again.
  expect(stored!.audioClips[0]!.audioFilePath).toContain('robot')
})

test('a voice without noise is there with its effect before it is heard', async () => {
  const edit = await removeNoise(session, find(session.kept, 'audio_0')!)
  const [sound] = edit!(session.kept).audioClips
  // The order counts: the voice without noise is written first, then the effect that is made from
  // it.
  expect(run.mock.calls.map(([job]) => job.outPath)).toEqual(
    [sound!.originalAudioFilePath, sound!.audioFilePath].map((path) => session.procFolder + path),
  )
})

test('who needs all effects waits for one that is on its way, and for the film that gets it', async () => {
  let finish = () => {}
  run.mockImplementation(
    () =>
      new Promise((done) => {
        finish = done
      }),
  )
  const [sound] = session.kept.audioClips
  const told: string[] = []
  const heard = makeEffectFile(session, sound!, 'cave').then(() => told.push('heard'))
  const all = effectsMade().then(() => told.push('all'))
  await vi.waitFor(() => expect(run).toHaveBeenCalled())
  // The job is running but unfinished, so neither promise may have resolved yet.
  expect(told).toEqual([])
  finish()
  await Promise.all([heard, all])
  expect(told).toEqual(['heard', 'all'])
})

/**
 * Makes a job that never finishes by itself: it settles only when its signal aborts, after calling
 * `onStop`.
 */
const untilStopped = (onStop = () => {}) =>
  run.mockImplementation(
    (_job, watch) =>
      new Promise((_, reject) =>
        watch!.signal!.addEventListener('abort', () => {
          onStop()
          reject(new Error('Stopped'))
        }),
      ),
  )

test('an effect that nobody wants any more ends, and begins anew for whoever wants it after all', async () => {
  untilStopped()
  const [sound] = session.kept.audioClips
  const given = new AbortController()
  const making = makeEffectFile(session, sound!, 'cave', given.signal)
  given.abort()
  // Affects later calls only: the first job keeps its own promise and still rejects with
  // "Stopped".
  run.mockResolvedValue()
  await makeEffectFile(session, sound!, 'cave')
  await expect(making).rejects.toThrow('Stopped')
  // Two calls show that the second request did not join the job that was given up.
  expect(run).toHaveBeenCalledTimes(2)
})

test('a film that is closed ends the work on its sounds first', async () => {
  let hasEnded = false
  untilStopped(() => {
    hasEnded = true
  })
  keepEffectFiles(session)
  await session.close()
  // Looked at without waiting, so the abort must have reached the job before `close` resolved.
  expect(hasEnded).toBe(true)
})
