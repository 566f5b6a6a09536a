import { engine, platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { levelRate } from '@/engine/audio/soundLevels'
import { newItem } from '@/engine/film/film'
import { filmEnd } from '@/engine/film/times'
import { remove } from '@/gui_editor_video/film/edits/remove'
import { addVoice } from '@/gui_editor_video/film/edits/sound'
import { voiceLabel } from '@/gui_editor_video/film/spokenWords'
import { find } from '@/gui_editor_video/film/timeline'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { forgetVoice, noteVoice } from '@/gui_editor_video/sound/voiceNotes'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { textsOf } from '@/l10n/useTexts'
import { showAccessSheet } from '@/media/pick/AccessSheet'
import type { Recording } from '@/platform/camera'
import { PlatformError } from '@/platform/errors'
import { nextTimeMs } from '@/platform/files'
import { type Stop, ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

const countFrom = 3
/** Levels of a recording come so often in a second. */
const tellRate = 50
/** Decibels below full scale that count as silence. */
const quietest = 60
/** Who is so near to the end has seen the film. */
const atEnd = 0.05
/** After so many pictures one knows well when the film began. */
const enoughPictures = 20

type State = 'idle' | 'opening' | 'counting' | 'recording' | 'ending'

/** Records what somebody says while the film plays, and puts it where they have said it. */
export class VoiceRecorder {
  readonly state = new ValueNotifier<State>('idle')
  readonly count = new ValueNotifier(0)
  /** How loud it is now, from 0 to 1. */
  readonly level = new ValueNotifier(0)
  /** What was spoken since the recorder was opened, the newest last. */
  readonly takes = new ValueNotifier<readonly string[]>([])
  #recording: Recording | null = null
  #path = ''
  /** The second of the film in which it begins. */
  #fromSec = 0
  #levels: number[] = []
  /** When the file began, on the page's clock: the news that comes first is the least late. */
  #fileBegan = Number.POSITIVE_INFINITY
  /** When the film began, after each picture of it: one that was late doesn't count among many. */
  #filmBegan: number[] = []
  #stops: Stop[] = []
  #isDropped = false

  constructor(readonly session: FilmSession) {}

  /** Starts at once, or after a countdown. */
  async begin({ counts }: { counts: boolean }): Promise<void> {
    if (this.state.value !== 'idle') return
    this.state.value = 'opening'
    this.session.player.pause()
    const path = `audio/voice_over_${nextTimeMs()}.m4a`
    this.#path = path
    this.#levels = []
    this.#fileBegan = Number.POSITIVE_INFINITY
    this.#filmBegan = []
    /** Given up meanwhile, and the next one may be on its way already. */
    const isLeft = () => this.#path !== path || this.state.value !== 'opening'
    let recording: Recording
    try {
      recording = await platform().microphone.record(this.#file)
    } catch (error) {
      if (isLeft()) return
      this.#release()
      tellFailure(error)
      return
    }
    if (isLeft()) return discard(recording)
    this.#recording = recording
    const { levels, interrupted } = recording
    // A call or another app takes the microphone away: what was spoken stays.
    const hidden = () => document.hidden && void this.end()
    document.addEventListener('visibilitychange', hidden)
    this.#stops = [
      levels.listen((level) => this.#hear(level)),
      interrupted.listen(() => void this.end()),
      () => document.removeEventListener('visibilitychange', hidden),
    ]
    this.#keepFilmOpen()
    if (counts) this.#countDown()
    else this.#speak()
  }

  /** Whoever leaves the film while they speak finds it there: it closes only after the recording has ended. */
  #keepFilmOpen(): void {
    void this.session.operations.run(
      (over) =>
        new Promise<void>((ended) => {
          over.addEventListener('abort', () => void this.end())
          this.#stops.push(ended)
        }),
    )
  }

  #countDown(): void {
    this.state.value = 'counting'
    this.count.value = countFrom
    const timer = setInterval(() => {
      if (this.count.value > 1) this.count.value--
      else {
        clearInterval(timer)
        this.#speak()
      }
    }, 1000)
    this.#stops.push(() => clearInterval(timer))
  }

  /** The film plays without a sound, so that only the person is heard. */
  #speak(): void {
    const { session } = this
    const { player, playhead, silent } = session
    const end = filmEnd(session.kept)
    if (playhead.value >= end - atEnd) session.seek(0)
    this.#fromSec = playhead.value
    silent.value = true
    this.#stops.push(
      player.position.listen((seconds) => {
        if (player.state.value !== 'playing' || seconds <= this.#fromSec) return
        const pictures = this.#filmBegan.push(player.seenMs / 1000 - (seconds - this.#fromSec))
        if (pictures === enoughPictures) this.#note()
      }),
    )
    player.play({ from: this.#fromSec, to: end })
    this.state.value = 'recording'
    this.#note()
    this.#stops.push(
      // Words belong to pictures. At the end of the film somebody may finish their sentence.
      player.state.listen((state) => void (state === 'paused' && playhead.value < end - atEnd && this.end())),
    )
  }

  get #file(): string {
    return this.session.procFolder + this.#path
  }

  /** How much of the file had gone by when the film began, or since `unseen` while nobody has seen it play. */
  #beginSec(unseen: number): number {
    const seen = this.#filmBegan.toSorted((one, other) => one - other)[this.#filmBegan.length >> 1]
    return Math.max(0, (seen ?? unseen) - this.#fileBegan)
  }

  #note(): void {
    void noteVoice(this.#file, { startSec: this.#fromSec, beginSec: this.#beginSec(now()) })
  }

  #hear(decibels: number): void {
    const share = clamp((decibels + quietest) / quietest)
    this.level.value = share
    this.#fileBegan = Math.min(this.#fileBegan, now() - this.#recording!.seconds)
    if (this.state.value !== 'recording') return
    const { session } = this
    const each = levelRate / tellRate
    this.#levels.push(...Array.from({ length: each * 2 }, () => Math.round(share * 255)))
    const durationSec = this.#levels.length / 2 / levelRate
    session.levels.put(this.#file, { values: Uint8Array.from(this.#levels), peak: 0 })
    session.spoken.value = newItem({
      clipId: '',
      label: voiceLabel,
      startSec: this.#fromSec,
      durationSec,
      fps: 0,
      audioFilePath: this.#path,
    })
  }

  /** Ends what goes on. What was spoken becomes a part of the film. */
  async end(): Promise<void> {
    if (this.state.value !== 'recording') return this.cancel()
    const recording = this.#recording!
    this.state.value = 'ending'
    this.session.player.pause()
    try {
      await recording.stop()
      const probe = await engine().probe(this.#file)
      if (!probe?.duration) throw new PlatformError('failed', 'Nothing was recorded')
      if (!this.#isDropped) {
        this.#put(probe.duration)
        // Only what is written is there also after a killed page.
        await this.session.store()
      }
      await forgetVoice(this.#file)
    } catch (error) {
      tellFailure(error)
    } finally {
      this.#release()
    }
  }

  #put(durationSec: number): void {
    // A film that never began to play had nothing to be in step with.
    const beginSec = Math.min(this.#beginSec(0), durationSec)
    const sound = { path: this.#path, durationSec }
    const { session } = this
    session.levels.forget(this.#file)
    const before = session.kept.audioClips
    session.change((now) => addVoice(now, sound, this.#fromSec, beginSec))
    const added = session.kept.audioClips.find((item) => !before.includes(item))
    if (!added) return
    this.takes.value = [...this.takes.value, added.clipId]
    session.selected.value = added.clipId
  }

  /** Ends what goes on without keeping it. */
  async cancel(): Promise<void> {
    const { state, session } = this
    if (state.value === 'idle' || state.value === 'ending') return
    if (state.value === 'recording') {
      state.value = 'ending'
      session.player.pause()
      session.seek(this.#fromSec)
    }
    const [recording, file] = [this.#recording, this.#file]
    this.#release()
    if (!recording) return
    await discard(recording)
    await forgetVoice(file)
  }

  /** Nobody wants what is being spoken, also when it has just ended. */
  drop(): Promise<void> {
    this.#isDropped = true
    return this.cancel()
  }

  /** All is as it was before, however the recording ended. */
  #release(): void {
    for (const stop of this.#stops.splice(0)) stop()
    this.#recording = null
    this.session.silent.value = false
    this.session.spoken.value = null
    this.level.value = 0
    this.state.value = 'idle'
  }

  /** Takes the newest recording out of the film, and goes to where it began: it can be spoken again. */
  takeBack(): void {
    const { session } = this
    const id = this.takes.value.at(-1) ?? null
    this.takes.value = this.takes.value.slice(0, -1)
    const take = find(session.kept, id)
    if (!take) return
    session.change((film) => remove(film, take.item.clipId))
    session.seek(take.item.startSec)
  }
}

const now = (): number => performance.now() / 1000

const discard = (recording: Recording): Promise<void> =>
  recording.cancel().catch((error) => logError('Failed to discard a recording', error))

function tellFailure(error: unknown): void {
  const isRefused = error instanceof PlatformError && error.code === 'permission-denied'
  if (isRefused) return void showAccessSheet('microphone')
  logError('Failed to start recording', error)
  void showMessageBar(textsOf('video').microphoneFailed)
}
