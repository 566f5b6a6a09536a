/*
 * Lets the page play films and clips and write them to files, with the heavy work done in workers.
 * An open player owns one worker, hands it a canvas to draw on, sends it changes of the film and
 * takes back news of position, state and broken files. A write starts a worker of its own and ends
 * it when done. The two meet in `sharing` and `filmsInWriting`: a write tells the open players to
 * pause and share the decoders. Inside a player, `film` is the form last sent, and `wish` decides
 * which news still counts.
 */
import type { LookedClip } from '@/engine/film/clipScene'
import { facesFile } from '@/engine/film/faces/covers'
import { findHidden } from '@/engine/film/faces/faceClient'
import { type ItemList, isMedia, itemLists, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { changesOf } from '@/engine/film/filmChanges'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import type { FilmNews, FilmWorker } from '@/engine/film/filmWorker'
import { SoundDevice } from '@/engine/film/soundDevice'
import type { ClipPlayer, ExportSettings, FilmPlayer, FilmView, PlayerState } from '@/engine/film/types'
import type { Size } from '@/engine/media/frameSize'
import { mediaQuestions } from '@/engine/media/mediaClient'
import { withPageSound } from '@/engine/media/pageSound'
import { watched } from '@/engine/media/watchPort'
import { readingLanguage } from '@/engine/text/scripts'
import { pictureOf } from '@/platform/browser/picture'
import { callsTo } from '@/platform/browser/workerCalls'
import { PlatformError, type Watch } from '@/platform/errors'
import type { Files } from '@/platform/files'
import { ValueNotifier } from '@/platform/notifier'

const startWorker = () =>
  withPageSound(new Worker(new URL('./filmWorker.ts', import.meta.url), { type: 'module', name: readingLanguage() }))

/** While a film is written, the players that are open leave the decoders to it. */
const sharing = new Set<(isWriting: boolean) => void>()
/**
 * A count and not a flag, because writes can overlap: when the first of two ends, one is left and
 * the players still hear true.
 */
let filmsInWriting = 0

/**
 * Each write calls this with 1 and later with -1; a missing -1 would keep the players sharing for
 * good.
 */
function countWriting(by: 1 | -1): void {
  filmsInWriting += by
  for (const share of sharing) share(filmsInWriting > 0)
}

export const openFilmPlayer = async (files: Files): Promise<FilmPlayer> => openPlayer(files)

export async function openClipPlayer(files: Files): Promise<ClipPlayer> {
  const player = await openPlayer(files)
  return { ...player, show: player.showClip }
}

/**
 * Nothing is listened to until the worker has started, so a failed start has just the worker to
 * end.
 */
async function openPlayer(files: Files) {
  const element = document.createElement('canvas')
  // Asked before the worker starts, so that a refusal leaves nothing to end.
  if (!('transferControlToOffscreen' in element) || typeof VideoDecoder === 'undefined')
    throw new PlatformError('unsupported', 'This browser cannot play a film that is being edited')
  // Whoever opens a film asks for facts and small pictures of its clips next.
  void mediaQuestions.closeVideo(0)
  const worker = startWorker()
  const calls = callsTo<FilmWorker>(worker)
  // A port holds its messages until `onmessage` is set, so news sent before that is not lost.
  const { port1: news, port2 } = new MessageChannel()
  try {
    await calls.start(element.transferControlToOffscreen(), port2)
  } catch (error) {
    worker.terminate()
    throw error
  }
  // Nobody waits for these calls: a failure is logged and does not reach whoever used the player.
  const tell = (call: Promise<unknown>) => void call.catch((error) => console.error('The film player failed', error))
  const state = new ValueNotifier<PlayerState>('opening')
  const position = new ValueNotifier(0)
  // On the clock of the page's `performance.now()`. News counts from the epoch, as a worker has a
  // time origin of its own; 250 ms after the page's origin becomes 250.
  let seenMs = 0
  const broken = new ValueNotifier<readonly string[]>([])
  const picture = pictureOf(element)
  let film: VideoProjectDocument | null = null
  let clip: LookedClip | null = null
  let view: FilmView = { folder: '' }
  // Kept as paths, since the ids that they belong to are found anew whenever another film is sent.
  let brokenPaths: readonly string[] = []
  /** Counts what was asked for: news from before the last wish would make the playhead jump back. */
  let wish = 0

  const sound = new SoundDevice({
    connect: (port) => tell(calls.connect(port)),
    hear: (contextSec, atMs) => tell(calls.hear(contextSec, atMs)),
    silent: () => tell(calls.runSilently()),
    interrupted: () => player.pause(),
  })
  // Turns broken paths into the ids of the items that need them. The lists are compared as text,
  // so listeners are not told of a new array with the same ids.
  const findBroken = () => {
    const ids = filesOf(film, view.folder).flatMap(({ id, path }) => (brokenPaths.includes(path) ? [id] : []))
    if (ids.join() !== broken.value.join()) broken.value = ids
  }

  // Broken files count whatever the wish. A position counts only for the newest wish: after play
  // (1) and seek (2), news that carries 1 is dropped.
  news.onmessage = ({ data }: MessageEvent<FilmNews>) => {
    if ('broken' in data) {
      brokenPaths = data.broken
      findBroken()
    } else if (data.wish === wish) {
      seenMs = data.seenMs - performance.timeOrigin
      position.value = data.position
      // For playing that ended in the worker; `pause` has already set the state and stopped the
      // sound itself.
      if (state.value === 'playing' && data.state !== 'playing') sound.stop()
      state.value = data.state
    }
  }

  /** As many pixels as the picture has on the screen. */
  const room = (): Size => {
    // An element without a size on the page takes the window's. A size in the view goes before
    // both; otherwise 400 by 300 at a pixel ratio of 2 asks for 800 by 600.
    const { clientWidth, clientHeight } = element
    const [width, height] = clientWidth && clientHeight ? [clientWidth, clientHeight] : [innerWidth, innerHeight]
    return view.size ?? { width: width * devicePixelRatio, height: height * devicePixelRatio }
  }
  // Changes are counted from the film sent last, so `film` may move on only after they are worked
  // out. With no film known, the items go whole.
  const send = (next: VideoProjectDocument) => {
    const { size: _, ...rest } = view
    tell(calls.show(changesOf(next, film), rest, room()))
    film = next
    findBroken()
  }
  // Sending the same film again carries no items, just the new size. `show` and `showClip` each
  // clear the other's value, so one picture at most is sent.
  const sizes = new ResizeObserver(() => {
    if (film) send(film)
    if (clip) tell(calls.showClip(clip, room()))
  })
  sizes.observe(element)

  // A file keeps its path when it is written anew, so the film does not change and the worker has
  // to be told.
  const written = files.changes.listen((changes) => {
    const own = new Set(filesOf(film, view.folder).map(({ path }) => path))
    for (const { path, kind } of changes) if (kind === 'written' && own.has(path)) tell(calls.renewed(path))
  })
  const hidden = () => {
    if (!document.hidden) return
    player.pause()
    tell(calls.rest())
  }
  document.addEventListener('visibilitychange', hidden)
  // The end of a write gives the decoders back but does not resume playing.
  const share = (isWriting: boolean) => {
    if (isWriting) player.pause()
    tell(calls.share(isWriting))
  }
  sharing.add(share)
  // A player that opens during a write has missed the call from `countWriting`.
  if (filmsInWriting) tell(calls.share(true))

  const player: FilmPlayer & { showClip(clip: LookedClip): void } = {
    mount: picture.mount,
    state,
    position,
    get seenMs() {
      return seenMs
    },
    broken,
    show(next, nextView) {
      view = nextView
      clip = null
      send(next)
    },
    // Forgetting the film makes the next `show` send it whole.
    showClip(next) {
      clip = next
      film = null
      tell(calls.showClip(next, room()))
    },
    // State and position change at once, without waiting for the worker; the new wish keeps older
    // news from undoing that.
    play(range) {
      const rate = sound.start()
      if (range) position.value = range.from
      state.value = 'playing'
      tell(calls.play(++wish, range, rate))
    },
    // Does nothing unless playing, so hiding, sharing and closing may call it at any time.
    pause() {
      if (state.value !== 'playing') return
      sound.stop()
      state.value = 'paused'
      tell(calls.pause(++wish))
    },
    seek(seconds) {
      position.value = seconds
      tell(calls.seek(++wish, seconds))
    },
    // Pausing still needs the worker, so the worker ends last, after everything that could call it
    // has been let go.
    async close() {
      player.pause()
      sharing.delete(share)
      document.removeEventListener('visibilitychange', hidden)
      sizes.disconnect()
      written()
      sound.close()
      picture.remove()
      worker.terminate()
    },
  }
  return player
}

/** The film, sound, sticker and faces without which an item cannot show or be heard. */
function filesFor(list: ItemList, item: TimelineItem): readonly string[] {
  // Paths that are missing are left out, and the faces file counts only if the item has faces to
  // hide.
  const { audioFilePath, stickerAssetPath, faceBlurConfig } = item
  const faces = faceBlurConfig?.targetFaces.length ? [facesFile(item)] : []
  const own = [isMedia(list) ? mediumOf(item) : '', audioFilePath, stickerAssetPath]
  return [...own.flatMap((path) => path || []), ...faces]
}

/** These files, each with the item that it belongs to. */
const filesOf = (film: VideoProjectDocument | null, folder: string): { id: string; path: string }[] =>
  itemLists.flatMap((list) =>
    (film?.[list] ?? []).flatMap((item) =>
      filesFor(list, item).map((path) => ({ id: item.clipId, path: filmFilePath(folder, path) })),
    ),
  )

/**
 * The hidden faces are looked for before the writing worker starts; if that fails, nothing is
 * written and no player is paused.
 */
export async function writeFilm(
  files: Files,
  film: VideoProjectDocument,
  folder: string,
  path: string,
  settings: ExportSettings,
  watch: Watch,
): Promise<void> {
  await findHidden(files, film, folder, watch)
  await write(files, path, watch, (calls, port) => calls.write(film, folder, path, settings, port))
}

export const writeFilmSpeech = (
  files: Files,
  film: VideoProjectDocument,
  folder: string,
  path: string,
  watch: Watch,
): Promise<void> => write(files, path, watch, (calls, port) => calls.writeSpeech(film, folder, path, port))

export const writeClip = (
  files: Files,
  clip: LookedClip,
  path: string,
  settings: ExportSettings,
  watch: Watch,
): Promise<void> => write(files, path, watch, (calls, port) => calls.writeClip(clip, path, settings, port))

/**
 * The worker ends and the count goes down on success, failure and stopping alike. The new file is
 * made known only once it has been written.
 */
async function write(
  files: Files,
  path: string,
  watch: Watch,
  start: (calls: ReturnType<typeof callsTo<FilmWorker>>, port: MessagePort) => Promise<void>,
): Promise<void> {
  const worker = startWorker()
  countWriting(1)
  try {
    await watched(watch, async (port) => {
      await start(callsTo<FilmWorker>(worker), port)
      await files.refresh([path])
    })
  } finally {
    worker.terminate()
    countWriting(-1)
  }
}
