import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import {
  emptyTryOn,
  readTryOn,
  type Try,
  type TryOnDocument,
  tryOnFile,
  withoutTries,
  withTry,
} from '@/funnel_stylmo/editor/tryOnDocument'
import { type LookOperation, lookSignature } from '@/funnel_stylmo/looks/look'
import { lateResult } from '@/jobs/lateResults'
import { findResultFile } from '@/jobs/paths'
import { DocumentSession } from '@/projects/DocumentSession'
import { HeldProject } from '@/projects/heldProject'
import { procFolderOf, sourcePhotoPath } from '@/projects/projectFolder'
import { readJsonFile } from '@/storage/storedFiles'

type Worn = Pick<Try, 'operations' | 'taps'>

/** The same things worn, in whichever order they were chosen. */
const sameLook = (one: Worn, other: Worn): boolean => {
  const told = ({ operations, taps = [] }: Worn) =>
    lookSignature(operations.toSorted((a, b) => (a.area + a.itemId < b.area + b.itemId ? -1 : 1))) +
    JSON.stringify(taps)
  return told(one) === told(other)
}

/**
 * One photo with all that was tried on it. Going back and forth moves what shows and drops nothing: every picture that was
 * paid for stays in the project.
 */
export class TryOnEditorModel extends DocumentSession<TryOnDocument> {
  private constructor(project: HeldProject, document: TryOnDocument) {
    super(project, { all: [document], at: 0 }, 1)
  }

  static open(folder: string): Promise<TryOnEditorModel> {
    return HeldProject.open(folder, 'stylmo', async (project) => {
      const path = tryOnFile(project.folder)
      const document = platform().files.has(path) ? readTryOn(await readJsonFile(path)) : emptyTryOn
      const model = new TryOnEditorModel(project, document)
      await model.settle()
      return model
    })
  }

  protected write(): Promise<void> {
    return platform().files.write(tryOnFile(this.folder), JSON.stringify(this.kept))
  }

  /** The person's own photo, which every look is made from. */
  get photo(): string {
    return sourcePhotoPath(this.folder)
  }

  /** The look that shows; none for the photo itself. */
  get shownTry(): Try | null {
    return this.kept.tries[this.kept.at] ?? null
  }

  /** What is worn in the picture that shows. */
  get operations(): readonly LookOperation[] {
    return this.shownTry?.operations ?? []
  }

  pathOf({ result }: Try): string {
    return procFolderOf(this.folder) + result
  }

  /** The picture of a try, once it is there. */
  pictureOf = (one: Try): string | null => findResultFile(this.pathOf(one))

  /** What shows: the look's picture, or the photo where nothing is worn; null while the picture is made. */
  get picture(): string | null {
    return this.shownTry ? this.pictureOf(this.shownTry) : this.photo
  }

  /** Tries whose pictures are there: they are paid for. */
  get finished(): readonly Try[] {
    return this.kept.tries.filter((one) => this.pictureOf(one))
  }

  /** Shows one of the tries; -1 is the photo. */
  showTry(at: number): void {
    const { tries, at: old } = this.kept
    const next = Math.max(-1, Math.min(at, tries.length - 1))
    if (next !== old) this.change((document) => ({ ...document, at: next }))
  }

  /** Shows a picture of the same look that was made before; false when there is none. */
  showAgain(look: Worn): boolean {
    const at = this.kept.tries.findLastIndex((one) => sameLook(one, look) && this.pictureOf(one))
    if (at >= 0) this.showTry(at)
    return at >= 0
  }

  /** Notes a look whose picture will lie at `result`. Stored when this ends. */
  async add(one: Try): Promise<void> {
    this.change((document) => withTry(document, one))
    await this.store()
  }

  remove(...tries: readonly Try[]): void {
    if (tries.length) this.change((document) => withoutTries(document, new Set(tries.map(({ result }) => result))))
  }

  /** Forgets the tries of which nothing will come. A job that failed keeps its place until the person has read why. */
  async settle(): Promise<void> {
    const lost: Try[] = []
    for (const one of this.kept.tries) {
      if (this.pictureOf(one)) continue
      const { state, job } = await lateResult(this.pathOf(one))
      if (state === 'none' && !job) lost.push(one)
    }
    if (lost.length) logWarning(`${this.folder}: nothing came of ${lost.length} tries`)
    this.remove(...lost)
  }

  override canStep(by: -1 | 1): boolean {
    const { tries, at } = this.kept
    return by < 0 ? at > -1 : at < tries.length - 1
  }

  override step(by: -1 | 1): void {
    if (this.canStep(by)) this.showTry(this.kept.at + by)
  }
}
