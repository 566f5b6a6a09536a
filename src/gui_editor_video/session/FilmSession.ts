import { platform } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import { newestOnly } from '@/app/logging/serialQueue'
import type { ToolSession } from '@/editing/toolSession'
import { coversFile } from '@/engine/film/faces/covers'
import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { versionFolder } from '@/engine/film/filmFiles'
import { endOf, filmEnd } from '@/engine/film/times'
import type { FilmPlayer } from '@/engine/film/types'
import { clipDirPath } from '@/gui_editor_video/clipPaths'
import { playedFrame } from '@/gui_editor_video/cutting/cutPictures'
import { filmInWriting } from '@/gui_editor_video/export/exportFilm'
import { newClip, type Order, placeClip } from '@/gui_editor_video/film/edits/add'
import { withGrownCounters, withItems, withNextId } from '@/gui_editor_video/film/edits/edited'
import { addOnTop } from '@/gui_editor_video/film/edits/onTop'
import { nextVersion, replaceMedium } from '@/gui_editor_video/film/edits/replace'
import type { Part } from '@/gui_editor_video/film/edits/speed'
import { filesNamedBy, writeProjectHistory } from '@/gui_editor_video/film/projectFile'
import { chosenAt, type Found, find } from '@/gui_editor_video/film/timeline'
import { keyframeNear, keyframeReach, oneFrame } from '@/gui_editor_video/items/itemKeyframes'
import { Operations } from '@/gui_editor_video/operations'
import { partFrom } from '@/gui_editor_video/range/range'
import { arrivalNote, isStillNeeded, notedBy, projectStatePath } from '@/gui_editor_video/session/filmFiles'
import { type ArrivingClip, nameOfPicked, type PickedClip, takeIn } from '@/gui_editor_video/session/takeIn'
import { LevelStore } from '@/gui_editor_video/sound/soundLevels'
import { usualZoom } from '@/gui_editor_video/timeline/zoom'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { nameOf } from '@/platform/filePaths'
import { Notifier, type Stop, type Value, ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'
import { DocumentSession, type Steps } from '@/projects/DocumentSession'
import type { HeldProject } from '@/projects/heldProject'
import { ownCoverOf, procFolderOf, projectMoves, readProjectConfig, writeProjectConfig } from '@/projects/projectFolder'

export const mostSteps = 50

const thumbnailSide = 512
/** Who rests so near to the end has seen the film. */
const atEnd = 0.05

/** Where the playhead rests so long is noted: nobody tells a page before it is closed. */
const restMs = 500
/** So long the first of several clips is alone on its way. */
const headStartMs = 300

interface OpenTool {
  readonly kind: JobKind
  readonly previews: boolean
  /** The item that was chosen when it was opened, by its id. */
  readonly item: string | null
}

interface ToolSettings {
  /** An item that shows alone while the tool works on it. */
  readonly alone?: string
  /** The tool changes a part of it: at first from the playhead on. */
  readonly hasRange?: boolean
  /** Told whether what the tool has made is kept. */
  readonly ended?: (isKept: boolean) => unknown
}

/** Something that is done to the film. */
export type FilmEdit = (film: VideoProjectDocument) => VideoProjectDocument

interface Tried {
  readonly tool: FilmEdit | null
  readonly placed: FilmEdit | null
}
const nothingTried: Tried = { tool: null, placed: null }

/**
 * A film that is being edited. Tools change the document, and the player shows whatever it is: nobody tells the engine
 * anything else.
 */
export class FilmSession extends DocumentSession<VideoProjectDocument> implements ToolSession<FilmEdit> {
  /** The second under the playhead. */
  readonly playhead = new ValueNotifier(0)
  /** The item that tools work on, by its id. */
  readonly selected = new ValueNotifier<string | null>(null)
  /** The clip with whose end a transition is being chosen, by its id. */
  readonly cut = new ValueNotifier<string | null>(null)
  /** How many pixels of the timeline a second takes. */
  readonly zoom = new ValueNotifier(usualZoom)
  /** An item that shows alone while a tool works on it. */
  readonly alone = new ValueNotifier<string | null>(null)
  /** The part of it that the tool changes; null for a tool that does not ask. */
  readonly range = new ValueNotifier<Part | null>(null)
  readonly state: Value<{ readonly tool: OpenTool | null }>
  readonly #tool = new ValueNotifier<{ readonly tool: OpenTool | null }>({ tool: null })
  /** Clips that are not in the film yet. */
  readonly arriving = new ValueNotifier<readonly ArrivingClip[]>([])
  readonly operations = new Operations()
  /** What somebody says to the film just now; it becomes an item when they have ended. */
  readonly spoken = new ValueNotifier<TimelineItem | null>(null)
  /** Nothing of the film is heard, so that a microphone hears only the person. */
  readonly silent = new ValueNotifier(false)
  /** The text that somebody writes or has just written, by its id: it stands there whole until the playhead moves. */
  readonly written = new ValueNotifier<string | null>(null)
  /** One sees what is cut away of clips, to judge it. */
  readonly showsCuts = new ValueNotifier(false)
  /** Tells that a tool is left without keeping what it does. */
  readonly drops = new Notifier()
  /** How loud its sounds are all along. */
  readonly levels = new LevelStore(this.operations)
  /** What the open tool shows, and above it what fingers do on the picture meanwhile. */
  #tried = nothingTried
  /** What still glides to its end: it is there before the film is kept. */
  readonly gliding = new Set<{ arrive(): void; stop(): void }>()
  #ended: ToolSettings['ended']
  /** The step at which the open tool began. */
  #openedAt = 0
  /** Where the playhead was before a stretch of the film was shown. */
  #back: number | null = null
  #thumbnail = ''
  /** What arrives now would be written over somebody else's changes. */
  #isLeft = false
  #resting: ReturnType<typeof setTimeout> | undefined
  readonly #stopFollowing: Stop

  constructor(
    project: HeldProject,
    steps: Steps<VideoProjectDocument>,
    readonly player: FilmPlayer,
  ) {
    super(project, steps, mostSteps)
    const show = () => this.#show()
    this.state = this.#tool
    this.shown.listen(() => {
      show()
      this.#tellTool()
      if (!this.isMoving) this.#tried = nothingTried
    })
    this.alone.listen(() => {
      show()
      this.seek(this.playhead.value)
    })
    this.silent.listen(show)
    this.written.listen(show)
    this.showsCuts.listen(show)
    player.position.listen((seconds) => {
      if (player.state.value === 'playing') this.playhead.value = this.span.from + seconds
    })
    player.state.listen((state) => {
      if (state === 'playing' || this.#back === null) return
      const back = this.#back
      this.#back = null
      this.seek(back)
    })
    this.changes.listen(() => this.#afterStep())
    this.playhead.listen(() => {
      this.written.value = null
      clearTimeout(this.#resting)
      this.#resting = setTimeout(() => {
        this.#notePlayhead().catch((error) => logWarning('Nobody will know where the playhead was', error))
      }, restMs)
    })
    this.#show()
    // The player has to look for the clips elsewhere.
    this.#stopFollowing = projectMoves().listen(({ to }) => void (to === this.folder && this.#show()))
  }

  get procFolder(): string {
    return procFolderOf(this.folder)
  }

  /** While it is open, nothing else needs to tell about its jobs of these kinds. */
  tellOf(kinds: readonly JobKind[]): Stop {
    const { project } = this
    return backgroundJobs().showPage({
      kinds,
      layer: 0,
      get project() {
        return project.folder
      },
    })
  }

  /** The chosen item as it shows now. */
  get selectedItem(): Found | null {
    return find(this.shown.value, this.selected.value)
  }

  /** An edit on a film whose numbers were never given to anything before, also not to what was taken back. */
  #done =
    (edit: FilmEdit): FilmEdit =>
    (film) => {
      const grown = withGrownCounters(film, this.steps.all)
      const next = edit(grown)
      return next === grown ? film : next
    }

  override change(edit: FilmEdit): void {
    super.change(this.#done(edit))
  }

  /**
   * Shows what an edit makes of the kept film, such as a finger's or a slider's on its way. Null takes it back. What a tool
   * adds can be placed on the picture at once: it stays there when the tool shows its next try.
   */
  preview(edit: FilmEdit | null): void {
    this.#try({ ...this.#goingOn, tool: edit })
  }

  /**
   * Begins to place something on the picture, also what a tool only tries. The answer shows an edit as often as a finger
   * moves, above all that was placed before.
   */
  beginPlacing(): (edit: FilmEdit) => void {
    const { placed } = this.#goingOn
    return (edit) => this.#try({ ...this.#goingOn, placed: (film) => edit(placed?.(film) ?? film) })
  }

  /** Only a tool shows one change after the other before it keeps them. */
  get #goingOn(): Tried {
    return this.#tool.value.tool ? this.#tried : nothingTried
  }

  #try(tried: Tried): void {
    const edits = [tried.tool, tried.placed].filter((edit) => edit !== null)
    this.show(edits.reduce((film, edit) => this.#done(edit)(film), this.kept))
    this.#tried = tried
  }

  /** While a tool is open, only what came since then can be taken back: else it would work on something that is gone. */
  override canStep(by: -1 | 1): boolean {
    const isOwn = by < 0 && (this.isMoving || this.steps.at > this.#openedAt)
    return super.canStep(by) && (isOwn || !this.#tool.value.tool)
  }

  /** What was chosen may lie elsewhere now. */
  override step(by: -1 | 1): void {
    super.step(by)
    if (!this.#tool.value.tool)
      this.selected.value = chosenAt(this.shown.value, this.selected.value, this.playhead.value)
  }

  override keep(): void {
    for (const glide of this.gliding) glide.arrive()
    super.keep()
  }

  override drop(): void {
    for (const glide of this.gliding) glide.stop()
    super.drop()
  }

  #show(): void {
    // A new film is black until its first clip comes, and nobody should see that.
    if (!this.shown.value.videoClips.length && this.player.state.value === 'opening') return
    const only = this.alone.value ?? undefined
    this.player.show(this.shown.value, {
      folder: this.procFolder,
      only,
      written: this.written.value ?? undefined,
      muted: this.silent.value,
      showsCuts: this.showsCuts.value,
    })
  }

  /** So near to a keyframe the playhead is on it, in seconds. */
  get reach(): number {
    return keyframeReach(this.zoom.value)
  }

  /** After a way back the chosen item may be gone, and the film shorter. */
  #afterStep(): void {
    if (this.selected.value && !this.selectedItem) this.selected.value = null
    if (this.playhead.value > this.span.to) this.seek(this.span.to)
  }

  /** The seconds of the film that show: all of them, or those of the item that shows alone, whose own time begins at 0. */
  get span(): { readonly from: number; readonly to: number } {
    const alone = find(this.shown.value, this.alone.value)?.item
    return alone ? { from: alone.startSec, to: endOf(alone) } : { from: 0, to: filmEnd(this.shown.value) }
  }

  /** Puts the playhead somewhere and shows the picture there. */
  seek(seconds: number): void {
    const { from, to } = this.span
    this.playhead.value = clamp(seconds, from, to)
    this.player.seek(this.playhead.value - from)
  }

  /** Called in the tap itself. At the end it begins anew. */
  togglePlaying(): void {
    const { player, range } = this
    const { from, to } = this.span
    if (player.state.value === 'playing') player.pause()
    else if (range.value) {
      const seconds = to - from
      player.play({ from: range.value.from * seconds, to: range.value.to * seconds, loop: true })
    } else {
      // What one watches is the film, unless a tool works on something.
      if (!this.#tool.value.tool) this.selected.value = null
      if (this.playhead.value >= to - atEnd) this.seek(from)
      player.play()
    }
  }

  /** Plays some seconds of the film once, as often as it is asked to, and comes back. Called in the tap itself. */
  glimpse(from: number, to: number): void {
    this.#back ??= this.playhead.value
    this.player.play({ from: from - this.span.from, to: to - this.span.from })
  }

  /**
   * The second in which a tool changes the chosen item, which has to show: the playhead goes into the item first, and near a
   * keyframe onto that one, since the change belongs to it.
   */
  settle(): number {
    const item = this.selectedItem?.item
    if (!item) return this.playhead.value
    if (item.keyframeTimes.length && this.player.state.value === 'playing') this.player.pause()
    const last = Math.max(item.startSec, endOf(item) - oneFrame)
    const within = clamp(this.playhead.value, item.startSec, last)
    const keyframe = keyframeNear(item, within - item.startSec, this.reach)
    const seconds = keyframe === null ? within : item.startSec + keyframe
    if (seconds !== this.playhead.value) this.seek(seconds)
    return this.playhead.value
  }

  /** Opens a tool. What another one has shown until now becomes a step. */
  begin(kind: JobKind, { alone, hasRange, ended }: ToolSettings = {}): void {
    this.keep()
    this.#ended?.(true)
    this.#ended = ended
    if (this.player.state.value === 'playing') this.player.pause()
    logAnalyticsEvent('editor_tool_tap', { tool: kind })
    this.alone.value = alone ?? null
    const { from, to } = this.span
    this.range.value = hasRange ? partFrom(this.playhead.value - from, to - from) : null
    this.#tried = nothingTried
    this.#openedAt = this.steps.at
    this.#tool.value = { tool: { kind, previews: false, item: this.selected.value } }
  }

  #tellTool(): void {
    const { tool } = this.#tool.value
    if (tool && tool.previews !== this.isMoving) this.#tool.value = { tool: { ...tool, previews: this.isMoving } }
  }

  async confirm(): Promise<void> {
    const { tool } = this.#tool.value
    if (tool && this.isMoving) logAnalyticsEvent('sm_edit_confirm', { name: tool.kind })
    this.keep()
    this.#endTool(true)
  }

  async abort(): Promise<void> {
    const { tool } = this.#tool.value
    if (tool) logAnalyticsEvent('sm_edit_skip', { name: tool.kind })
    this.drops.notify()
    this.drop()
    this.#endTool(false)
  }

  #endTool(isKept: boolean): void {
    // Else a part that is repeated would go on in the film.
    if (this.player.state.value === 'playing') this.player.pause()
    this.#tool.value = { tool: null }
    this.#ended?.(isKept)
    this.#ended = undefined
    // It was only tried.
    if (!this.selectedItem) this.selected.value = null
    this.range.value = null
    this.alone.value = null
  }

  /**
   * Brings picked files into the film, in their order, behind `behind` or at the end. Each shows as soon as it can be read;
   * copying goes on meanwhile. What a film begins with is no step of its own.
   */
  async add(picked: readonly PickedClip[], { behind, isStep = true }: { behind?: string; isStep?: boolean } = {}) {
    const first = withGrownCounters(this.kept, this.steps.all).nextClipId
    // Taken at once: what is added meanwhile gets other numbers.
    this.amend((film) => ({ ...film, nextClipId: Math.max(film.nextClipId, first + picked.length) }))
    const order = { ids: picked.map((_, at) => `clip_${first + at}`), behind }
    const waiting = picked.entries()
    const takeInTurn = async () => {
      for (const [at, one] of waiting) await this.arrive(one, order.ids[at]!, order, isStep)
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
    const folder = `clips/${id}/0/`
    const note = `${this.procFolder}${folder}${arrivalNote}`
    const { files } = platform()
    // Where there is no room for it, there is none for the clip either.
    const noting = files.write(note, JSON.stringify(order)).catch(() => {})
    const source = await takeIn(this, picked, { id, folder, lose: () => this.lose(id) })
    if (source === 'later' || (source && this.#isLeft)) return
    if (source) {
      const put: FilmEdit = (film) => placeClip(film, newClip(id, source), order)
      // What was picked together is one step, which begins with the first of them.
      const began = this.steps.all.findIndex(({ videoClips }) =>
        videoClips.some((one) => order.ids.includes(one.clipId)),
      )
      if (isStep && began < 0) this.change(put)
      else this.amend((film, at) => (isStep && at < began ? film : put(film)))
    }
    await noting
    const done = source ? note : clipDirPath(this.folder, id)
    await files.remove(done).catch((error) => logWarning(`"${done}" stays until the film is left`, error))
  }

  /** Lays a picked film or picture over the film, from the playhead on, and chooses it. */
  async addOnTop(picked: PickedClip): Promise<void> {
    const [clipId, { nextOverlayId }] = withNextId(withGrownCounters(this.kept, this.steps.all), 'videoOverlayClips')
    // Taken at once, as that of a clip.
    this.amend((film) => ({ ...film, nextOverlayId: Math.max(film.nextOverlayId, nextOverlayId) }))
    const lose = () => this.lose(clipId)
    const source = await takeIn(this, picked, { id: clipId, folder: `clips/${clipId}/0/`, lose })
    if (!source || source === 'later') return
    const [label = ''] = nameOfPicked(picked).split('.')
    this.change((film) => addOnTop(film, { clipId, label, source }, this.playhead.value))
    this.selected.value = clipId
  }

  /** A version of an item's medium that nothing had before. The number is taken from now on, also while nothing lies there. */
  async newVersion(item: TimelineItem): Promise<number> {
    const medium = item.mediaClipId ?? item.clipId
    const taken = platform().files.list(clipDirPath(this.folder, medium))
    const version = nextVersion(
      this.steps.all,
      item,
      taken.map(({ path }) => Number(nameOf(path))).filter(Number.isFinite),
    )
    await platform().files.makeFolder(this.procFolder + versionFolder(item, version))
    return version
  }

  /** Puts another film or picture in the place of an item's. */
  async replace({ item }: Found, picked: PickedClip): Promise<void> {
    const version = await this.newVersion(item)
    const source = await takeIn(this, picked, { id: item.clipId, folder: versionFolder(item, version) })
    const label = nameOfPicked(picked)
    if (source && source !== 'later')
      this.change((film) => replaceMedium(film, item.clipId, { ...source, version, label }))
  }

  /** Takes a clip out of every step whose file never arrived. */
  lose(clipId: string): void {
    if (!this.#isLeft) this.amend((film) => withoutClip(film, clipId))
  }

  protected async write(steps: Steps<VideoProjectDocument>): Promise<void> {
    await platform().files.write(projectStatePath(this.folder), writeProjectHistory(steps))
    void this.writeThumbnail()
  }

  /** The tile of the project shows the first frame of its first clip. */
  readonly writeThumbnail = newestOnly<void>(async () => {
    const clip = this.kept.videoClips[0]
    if (!clip) return
    const { mediaClipId = clip.clipId, thumbnailVersion, trimStartSec, faceBlurConfig } = clip
    const cut = [clip.cutOut, clip.chromaKeyTransparent, clip.chromaKeyColor]
    // Whoever is hidden there is hidden better once they were followed.
    const followed = faceBlurConfig?.targetFaces.filter((face) =>
      platform().files.has(this.procFolder + coversFile(clip, face)),
    )
    const key = JSON.stringify([mediaClipId, thumbnailVersion, trimStartSec, faceBlurConfig, followed?.length, cut])
    if (key === this.#thumbnail) return
    this.#thumbnail = key
    try {
      const image = await playedFrame(clip, this.procFolder, clip.contentOffsetSec + trimStartSec, thumbnailSide)
      if (image && this.project.exists)
        await platform().files.write(ownCoverOf(this.folder), await platform().codec.encode(image, 'png'))
      image?.close()
    } catch (error) {
      logWarning('Project thumbnail refresh failed', error)
    }
  })

  protected override async leave(): Promise<void> {
    this.#isLeft = true
    clearTimeout(this.#resting)
    this.levels.close()
    this.#stopFollowing()
    // Whoever was hidden a moment ago must not stay on the project's tile.
    await Promise.all([this.operations.close(), this.player.close(), this.writeThumbnail()])
    if (!this.project.exists) return
    try {
      await this.#notePlayhead()
      await this.#removeUnused()
    } catch (error) {
      logError('The film was left in disorder', error)
    }
  }

  async #notePlayhead(): Promise<void> {
    const config = await readProjectConfig(this.folder)
    const playhead = this.playhead.value
    if (config && config.playhead !== playhead) await writeProjectConfig(this.folder, { ...config, playhead })
  }

  /** Files go once no step names them. */
  async #removeUnused(): Promise<void> {
    const { files } = platform()
    const paths = files
      .list(this.procFolder, true)
      .flatMap(({ path, folder }) => (folder ? [] : path.slice(this.procFolder.length)))
    const films = [...this.steps.all, filmInWriting(this.folder) ?? this.kept]
    const named = new Set(films.flatMap((film) => [...filesNamedBy(film)]))
    for (const path of paths.flatMap(notedBy)) named.add(path)
    for (const path of paths) if (!isStillNeeded(path, named)) await files.remove(this.procFolder + path)
  }
}

function withoutClip(film: VideoProjectDocument, clipId: string): VideoProjectDocument {
  const isThere = ({ mediaClipId, clipId: own }: TimelineItem) => (mediaClipId ?? own) !== clipId
  const next = withItems(film, 'videoClips', film.videoClips.filter(isThere))
  return { ...next, videoOverlayClips: next.videoOverlayClips.filter(isThere) }
}
