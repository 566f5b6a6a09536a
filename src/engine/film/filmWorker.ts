/*
 * Plays and writes films in a worker: the page calls the handlers, and news goes back through the
 * port given to start. One player, one film and one set of broken paths are kept between calls.
 * start has to come before whatever touches the player, since it creates both the player and tell.
 * The three writing calls need neither: they build their own scene and get a port of their own.
 */
import { type LookedClip, sceneOfClip } from '@/engine/film/clipScene'
import { isFacesFile } from '@/engine/film/faces/covers'
import type { VideoProjectDocument } from '@/engine/film/film'
import { changed, type FilmChanges } from '@/engine/film/filmChanges'
import { sceneOf, withStanding } from '@/engine/film/filmScene'
import { Player, type PlayerNews, type PlayRange } from '@/engine/film/player'
import type { SceneFiles } from '@/engine/film/sources'
import type { ExportSettings, FilmView } from '@/engine/film/types'
import { writeScene, writeSceneSpeech } from '@/engine/film/writer'
import { borrowPageSound } from '@/engine/media/borrowedSound'
import type { Size } from '@/engine/media/frameSize'
import { openMedia } from '@/engine/media/mediaFile'
import { watchOver } from '@/engine/media/watchPort'
import { serveCalls } from '@/platform/browser/workerCalls'

export type FilmNews = PlayerNews | { readonly broken: readonly string[] }

let player: Player
let tell: (news: FilmNews) => void
/**
 * Each show applies its changes to the film that the show before it left here, so these calls must
 * arrive in order.
 */
let film: VideoProjectDocument | null = null
const broken = new Set<string>()

/** What is written lacks nothing. */
const wholeFiles: SceneFiles = {
  open: openMedia,
  failed(_path, error) {
    throw error
  },
}

const handlers = {
  start(canvas: OffscreenCanvas, news: MessagePort): void {
    tell = (what) => news.postMessage(what)
    const failed = (path: string, error: unknown) => {
      // A path is told once until renewed takes it out; further failures of the same file stay
      // silent.
      if (broken.has(path)) return
      console.warn(`"${path}" is left out of the film`, error)
      broken.add(path)
      tell({ broken: [...broken] })
    }
    player = new Player(canvas, { open: openMedia, failed }, tell)
  },

  show(changes: FilmChanges, view: Omit<FilmView, 'size'>, room: Size): void {
    film = changed(film, changes)
    const scene = view.written ? withStanding(sceneOf(film, view), view.written) : sceneOf(film, view)
    // Muting empties the voices in a copy of the scene and leaves its pictures as they are.
    player.show(view.muted ? { ...scene, voices: [] } : scene, room)
  },

  showClip: (clip: LookedClip, room: Size): void => player.show(sceneOfClip(clip), room),

  play(wish: number, range: PlayRange | undefined, rate: number): void {
    // Set before the call, so that whatever play does at once already finds the new wish.
    player.wish = wish
    player.play(range, rate)
  },
  pause(wish: number): void {
    player.wish = wish
    player.pause()
  },
  seek(wish: number, seconds: number): void {
    player.wish = wish
    player.seek(seconds)
  },
  rest: (): void => player.rest(),
  share: (isWriting: boolean): void => player.share(isWriting),
  connect: (sound: MessagePort): void => player.clock.connect(sound),
  hear: (contextSec: number, atMs: number): void => player.clock.hear(contextSec, atMs),
  runSilently: (): void => player.clock.runSilently(),

  /** A file was written: perhaps it can be used now. */
  async renewed(path: string): Promise<void> {
    // Taken out before the player forgets the file: should it fail again, failed no longer finds
    // the path in the set and tells of it anew.
    const wasBroken = broken.delete(path)
    // What hides a face takes the place of a picture that is hidden as a whole.
    if (!wasBroken && !isFacesFile(path)) return
    if (wasBroken) tell({ broken: [...broken] })
    await player.forget(path)
  },

  // This film hides the one that show keeps, so writing works from its own argument and does not
  // change what is shown.
  async write(
    film: VideoProjectDocument,
    folder: string,
    path: string,
    settings: ExportSettings,
    port: MessagePort,
  ): Promise<void> {
    await writeScene(sceneOf(film, { folder }), path, settings, wholeFiles, watchOver(port))
  },

  writeSpeech: (film: VideoProjectDocument, folder: string, path: string, port: MessagePort): Promise<void> =>
    writeSceneSpeech(sceneOf(film, { folder }), path, wholeFiles, watchOver(port)),

  writeClip: (clip: LookedClip, path: string, settings: ExportSettings, port: MessagePort): Promise<void> =>
    writeScene(sceneOfClip(clip), path, settings, wholeFiles, watchOver(port)),
}

export type FilmWorker = typeof handlers

// Stands before serveCalls, so that no call is served ahead of it.
borrowPageSound()
serveCalls(handlers)
