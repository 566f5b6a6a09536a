import { engine, platform, service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { type FaceJob, faceJobFor } from '@/engine/film/faces/covers'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import type { TimelineItem } from '@/engine/film/film'
import { expectedEnd, type Reached } from '@/gui_editor_video/expectedEnd'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { ValueNotifier } from '@/platform/notifier'

interface Search {
  /** How far it is, from 0 to 1. */
  readonly share: number
  readonly end?: Date
  /** None while the film hides somebody who has to be found for that. What is known by then is kept. */
  readonly giveUp?: () => void
}

/**
 * Finds the faces of a film's clips. Where some are to be hidden and nobody knows where they are, that begins by itself: after
 * a page was killed, or where a clip has become another one.
 */
export class FaceKeeper {
  /** Null while there is nothing to do. */
  readonly search = new ValueNotifier<Search | null>(null)
  readonly #queue = new FutureStreamer()
  /** By the file that tells them. */
  readonly #known = new Map<string, Promise<FilmFaces | null>>()

  /** What could not be found by itself is looked for again only when somebody asks. */
  readonly #begun = new Set<string>()

  constructor(readonly session: FilmSession) {
    session.shown.listen(() => this.#look())
    this.#look()
  }

  /** All faces of a clip's file; null when the film was closed meanwhile, or somebody gave up. */
  find(item: TimelineItem): Promise<FilmFaces | null> {
    const job = faceJobFor(item, this.session.procFolder)
    const known = this.#known.get(job.facesPath)
    if (known) return known
    const isNeeded = Boolean(item.faceBlurConfig?.targetFaces.length)
    const found = this.#find(job, isNeeded)
    this.#known.set(job.facesPath, found)
    const forget = () => this.#known.delete(job.facesPath)
    found.then((faces) => faces ?? forget(), forget)
    return found
  }

  #look(): void {
    const { procFolder, shown } = this.session
    for (const item of shown.value.videoClips) {
      const { facesPath } = faceJobFor(item, procFolder)
      const isKnown = this.#begun.has(facesPath) || platform().files.has(facesPath)
      if (!item.faceBlurConfig?.targetFaces.length || isKnown) continue
      this.#begun.add(facesPath)
      this.find(item).catch((error) => logWarning(`Faces of ${item.clipId} cannot be found`, error))
    }
  }

  #find(job: FaceJob, isNeeded: boolean): Promise<FilmFaces | null> {
    const { operations } = this.session
    const given = new AbortController()
    const giveUp = isNeeded ? undefined : () => given.abort()
    this.search.value ??= { share: 0, giveUp }
    return this.#queue.enqueue(async () => {
      let first: Reached | undefined
      const onProgress = (share: number) => {
        const now = { share, atMs: Date.now() }
        first ??= now
        this.search.value = { share, giveUp, end: expectedEnd(first, now, this.search.value?.end) }
      }
      this.search.value = { share: 0, giveUp }
      try {
        const faces = await operations.run((over) =>
          engine().findFilmFaces(job, { signal: AbortSignal.any([given.signal, over]), onProgress }),
        )
        // Its tile shows somebody who is hidden, too.
        await this.session.writeThumbnail()
        return faces
      } catch (error) {
        if (given.signal.aborted) return null
        throw error
      } finally {
        if (this.#queue.pending === 1) this.search.value = null
      }
    })
  }
}

const keepers = service(() => new WeakMap<FilmSession, FaceKeeper>())

export function faceKeeper(session: FilmSession): FaceKeeper {
  const keeper = keepers().get(session) ?? new FaceKeeper(session)
  keepers().set(session, keeper)
  return keeper
}
