import { engine, platform } from '@/app/environment'
import { FutureStreamer } from '@/app/logging/serialQueue'
import type { VisionSession } from '@/engine/vision/visionEngine'
import { currentStep, type Step } from '@/gui_editor/session/editState'
import { apply, type Edit } from '@/gui_editor/session/edits'
import { HeldPicture } from '@/gui_editor/session/heldPicture'
import type { StepPictures } from '@/gui_editor/session/StepPictures'
import { type StepFiles, screenPixels } from '@/gui_editor/session/stepFiles'

/** What the engine holds of the picture: a copy as large as the screen, where edits show at once, and the whole one. */
export class EnginePictures {
  readonly #whole = new HeldPicture(engine().vision.openSession('patient'))
  readonly #draft = new HeldPicture(engine().vision.openSession())
  /** Work on the small copy, and on a picture that needs none. */
  readonly #quick = new FutureStreamer()

  constructor(readonly pictures: StepPictures) {}

  /** Does something on the small copy once all that was asked for before is done. */
  inTurn<T>(work: () => Promise<T>): Promise<T> {
    return this.#quick.enqueue(work)
  }

  /** Opens a photo that needs no smaller copy, and stores it. */
  openSmall(photo: string, path: string) {
    this.#draft.liesAt(path)
    return this.inTurn(() => this.#draft.vision.openPhoto(photo, path))
  }

  /** The same for a large one. */
  async openWhole(photo: string, path: string) {
    const opened = await this.#whole.vision.openPhoto(photo, path)
    this.#whole.liesAt(path)
    return opened
  }

  ask<T>(question: (vision: VisionSession) => Promise<T>): Promise<T> {
    return this.inTurn(async () => {
      await this.#openDraft()
      return question(this.#draft.vision)
    })
  }

  /** What an edit would make of the step that shows. */
  async draft(edit: Edit): Promise<ImageBitmap> {
    await this.#openDraft()
    await apply(edit, this.#draft.vision)
    return this.#draft.vision.output()
  }

  /** What a step shows at once. A picture that has no smaller copy is `whole` then, and stored. */
  make(edit: Edit, start: Step, work: StepFiles, id: number) {
    return this.inTurn(async () => {
      const isWhole = await this.#openDraft(start)
      const { vision } = this.#draft
      const before = await vision.size()
      const answer = await apply(edit, vision)
      const path = isWhole ? work.picture(id) : work.small(id)
      const kept = isWhole ? await work.keep(vision, id) : await vision.keepOutput(path)
      this.#draft.liesAt(path)
      const distorted = before.width !== kept.width || before.height !== kept.height
      const image = await vision.output(screenPixels)
      return { answer, image, distorted, whole: isWhole ? { width: kept.width, height: kept.height } : null }
    })
  }

  /** Gives up what is being made on the small copy. */
  cancel(): void {
    void this.#draft.vision.cancel()
  }

  /** Does an edit to a whole picture and stores what comes of it. */
  async makeWhole(edit: Edit, from: string, path: string) {
    await this.#whole.open(from)
    await apply(edit, this.#whole.vision)
    const kept = await this.#whole.vision.keepOutput(path)
    this.#whole.liesAt(path)
    return kept
  }

  /** Answers whether it is the whole picture. */
  async #openDraft(step = currentStep(this.pictures.state())): Promise<boolean> {
    const files = this.pictures.filesOf(step)
    const isWhole = !platform().files.has(files.small(step.id))
    await this.#draft.open(isWhole ? files.picture(step.id) : files.small(step.id))
    return isWhole
  }

  /** Files have another place now. */
  follow(move: { from: string; to: string }): void {
    this.#whole.follow(move)
    this.#draft.follow(move)
  }

  /** Files have changed. */
  forgetWhole(): void {
    this.#whole.forget()
  }
  forgetDraft(): void {
    this.#draft.forget()
  }

  async close(): Promise<void> {
    await Promise.all([this.#whole.vision.close(), this.#draft.vision.close()])
  }
}
