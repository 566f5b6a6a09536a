/*
 * Runs a VoiceRecorder on an opened film with a fake player, microphone and engine, and looks at
 * what remains in the film, in its stored state and among the files. The setup builds the shared
 * variables anew for each test, but `recording` is set only once the recorder asks for a
 * microphone. Where something has to be spoken, `speak` feeds clock, levels and positions by hand
 * so that the offset between file and film is known, and the test then ends the recording in its
 * own way.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { emptyFilm, readProjectHistory } from '@/gui_editor_video/film/projectFile'
import { withClips } from '@/gui_editor_video/film/testing'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { projectStatePath } from '@/gui_editor_video/session/filmFiles'
import { VoiceRecorder } from '@/gui_editor_video/sound/VoiceRecorder'
import { fakePlayer, openedFilm } from '@/gui_editor_video/testing'
import type { Microphone, Recording } from '@/platform/camera'
import { PlatformError } from '@/platform/errors'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { Notifier } from '@/platform/notifier'

let session: FilmSession
let recorder: VoiceRecorder
let recording: Recording & { seconds: number }
let player: ReturnType<typeof fakePlayer>
const record = vi.fn<Microphone['record']>()

beforeEach(async () => {
  // Has to come before the implementation below, which it would wipe; it also clears the failing
  // or waiting microphone of an earlier test.
  vi.resetAllMocks()
  record.mockImplementation(async (path) => {
    recording = {
      levels: new Notifier(),
      seconds: 0,
      interrupted: new Notifier(),
      // The file exists only once the recorder has stopped properly, so finding it later proves
      // that.
      stop: async () => {
        await platform().files.write(path, 'spoken')
        return path
      },
      cancel: async () => {},
    }
    return recording
  })
  const own = fakePlatform({ microphone: { record } })
  const probe = async () => ({ duration: 8, hasAudio: true })
  setEnvironment(new AppEnvironment(own, { probe } as unknown as Engine))
  player = fakePlayer()
  const film = withClips(emptyFilm(), [{ sourceWidth: 640, sourceHeight: 360, fps: 30, durationSec: 5 }])
  session = await openedFilm(film, player)
  // Second 2 of 5 is far enough from the end that the recorder does not start over at 0.
  session.seek(2)
  recorder = new VoiceRecorder(session)
})

const isMuted = () => player.show.mock.lastCall![1].muted === true

/** The recording has run for three seconds when the film begins, and both go on together. */
async function speak(): Promise<void> {
  await recorder.begin({ counts: false })
  // Only the page's clock is fake: promises and timers go on.
  vi.useFakeTimers({ toFake: ['performance'] })
  for (const since of [0.4, 0.8, 1.2]) {
    vi.advanceTimersByTime(400)
    recording.seconds = 3 + since
    recording.levels.notify(-30)
    // The news of a picture comes late.
    player.seenMs = performance.now() - 300
    // The listener reads `seenMs` at once, so that is set first. With the clock at t when speaking
    // starts, the first round puts the file's beginning at t + 0.4 - 3.4 = t - 3 and the film's at
    // t + 0.1 - 0.1 = t: three seconds apart.
    player.position.value = 2 + since - 0.3
  }
  vi.useRealTimers()
}

test('what was spoken lies where the film was, as long as its file; taken back it can come again', async () => {
  await speak()
  expect([recorder.state.value, isMuted(), session.spoken.value?.startSec]).toEqual(['recording', true, 2])
  const note = `${session.procFolder}${session.spoken.value!.audioFilePath!.replace('m4a', 'json')}`
  await expect.poll(() => platform().files.has(note)).toBe(true)
  await recorder.end()
  // `end` waits until the note is gone, while writing it was awaited by nobody and needed a poll.
  expect(platform().files.has(note)).toBe(false)
  const [voice] = session.kept.audioClips
  expect(voice).toMatchObject({ startSec: 2, trimStartSec: 0, contentOffsetSec: expect.closeTo(3, 1) })
  // The probe says 8 seconds, so 5 remain after the offset of 3.
  expect(voice!.contentOffsetSec + voice!.durationSec).toBe(8)
  expect([recorder.state.value, isMuted(), session.spoken.value]).toEqual(['idle', false, null])

  session.seek(4)
  recorder.takeBack()
  expect([session.kept.audioClips, session.playhead.value, recorder.takes.value]).toEqual([[], 2, []])
  session.step(-1)
  expect(session.kept.audioClips).toEqual([voice])
})

test('a call or a film that is stopped ends the recording and keeps it; who leaves the tool drops it', async () => {
  await speak()
  recording.interrupted.notify()
  await expect.poll(() => session.kept.audioClips.length).toBe(1)
  await speak()
  player.pause()
  await expect.poll(() => session.kept.audioClips.length).toBe(2)
  await speak()
  // Each `record` call makes a new object, so the spy can only be placed after `speak`.
  const cancel = vi.spyOn(recording, 'cancel')
  await recorder.cancel()
  expect([session.kept.audioClips.length, cancel.mock.calls.length, isMuted()]).toEqual([2, 1, false])
})

test('whoever leaves the film while they speak finds it there', async () => {
  await speak()
  // Closing aborts the operation that the recorder keeps open, which ends and stores the recording
  // first; hence no poll.
  await session.close()
  const { files } = platform()
  const path = session.procFolder + session.kept.audioClips[0]?.audioFilePath
  const stored = new TextDecoder().decode(await files.read(projectStatePath(session.folder)))
  expect([files.has(path), readProjectHistory(stored).all.at(-1)?.audioClips.length]).toEqual([true, 1])
})

test('a microphone that opens after it was given up is let go, also while the next one opens', async () => {
  const answers: ((recording: Recording) => void)[] = []
  record.mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const opened = () => ({
    ...{ levels: new Notifier<number>(), interrupted: new Notifier(), seconds: 0, stop: async () => '' },
    cancel: vi.fn(async () => {}),
  })
  const [first, second] = [opened(), opened()]
  const begun = [recorder.begin({ counts: false })]
  // While the microphone is still opening, `end` only cancels; the state is idle again, without
  // which the next `begin` would return at once.
  await recorder.end()
  begun.push(recorder.begin({ counts: false }))
  answers[0]!(first)
  await begun[0]
  expect([first.cancel.mock.calls.length, recorder.state.value]).toEqual([1, 'opening'])
  answers[1]!(second)
  await begun[1]
  expect([second.cancel.mock.calls.length, recorder.state.value]).toEqual([0, 'recording'])
})

test('a microphone that fails leaves all as it was', async () => {
  record.mockRejectedValue(new PlatformError('busy', 'Another app uses the microphone'))
  await recorder.begin({ counts: false })
  // One step means that the history holds nothing but the film as it was opened.
  expect([recorder.state.value, isMuted(), player.state.value, session.steps.all.length]).toEqual([
    'idle',
    false,
    'paused',
    1,
  ])
})
