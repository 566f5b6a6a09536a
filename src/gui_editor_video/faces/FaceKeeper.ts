import { engine, platform, service } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { type FaceJob, faceJobFor, facesFile } from '@/engine/film/faces/covers'
import type { FilmFaces } from '@/engine/film/faces/faceTracks'
import type { TimelineItem } from '@/engine/film/film'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { ValueNotifier } from '@/platform/notifier'

/**
 * Finds the faces of a film's clips, and follows those that are to be hidden. What hides them is made as soon as it is
 * missing: also after a page was killed, or where a clip has become another one.
 */
export class FaceKeeper {
  /** How far it is; null while there is nothing to do. */
  readonly progress = new ValueNotifier<number | null>(null)
  readonly #queue = new FutureStreamer()
  readonly #known = new Map<string, Promise<FilmFaces | null>>()
  readonly #asked = new Set<string>()

  constructor(readonly session: FilmSession) {
    session.shown.listen(() => this.#look())
    this.#look()
  }

  /** All faces of a clip's file; null when the film was closed meanwhile. */
  find(item: TimelineItem): Promise<FilmFaces | null> {
    const path = facesFile(item)
    const known = this.#known.get(path) ?? this.#follow(faceJobFor(item, this.session.procFolder, () => false))
    this.#known.set(path, known)
    known.catch(() => this.#known.delete(path))
    return known
  }

  #look(): void {
    const { procFolder, shown } = this.session
    const isMissing = (path: string) => !this.#asked.has(path) && !platform().files.has(path)
    for (const item of shown.value.videoClips) {
      const job = faceJobFor(item, procFolder, isMissing)
      if (!job.covers.length) continue
      for (const { path } of job.covers) this.#asked.add(path)
      this.#follow(job).catch((error) => logWarning(`Faces of ${item.clipId} cannot be followed`, error))
    }
  }

  #follow(job: FaceJob): Promise<FilmFaces | null> {
    const { operations } = this.session
    this.progress.value ??= 0
    return this.#queue.enqueue(async () => {
      const onProgress = (share: number) => {
        this.progress.value = share
      }
      try {
        const faces = await operations.run((signal) => engine().followFaces(job, { signal, onProgress }))
        // Its tile shows somebody who is hidden, too.
        if (job.covers.length) await this.session.writeThumbnail()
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
