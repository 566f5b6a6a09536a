import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { listsIn, type TimelineItem, type VideoProjectDocument } from '@/engine/film/film'
import { versionFolder } from '@/engine/film/filmFiles'
import { clipDirPath } from '@/gui_editor_video/clipPaths'
import { newClip, type Order, placeClip } from '@/gui_editor_video/film/edits/add'
import { withGrownCounters, withItems } from '@/gui_editor_video/film/edits/edited'
import { addOnTop } from '@/gui_editor_video/film/edits/onTop'
import { nextVersion, replaceMedium } from '@/gui_editor_video/film/edits/replace'
import type { Found } from '@/gui_editor_video/film/timeline'
import { withNextId } from '@/gui_editor_video/film/timeline'
import type { FilmEdit, FilmSession } from '@/gui_editor_video/session/FilmSession'
import { arrivalNote } from '@/gui_editor_video/session/filmFiles'
import { type ArrivingClip, nameOfPicked, type PickedClip, takeIn } from '@/gui_editor_video/session/takeIn'
import { nameOf } from '@/platform/filePaths'
import { ValueNotifier } from '@/platform/notifier'

/** So long the first of several clips is alone on its way. */
const headStartMs = 300

/** Takes films and pictures into a film that is being edited, each into a folder of its own. */
export class FilmMedia {
  /** Clips that are not in the film yet. */
  readonly arriving = new ValueNotifier<readonly ArrivingClip[]>([])
  /** What arrives now would be written over somebody else's changes. */
  #isLeft = false

  constructor(
    readonly session: FilmSession,
    /** Changes each step, which is told by its number. */
    readonly amend: (change: (film: VideoProjectDocument, at: number) => VideoProjectDocument) => void,
  ) {}

  /** Nothing comes into the film from now on. */
  leave(): void {
    this.#isLeft = true
  }

  /** The kept film, with numbers that nothing had before. */
  get #numbered(): VideoProjectDocument {
    return withGrownCounters(this.session.kept, this.session.steps.all)
  }

  /** What is added meanwhile gets other numbers than those that this film has given away. */
  #take(taken: VideoProjectDocument): void {
    this.amend((film) => withGrownCounters(film, [taken]))
  }

  /**
   * Brings picked files into the film, in their order, behind `behind` or at the end. Each shows as soon as it can be read;
   * copying goes on meanwhile. What a film begins with is no step of its own.
   */
  async add(picked: readonly PickedClip[], { behind, isStep = true }: { behind?: string; isStep?: boolean } = {}) {
    let film = this.#numbered
    const ids = picked.map(() => {
      const [id, next] = withNextId(film, 'videoClips')
      film = next
      return id
    })
    this.#take(film)
    const order = { ids, behind }
    const waiting = picked.entries()
    const takeInTurn = async () => {
      for (const [at, one] of waiting) await this.arrive(one, ids[at]!, order, isStep)
    }
    const alone = takeInTurn()
    if (picked.length > 1) {
      // The first one is what the person waits for, but not for long: some have to be converted.
      await Promise.race([alone, new Promise((resolve) => setTimeout(resolve, headStartMs))])
      await Promise.all([takeInTurn(), takeInTurn()])
    }
    await alone
  }

  /** A note lies beside its file until the clip is in the film: whoever leaves before that finds it when they are back. */
  async arrive(picked: PickedClip, id: string, order: Order, isStep = false): Promise<void> {
    const { session } = this
    const folder = `clips/${id}/0/`
    const note = `${session.procFolder}${folder}${arrivalNote}`
    const { files } = platform()
    // Where there is no room for it, there is none for the clip either.
    const noting = files.write(note, JSON.stringify(order)).catch(() => {})
    const source = await takeIn(this, picked, { id, folder, lose: () => this.lose(id) })
    if (source === 'later' || (source && this.#isLeft)) return
    if (source) {
      const put: FilmEdit = (film) => placeClip(film, newClip(id, source), order)
      // What was picked together is one step, which begins with the first of them.
      const began = session.steps.all.findIndex(({ videoClips }) =>
        videoClips.some((one) => order.ids.includes(one.clipId)),
      )
      if (isStep && began < 0) session.bring(put)
      else this.amend((film, at) => (isStep && at < began ? film : put(film)))
    }
    await noting
    const done = source ? note : clipDirPath(session.folder, id)
    await files.remove(done).catch((error) => logWarning(`"${done}" stays until the film is left`, error))
  }

  /** Lays a picked film or picture over the film, from the playhead on, and chooses it. */
  async addOnTop(picked: PickedClip): Promise<void> {
    const { session } = this
    const [clipId, taken] = withNextId(this.#numbered, 'videoOverlayClips')
    this.#take(taken)
    const lose = () => this.lose(clipId)
    const source = await takeIn(this, picked, { id: clipId, folder: `clips/${clipId}/0/`, lose })
    if (!source || source === 'later') return
    const [label = ''] = nameOfPicked(picked).split('.')
    session.change((film) => addOnTop(film, { clipId, label, source }, session.playhead.value))
    session.selected.value = clipId
  }

  /** A version of an item's medium that nothing had before. The number is taken from now on, also while nothing lies there. */
  async newVersion(item: TimelineItem): Promise<number> {
    const { folder, procFolder, steps } = this.session
    const { files } = platform()
    const taken = files.list(clipDirPath(folder, item.mediaClipId ?? item.clipId))
    const version = nextVersion(steps.all, item, taken.map(({ path }) => Number(nameOf(path))).filter(Number.isFinite))
    await files.makeFolder(procFolder + versionFolder(item, version))
    return version
  }

  /** Puts another film or picture in the place of an item's. */
  async replace({ item }: Found, picked: PickedClip): Promise<void> {
    const version = await this.newVersion(item)
    const arrival = { id: item.clipId, folder: versionFolder(item, version) }
    const source = await takeIn(this, picked, arrival)
    const label = nameOfPicked(picked)
    if (source && source !== 'later')
      this.session.change((film) => replaceMedium(film, item.clipId, { ...source, version, label }))
  }

  /** Takes a medium out of every step whose file never arrived. */
  lose(clipId: string): void {
    if (!this.#isLeft) this.amend((film) => withoutMedium(film, clipId))
  }
}

function withoutMedium(film: VideoProjectDocument, id: string): VideoProjectDocument {
  const isThere = ({ mediaClipId, clipId }: TimelineItem) => (mediaClipId ?? clipId) !== id
  return listsIn('clips', 'media').reduce((next, list) => withItems(next, list, next[list].filter(isThere)), film)
}
