import { platform } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import type { ToolSession } from '@/editing/toolSession'
import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { endOf, filmEnd } from '@/engine/film/times'
import type { FilmPlayer } from '@/engine/film/types'
import { filmInWriting } from '@/gui_editor_video/export/exportFilm'
import { withGrownCounters } from '@/gui_editor_video/film/edits/edited'
import type { Part } from '@/gui_editor_video/film/edits/speed'
import { writeProjectHistory } from '@/gui_editor_video/film/projectFile'
import { chosenAt, type Found, find } from '@/gui_editor_video/film/timeline'
import { keyframeNear, keyframeReach, oneFrame } from '@/gui_editor_video/items/itemKeyframes'
import { Operations } from '@/gui_editor_video/operations'
import { FilmMedia } from '@/gui_editor_video/session/FilmMedia'
import { projectStatePath } from '@/gui_editor_video/session/filmFiles'
import { coverPainter, notePlayhead, removeUnused } from '@/gui_editor_video/session/filmFolder'
import { LevelStore } from '@/gui_editor_video/sound/soundLevels'
import { usualZoom } from '@/gui_editor_video/timeline/zoom'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { Notifier, type Stop, type Value, ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'
import { DocumentSession, type Steps } from '@/projects/DocumentSession'
import type { HeldProject } from '@/projects/heldProject'
import { procFolderOf, projectMoves } from '@/projects/projectFolder'

export const mostSteps = 50

/** Who rests so near to the end has seen the film. */
const atEnd = 0.05

/** Where the playhead rests so long is noted: nobody tells a page before it is closed. */
const restMs = 500

interface OpenTool {
  readonly kind: JobKind
  readonly previews: boolean
  /** The item that was chosen when it was opened, by its id. */
  readonly item: string | null
}

interface ToolSettings {
  /** An item that shows alone while the tool works on it. */
  readonly alone?: string
  /** The tool changes a part of it: at first the whole. */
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
  readonly joint = new ValueNotifier<string | null>(null)
  /** How many pixels of the timeline a second takes. */
  readonly zoom = new ValueNotifier(usualZoom)
  /** An item that shows alone while a tool works on it. */
  readonly alone = new ValueNotifier<string | null>(null)
  /** The part of it that the tool changes; null for a tool that does not ask. */
  readonly range = new ValueNotifier<Part | null>(null)
  readonly state: Value<{ readonly tool: OpenTool | null }>
  readonly #tool = new ValueNotifier<{ readonly tool: OpenTool | null }>({ tool: null })
  readonly media = new FilmMedia(this, (change) => this.amend(change))
  readonly operations = new Operations()
  /** What somebody says to the film just now; it becomes an item when they have ended. */
  readonly spoken = new ValueNotifier<TimelineItem | null>(null)
  /** Nothing of the film is heard, so that a microphone hears only the person. */
  readonly silent = new ValueNotifier(false)
  /** The text that somebody writes or has just written, by its id: it stands there whole until the playhead moves. */
  readonly written = new ValueNotifier<string | null>(null)
  /** One sees what is cut away of clips, to judge it. */
  readonly showsCutOuts = new ValueNotifier(false)
  /** Tells that a tool is left without keeping what it does. */
  readonly drops = new Notifier()
  /** How loud its sounds are all along. */
  readonly levels = new LevelStore(this.operations)
  /** What the open tool shows, and above it what fingers do on the picture meanwhile. */
  #tried = nothingTried
  /** What still glides to its end: it is there before the film is kept. */
  readonly gliding = new Set<{ arrive(): void; stop(): void }>()
  #ended: ToolSettings['ended']
  /** The film with which the open tool began. */
  #opened: VideoProjectDocument | null = null
  /** The films that something else than the open tool has made, with what it did. */
  readonly #brought = new WeakMap<VideoProjectDocument, FilmEdit>()
  /** Where the playhead was before a stretch of the film was shown. */
  #back: number | null = null
  #resting: ReturnType<typeof setTimeout> | undefined
  readonly writeThumbnail = coverPainter(this.project, () => this.kept)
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
    this.showsCutOuts.listen(show)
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
        notePlayhead(this.folder, this.playhead.value).catch((error) =>
          logWarning('Nobody will know where the playhead was', error),
        )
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

  /** Changes the film with something that the open tool has not asked for: it stays when that is left. */
  bring(edit: FilmEdit): void {
    const before = this.kept
    this.changeWithRest((film) => this.#stillBrought(film, this.#done(edit)(film)))
    if (this.kept !== before) this.#brought.set(this.kept, this.#done(edit))
  }

  /** What was brought into a film before is known of what takes its place in the steps. */
  #stillBrought(film: VideoProjectDocument, next: VideoProjectDocument): VideoProjectDocument {
    const edit = this.#brought.get(film)
    if (edit) this.#brought.set(next, edit)
    return next
  }

  protected override amend(change: (film: VideoProjectDocument, at: number) => VideoProjectDocument): void {
    super.amend((film, at) => {
      const next = this.#stillBrought(film, change(film, at))
      if (film === this.#opened) this.#opened = next
      return next
    })
  }

  /** The step at which the open tool began; the oldest one when that has made way for newer ones. */
  get #openedAt(): number {
    return this.#opened ? Math.max(0, this.steps.all.indexOf(this.#opened)) : 0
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

  /** Whether the open tool has changed the film, or still does. */
  get #hasResult(): boolean {
    return this.isMoving || this.steps.at > this.#openedAt
  }

  /** While a tool is open, only what came since then can be taken back: else it would work on something that is gone. */
  override canStep(by: -1 | 1): boolean {
    const isOwn = by < 0 && this.#hasResult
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
      showsCutOuts: this.showsCutOuts.value,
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
    this.range.value = hasRange ? { from: 0, to: 1 } : null
    this.#tried = nothingTried
    this.#opened = this.kept
    this.#tool.value = { tool: { kind, previews: false, item: this.selected.value } }
  }

  #tellTool(): void {
    const { tool } = this.#tool.value
    if (tool && tool.previews !== this.isMoving) this.#tool.value = { tool: { ...tool, previews: this.isMoving } }
  }

  async confirm(): Promise<void> {
    const { tool } = this.#tool.value
    if (tool && (this.#hasResult || this.spoken.value)) logAnalyticsEvent('sm_edit_confirm', { name: tool.kind })
    this.keep()
    this.#endTool(true)
  }

  async abort(): Promise<void> {
    const { tool } = this.#tool.value
    if (tool) logAnalyticsEvent('sm_edit_skip', { name: tool.kind })
    this.drops.notify()
    this.drop()
    if (tool && this.takeBack(this.#openedAt, (film) => this.#brought.get(film))) this.selected.value = tool.item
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

  protected async write(steps: Steps<VideoProjectDocument>): Promise<void> {
    await platform().files.write(projectStatePath(this.folder), writeProjectHistory(steps))
    void this.writeThumbnail()
  }

  protected override async leave(): Promise<void> {
    this.media.leave()
    clearTimeout(this.#resting)
    this.levels.close()
    this.#stopFollowing()
    // Whoever was hidden a moment ago must not stay on the project's tile.
    await Promise.all([this.operations.close(), this.player.close(), this.writeThumbnail()])
    if (!this.project.exists) return
    try {
      await notePlayhead(this.folder, this.playhead.value)
      await removeUnused(this.folder, [...this.steps.all, filmInWriting(this.folder) ?? this.kept])
    } catch (error) {
      logError('The film was left in disorder', error)
    }
  }
}
