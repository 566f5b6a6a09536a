import { engine, platform } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import type { ToolSession } from '@/editing/toolSession'
import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { filmFilePath, mediumOf, versionFolder } from '@/engine/film/filmFiles'
import { endOf } from '@/engine/film/times'
import type { FilmPlayer } from '@/engine/film/types'
import { insertClips, newClip } from '@/gui_editor_video/film/edits/add'
import { withGrownCounters, withItems } from '@/gui_editor_video/film/edits/edited'
import { nextVersion, replaceMedium } from '@/gui_editor_video/film/edits/replace'
import type { Part } from '@/gui_editor_video/film/edits/speed'
import { filesNamedBy, writeProjectHistory } from '@/gui_editor_video/film/projectFile'
import { type Found, filmEnd, find } from '@/gui_editor_video/film/timeline'
import { keyframeReach } from '@/gui_editor_video/items/itemKeyframes'
import { Operations } from '@/gui_editor_video/operations'
import { isStillNeeded, projectStatePath } from '@/gui_editor_video/session/filmFiles'
import { type ArrivingClip, nameOfPicked, type PickedClip, takeIn } from '@/gui_editor_video/session/takeIn'
import { LevelStore } from '@/gui_editor_video/sound/soundLevels'
import { usualZoom } from '@/gui_editor_video/timeline/zoom'
import { smallPicture } from '@/media/views/thumbnails'
import { nameOf } from '@/platform/filePaths'
import { Notifier, type Value, ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'
import { DocumentSession, type Steps } from '@/projects/DocumentSession'
import type { HeldProject } from '@/projects/heldProject'
import { procFolderOf, readProjectConfig, writeProjectConfig } from '@/projects/projectFolder'

export const mostSteps = 50

const thumbnailSide = 512
/** Who rests so near to the end has seen the film. */
const atEnd = 0.05

interface OpenTool {
  readonly kind: JobKind
  readonly previews: boolean
}

/** Something that is done to the film. */
export type FilmEdit = (film: VideoProjectDocument) => VideoProjectDocument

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
  /** One sees what is cut away of clips, to judge it. */
  readonly showsCuts = new ValueNotifier(false)
  /** Tells that a tool is left without keeping what it does. */
  readonly drops = new Notifier()
  /** How loud its sounds are all along. */
  readonly levels = new LevelStore(this.operations)
  #thumbnail = ''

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
    })
    this.alone.listen(() => {
      show()
      this.seek(this.playhead.value)
    })
    this.silent.listen(show)
    this.showsCuts.listen(show)
    player.position.listen((seconds) => {
      if (player.state.value === 'playing') this.playhead.value = this.span.from + seconds
    })
    this.changes.listen(() => this.#afterStep())
    this.#show()
  }

  get procFolder(): string {
    return procFolderOf(this.folder)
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

  /** Shows what an edit makes of the kept film, such as a finger's or a slider's on its way. Null takes it back. */
  preview(edit: FilmEdit | null): void {
    this.show(edit ? this.#done(edit)(this.kept) : this.kept)
  }

  #show(): void {
    const only = this.alone.value ?? undefined
    this.player.show(this.shown.value, {
      folder: this.procFolder,
      only,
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

  /**
   * Opens a tool. What another one has shown until now becomes a step. The tool can work on one item, which shows alone, and
   * on a part of it: at first from the playhead on.
   */
  begin(kind: JobKind, { alone, hasRange }: { alone?: string; hasRange?: boolean } = {}): void {
    this.keep()
    if (this.player.state.value === 'playing') this.player.pause()
    logAnalyticsEvent('editor_tool_tap', { tool: kind })
    this.alone.value = alone ?? null
    const { from, to } = this.span
    this.range.value = hasRange ? { from: (this.playhead.value - from) / (to - from), to: 1 } : null
    this.#tool.value = { tool: { kind, previews: false } }
  }

  #tellTool(): void {
    const { tool } = this.#tool.value
    if (tool && tool.previews !== this.isMoving) this.#tool.value = { tool: { ...tool, previews: this.isMoving } }
  }

  async confirm(): Promise<void> {
    const { tool } = this.#tool.value
    if (tool && this.isMoving) logAnalyticsEvent('sm_edit_confirm', { name: tool.kind })
    this.keep()
    this.#endTool()
  }

  async abort(): Promise<void> {
    const { tool } = this.#tool.value
    if (tool) logAnalyticsEvent('sm_edit_skip', { name: tool.kind })
    this.drops.notify()
    this.drop()
    this.#endTool()
  }

  #endTool(): void {
    // Else a part that is repeated would go on in the film.
    if (this.player.state.value === 'playing') this.player.pause()
    this.#tool.value = { tool: null }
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
    const arriving = picked.map((one, at) => {
      const id = `clip_${first + at}`
      return { id, clip: takeIn(this, one, { id, folder: `clips/${id}/0/`, lose: () => this.#lose(id) }) }
    })
    let last = behind
    for (const { id, clip } of arriving) {
      const source = await clip
      if (!source) continue
      const put: FilmEdit = (film) => insertClips(film, [newClip(id, source)], last)
      if (isStep) this.change(put)
      else this.amend(put)
      last = id
    }
  }

  /** A version of an item's medium that nothing had before. The number is taken from now on, also while nothing lies there. */
  async newVersion(item: TimelineItem): Promise<number> {
    const medium = item.mediaClipId ?? item.clipId
    const taken = platform().files.list(`${this.procFolder}clips/${medium}`)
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
    if (source) this.change((film) => replaceMedium(film, item.clipId, { ...source, version, label }))
  }

  /** Takes a clip out of every step whose file never arrived. */
  #lose(clipId: string): void {
    this.amend((film) => withoutClip(film, clipId))
  }

  protected async write(steps: Steps<VideoProjectDocument>): Promise<void> {
    await platform().files.write(projectStatePath(this.folder), writeProjectHistory(steps))
    void this.#writeThumbnail()
  }

  /** The tile of the project shows the first frame of its first clip. */
  async #writeThumbnail(): Promise<void> {
    const clip = this.kept.videoClips[0]
    const key = clip ? `${clip.mediaClipId ?? clip.clipId}:${clip.thumbnailVersion}:${clip.trimStartSec}` : ''
    if (!clip || key === this.#thumbnail) return
    this.#thumbnail = key
    try {
      const image = await firstFrame(this.procFolder, clip)
      if (image && this.project.exists)
        await platform().files.write(`${this.procFolder}0.png`, await platform().codec.encode(image, 'png'))
      image?.close()
    } catch (error) {
      logWarning('Project thumbnail refresh failed', error)
    }
  }

  protected override async leave(): Promise<void> {
    this.levels.close()
    await Promise.all([this.operations.close(), this.player.close()])
    if (!this.project.exists) return
    try {
      const config = await readProjectConfig(this.folder)
      if (config) await writeProjectConfig(this.folder, { ...config, playhead: this.playhead.value })
      await this.#removeUnused()
    } catch (error) {
      logError('The film was left in disorder', error)
    }
  }

  /** Files go once no step names them. */
  async #removeUnused(): Promise<void> {
    const named = new Set(this.steps.all.flatMap((film) => [...filesNamedBy(film)]))
    const { files } = platform()
    for (const path of files.list(this.procFolder, true).flatMap((entry) => (entry.folder ? [] : [entry.path])))
      if (!isStillNeeded(path.slice(this.procFolder.length), named)) await files.remove(path)
  }
}

const withoutClip = (film: VideoProjectDocument, clipId: string): VideoProjectDocument =>
  withItems(
    film,
    'videoClips',
    film.videoClips.filter((clip) => (clip.mediaClipId ?? clip.clipId) !== clipId),
  )

async function firstFrame(folder: string, clip: TimelineItem): Promise<ImageBitmap | null> {
  const path = filmFilePath(folder, mediumOf(clip))
  if (clip.isImage) return smallPicture(path, thumbnailSide)
  const video = await engine().openThumb(path)
  const image = (await video?.request(clip.contentOffsetSec + clip.trimStartSec, thumbnailSide)) ?? null
  video?.close()
  return image
}
