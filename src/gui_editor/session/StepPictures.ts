import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { currentStep, type EditState, type Step, shownStep, stepped } from '@/gui_editor/session/editState'
import { StepFiles, smallSize } from '@/gui_editor/session/stepFiles'
import { procFolderOf } from '@/projects/projectFolder'

/** The picture on the canvas. */
export interface Shown {
  readonly image: ImageBitmap
  /** The size of the whole picture. */
  readonly width: number
  readonly height: number
  /** The whole picture's file; null while only the canvas has what shows. */
  readonly path: string | null
}

/** Where the pictures of a session's steps lie, and what the canvas shows of them. */
export class StepPictures {
  /** What the open tool has made. Each has a folder of its own: the one before may still be written. */
  work: StepFiles
  #tools = 0
  /** A photo that needs no smaller copy is still being written when it shows. */
  opening: Promise<unknown> = Promise.resolve()

  constructor(
    /** A project can be renamed meanwhile. */
    readonly project: { readonly folder: string },
    readonly workFolder: string,
    readonly state: () => EditState,
  ) {
    this.work = this.beginWork()
  }

  /** An empty folder for what a tool makes. */
  beginWork(): StepFiles {
    this.work = new StepFiles(`${this.workFolder}tool${++this.#tools}/`)
    return this.work
  }

  get steps(): StepFiles {
    return new StepFiles(procFolderOf(this.project.folder))
  }

  /** Where a step lies: above the one that a tool was opened on in the working folder. */
  filesOf(step: Step, { tool, history } = this.state()): StepFiles {
    return tool && step.id > shownStep(history).id && tool.work.steps.includes(step) ? this.work : this.steps
  }

  pathOf(step: Step): string {
    return this.filesOf(step).picture(step.id)
  }

  async shownAt(state: EditState): Promise<Shown> {
    const step = currentStep(state)
    const path = this.filesOf(step, state).picture(step.id)
    const image = await this.smallOf(step, state)
    // Until its file is written the small copy tells the shape.
    if (!platform().files.has(path)) return { image, width: image.width, height: image.height, path: null }
    const { width, height } = await platform().codec.size(path)
    return { image, width, height, path }
  }

  /** This state with its picture; where that is damaged, the nearest one in this direction whose picture is not. */
  async readable(state: EditState, by: -1 | 1): Promise<{ state: EditState; shown: Shown }> {
    try {
      return { state, shown: await this.shownAt(state) }
    } catch (error) {
      const further = stepped(state, by)
      if (further === state) throw error
      logError(`A step of ${this.project.folder} cannot be read`, error)
      return this.readable(further, by)
    }
  }

  async smallOf(step: Step, state = this.state()): Promise<ImageBitmap> {
    const files = this.filesOf(step, state)
    const { codec, files: stored } = platform()
    const [small, path] = [files.small(step.id), files.picture(step.id)]
    if (stored.has(small))
      try {
        return await codec.decode(small)
      } catch (error) {
        // A damaged copy must not stand before the whole picture.
        if (!stored.has(path)) throw error
        await stored.remove(small)
      }
    await this.opening
    const { width, height } = await codec.size(path)
    return codec.decode(path, smallSize(width, height))
  }
}
