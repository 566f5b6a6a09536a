import { engine, platform } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { logError, logWarning } from '@/app/logging/log'
import type { ToolSession } from '@/editing/toolSession'
import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { filmFilePath, mediumOf } from '@/engine/film/filmFiles'
import type { FilmPlayer } from '@/engine/film/types'
import { insertClips } from '@/gui_editor_video/film/edits/add'
import { withGrownCounters, withItems } from '@/gui_editor_video/film/edits/edited'
import { filesNamedBy, writeProjectHistory } from '@/gui_editor_video/film/projectFile'
import { type Found, filmEnd, find } from '@/gui_editor_video/film/timeline'
import { isStillNeeded, projectStatePath } from '@/gui_editor_video/session/filmFiles'
import { type ArrivingClip, type PickedClip, takeIn } from '@/gui_editor_video/session/takeIn'
import { type Value, ValueNotifier } from '@/platform/notifier'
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
  /** An item that shows alone while a tool works on it. */
  readonly alone = new ValueNotifier<string | null>(null)
  readonly state: Value<{ readonly tool: OpenTool | null }>
  readonly #tool = new ValueNotifier<{ readonly tool: OpenTool | null }>({ tool: null })
  /** Clips that are not in the film yet. */
  readonly arriving = new ValueNotifier<readonly ArrivingClip[]>([])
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
    this.alone.listen(show)
    player.position.listen((seconds) => {
      if (player.state.value === 'playing') this.playhead.value = seconds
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
    this.player.show(this.shown.value, { folder: this.procFolder, only: this.alone.value ?? undefined })
  }

  /** After a way back the chosen item may be gone, and the film shorter. */
  #afterStep(): void {
    if (this.selected.value && !this.selectedItem) this.selected.value = null
    const length = filmEnd(this.kept)
    if (this.playhead.value > length) this.seek(length)
  }

  /** Puts the playhead somewhere and shows the picture there. */
  seek(seconds: number): void {
    this.playhead.value = clamp(seconds, 0, filmEnd(this.shown.value))
    this.player.seek(this.playhead.value)
  }

  /** Called in the tap itself. At the end it begins anew. */
  togglePlaying(): void {
    if (this.player.state.value === 'playing') this.player.pause()
    else {
      if (this.playhead.value >= filmEnd(this.shown.value) - atEnd) this.seek(0)
      this.player.play()
    }
  }

  /** Opens a tool. What another one has shown until now becomes a step. */
  begin(kind: JobKind): void {
    this.keep()
    logAnalyticsEvent('editor_tool_tap', { tool: kind })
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
    this.drop()
    this.#endTool()
  }

  #endTool(): void {
    this.#tool.value = { tool: null }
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
    let last = behind
    for (const clip of picked.map((one, at) => takeIn(this, `clip_${first + at}`, one))) {
      const item = await clip
      if (!item) continue
      const put: FilmEdit = (film) => insertClips(film, [item], last)
      if (isStep) this.change(put)
      else this.amend(put)
      last = item.clipId
    }
  }

  /** Takes a clip out of every step whose file never arrived. */
  lose(clipId: string): void {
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
    await this.player.close()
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
  const { codec } = platform()
  const path = filmFilePath(folder, mediumOf(clip))
  if (clip.isImage) {
    const { width, height } = await codec.size(path)
    const scale = Math.min(1, thumbnailSide / Math.min(width, height))
    const [small, low] = [width, height].map((side) => Math.max(1, Math.round(side * scale))) as [number, number]
    return codec.decode(path, { width: small, height: low })
  }
  const video = await engine().openThumb(path)
  const image = (await video?.request(clip.contentOffsetSec + clip.trimStartSec, thumbnailSide)) ?? null
  video?.close()
  return image
}
