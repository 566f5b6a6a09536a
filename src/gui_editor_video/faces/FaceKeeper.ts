import { engine, platform, service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { type FaceJob, faceJobFor } from '@/engine/film/faces/covers'
import type { FilmFaces } from '@/engine/film/faces/filmFaces'
import type { TimelineItem } from '@/engine/film/film'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { ValueNotifier } from '@/platform/notifier'

/**
 * Finds the faces of a film's clips. Where some are to be hidden and nobody knows where they are, that begins by itself: after
 * a page was killed, or where a clip has become another one.
 */
export class FaceKeeper {
  /** How far it is; null while there is nothing to do. */
  readonly progress = new ValueNotifier<number | null>(null)
  readonly #queue = new FutureStreamer()
  /** By the file that tells them. */
  readonly #known = new Map<string, Promise<FilmFaces | null>>()

  /** What could not be found by itself is looked for again only when somebody asks. */
  readonly #begun = new Set<string>()

  constructor(readonly session: FilmSession) {
    session.shown.listen(() => this.#look())
    this.#look()
  }

  /** All faces of a clip's file; null when the film was closed meanwhile. */
  find(item: TimelineItem): Promise<FilmFaces | null> {
    const job = faceJobFor(item, this.session.procFolder)
    const known = this.#known.get(job.facesPath) ?? this.#find(job)
    this.#known.set(job.facesPath, known)
    known.catch(() => this.#known.delete(job.facesPath))
    return known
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

  #find(job: FaceJob): Promise<FilmFaces | null> {
    const { operations } = this.session
    this.progress.value ??= 0
    return this.#queue.enqueue(async () => {
      const onProgress = (share: number) => {
        this.progress.value = share
      }
      try {
        const faces = await operations.run((signal) => engine().findFilmFaces(job, { signal, onProgress }))
        // Its tile shows somebody who is hidden, too.
        await this.session.writeThumbnail()
        return faces
      } finally {
        if (this.#queue.pending === 1) this.progress.value = null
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
