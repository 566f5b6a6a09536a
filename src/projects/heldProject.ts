import { platform, service } from '@/app/environment'
import type { FeatureKind } from '@/app/features'
import { logWarning } from '@/app/logging/log'
import { PlatformError } from '@/platform/errors'
import { type Stop, ValueNotifier } from '@/platform/notifier'
import { claim, type Release } from '@/platform/oneTabAtATime'
import { openProjects, projectMoves, projectOf } from '@/projects/projectFolder'

/** A renamed project is gone for a moment, too. */
const goneAfterMs = 500

/** The projects that pages of this window have open, by their folders. */
const held = service(() => new Map<string, HeldProject>())

/**
 * A project that one page has open. Two that edit it would write over each other: another window is refused meanwhile, and
 * a page of this window that wants it too waits until the first one has stored everything.
 */
export class HeldProject {
  /** Why the page has to let go: somebody deleted the project, or opens it anew in this window. */
  readonly lost = new ValueNotifier<'deleted' | 'reopened' | null>(null)
  #release!: () => void
  readonly #released = new Promise<void>((resolve) => {
    this.#release = resolve
  })
  /** Of each name that the project has had meanwhile. */
  readonly #locks: Promise<Release | null>[] = []
  #stops: readonly Stop[] = []

  private constructor(
    public folder: string,
    readonly feature: FeatureKind,
  ) {}

  /** Another window that has it open already is 'busy'. What lies outside of all projects is nobody else's. */
  static async take(folder: string, feature: FeatureKind): Promise<HeldProject> {
    const project = new HeldProject(folder, feature)
    if (!projectOf(folder)) return project
    const before = held().get(folder)
    held().set(folder, project)
    try {
      if (before) {
        before.lost.value ??= 'reopened'
        await before.#released
      }
      if (!(await project.#lock())) throw new PlatformError('busy', `${folder} is open in another window`)
    } catch (error) {
      await project.letGo()
      throw error
    }
    openProjects().set(feature, folder)
    project.#stops = [
      projectMoves().listen(({ from, to }) => void (from === project.folder && project.#follow(to))),
      platform().files.changes.listen((changes) => {
        const isGone = changes.some(({ kind, path }) => kind === 'removed' && project.folder.startsWith(path))
        if (isGone) setTimeout(() => project.#checkFolder(), goneAfterMs)
      }),
    ]
    return project
  }

  /** Opens a project for a page. One that cannot be opened, or holds nothing, is let go again. */
  static async open<S>(folder: string, feature: FeatureKind, open: (project: HeldProject) => Promise<S>): Promise<S> {
    const project = await HeldProject.take(folder, feature)
    let session: S | undefined
    try {
      session = await open(project)
      return session
    } finally {
      if (!session) await project.letGo()
    }
  }

  get exists(): boolean {
    return platform().files.has(`${this.folder}config.json`)
  }

  #checkFolder(): void {
    if (!this.exists) this.lost.value = 'deleted'
  }

  #lock(): Promise<Release | null> {
    const lock = claim(`project ${this.folder}`)
    this.#locks.push(lock.catch(() => null))
    return lock
  }

  /** A project that is renamed keeps its page. */
  #follow(folder: string): void {
    held().delete(this.folder)
    held().set(folder, this)
    this.folder = folder
    void this.#lock()
  }

  /** Everything is stored: whoever waits for the project gets it. */
  async letGo(): Promise<void> {
    for (const stop of this.#stops) stop()
    // What was on its way when the project was deleted may have come after that.
    if (this.lost.value === 'deleted' && !this.exists)
      await platform()
        .files.remove(this.folder)
        .catch((error) => logWarning(`Something is left of ${this.folder}`, error))
    if (openProjects().get(this.feature) === this.folder) openProjects().delete(this.feature)
    for (const lock of this.#locks) await (await lock)?.()
    if (held().get(this.folder) === this) held().delete(this.folder)
    this.#release()
  }
}
