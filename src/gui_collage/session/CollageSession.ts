import { platform } from '@/app/environment'
import { logError } from '@/app/logging/log'
import { FutureStreamer } from '@/app/logging/serialQueue'
import { creditPriceFor } from '@/credits/prices'
import { spendCredits } from '@/credits/wallet'
import { type Collage, swapFrameImages, switchCollageLayout } from '@/gui_collage/layout/collage'
import type { CollageLayout } from '@/gui_collage/layout/collageLayout'
import { focusOf } from '@/gui_collage/layout/matching'
import { captureCollageImage } from '@/gui_collage/paint/captureCollageImage'
import { CollagePictures } from '@/gui_collage/session/CollagePictures'
import { type CollageDocument, writeCollageDocument } from '@/gui_collage/session/collageDocument'
import { newestOnly } from '@/gui_editor/session/newest'
import type { FaceBox } from '@/media/faces/faceBoxes'
import { newDocumentId } from '@/platform/cloud/documents'
import { PlatformError } from '@/platform/errors'
import { nextTimeMs } from '@/platform/files'
import { Notifier, type Stop, ValueNotifier } from '@/platform/notifier'
import { claim } from '@/platform/oneTabAtATime'
import { openProjects, procFolderOf, projectMoves } from '@/projects/projectFolder'

export const documentPath = (folder: string): string => `${folder}collage.json`

const mostSteps = 100
/** A renamed project is gone for a moment, too. */
const goneAfterMs = 500

/** What saving one state of a collage costs, and what it gave. */
interface Receipt {
  readonly change: string
  paid: boolean
  picture: string | null
}

/** A collage that is being arranged. Each change is one step back, and is in the project at once. */
export class CollageSession {
  readonly collage: ValueNotifier<Collage>
  /** The frame that the person has chosen. */
  readonly selected = new ValueNotifier<number | null>(null)
  /** The frame whose photo goes to the one that is tapped next. */
  readonly swapSource = new ValueNotifier<number | null>(null)
  readonly pictures: CollagePictures
  /** Tells when other steps can be taken back, or saving has another price. */
  readonly changes = new Notifier()
  readonly storing = new ValueNotifier(false)
  /** Whether somebody has deleted the project. */
  readonly gone = new ValueNotifier(false)
  #steps: Collage[]
  #at = 0
  #timer: ReturnType<typeof setTimeout> | undefined
  #folder: string
  readonly #receipts = new WeakMap<Collage, Receipt>()
  readonly #exports = new FutureStreamer()
  readonly #stopFollowing: readonly Stop[]

  private constructor(folder: string, { collage, focus, change, paid }: CollageDocument, release: Stop) {
    this.#folder = folder
    this.#steps = [collage]
    this.collage = new ValueNotifier(collage)
    this.pictures = new CollagePictures(() => this.#folder, collage.photos.length, focus)
    this.#receipts.set(collage, { change: change || newDocumentId(), paid, picture: null })
    openProjects().set('collage', folder)
    this.#stopFollowing = [
      release,
      projectMoves().listen(({ from, to }) => {
        if (from === this.#folder) this.#folder = to
      }),
      platform().files.changes.listen((changes) => {
        const isGone = changes.some(({ kind, path }) => kind === 'removed' && this.#folder.startsWith(path))
        if (isGone) setTimeout(() => (this.gone.value ||= !this.#exists()), goneAfterMs)
      }),
    ]
  }

  /** Another window may have the project already: that is 'busy'. */
  static async open(folder: string, document: CollageDocument): Promise<CollageSession> {
    const release = await claim(`project ${folder}`)
    if (!release) throw new PlatformError('busy', `${folder} is open in another window`)
    const session = new CollageSession(folder, document, release)
    const { style } = document.collage
    // One after the other: a background that is missing must not cost the frame style.
    await session.pictures.loadStyle({ frameStyle: style.frameStyle })
    await session.pictures.loadStyle({ backgroundImagePath: style.backgroundImagePath })
    await session.#store()
    return session
  }

  /** A project that is renamed meanwhile is followed. */
  get folder(): string {
    return this.#folder
  }

  #exists = (): boolean => platform().files.has(`${this.#folder}config.json`)

  /** Shows a change that goes on, such as the one of a finger on its way. */
  show(next: Collage): void {
    this.collage.value = next
  }

  /** The collage without a change that still goes on. */
  get kept(): Collage {
    return this.#steps[this.#at]!
  }

  /** Whether a change goes on. */
  get isMoving(): boolean {
    return this.collage.value !== this.kept
  }

  /** Makes a step of what shows. */
  keep(): void {
    const { value } = this.collage
    if (!this.isMoving) return
    this.#steps = [...this.#steps.slice(0, this.#at + 1), value].slice(-mostSteps)
    this.#at = this.#steps.length - 1
    this.#changed()
  }

  /** The same for changes that come in a row and have no end of their own. */
  keepSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.keep(), 400)
  }

  change(next: Collage): void {
    this.show(next)
    this.keep()
  }

  readonly #layouts = new Map<string, CollageLayout>()

  /** Another layout; one that was used before is as the person left it. */
  switchLayout(layout: CollageLayout): void {
    const { value } = this.collage
    if (layout.name === value.layout.name) return
    this.#layouts.set(value.layout.name, value.layout)
    this.selected.value = null
    this.change(switchCollageLayout(value, this.#layouts.get(layout.name) ?? layout))
  }

  /** Changes the photo of the chosen frame. */
  changeSelected(change: (collage: Collage, frame: number) => Collage): void {
    if (this.selected.value !== null) this.change(change(this.collage.value, this.selected.value))
  }

  swap(one: number, other: number): void {
    this.swapSource.value = null
    if (one !== other) this.change(swapFrameImages(this.collage.value, one, other))
  }

  canStep = (by: -1 | 1): boolean => this.#steps[this.#at + by] !== undefined

  step(by: -1 | 1): void {
    if (!this.canStep(by)) return
    this.#at += by
    this.collage.value = this.#steps[this.#at]!
    this.#changed()
  }

  #changed(): void {
    this.changes.notify()
    void this.#store()
  }

  setFaces(file: string, faces: readonly FaceBox[]): void {
    const focus = focusOf(faces)
    if (!focus) return
    this.pictures.setFocus(file, focus)
    void this.#store()
  }

  #receiptOf(collage: Collage): Receipt {
    const known = this.#receipts.get(collage)
    if (known) return known
    const receipt = { change: newDocumentId(), paid: false, picture: null }
    this.#receipts.set(collage, receipt)
    return receipt
  }

  readonly #write = newestOnly(async (document: CollageDocument) => {
    if (!this.#exists()) return
    try {
      await platform().files.write(documentPath(this.#folder), writeCollageDocument(document))
    } catch (error) {
      logError('The collage could not be stored', error)
    }
  })

  async #store(): Promise<void> {
    const collage = this.#steps[this.#at]!
    const { change, paid } = this.#receiptOf(collage)
    this.storing.value = true
    await this.#write({ collage, focus: this.pictures.focus, change, paid })
    this.storing.value = false
  }

  /** The credits that saving what shows costs now. */
  get price(): number {
    return this.#priceOf(this.#receiptOf(this.collage.value))
  }

  #priceOf({ paid }: Receipt): number {
    const { price, moment } = creditPriceFor('layout')
    return paid || moment !== 'onSave' ? 0 : price
  }

  /** The collage as a picture, ready to save or share. Each change is paid for once, however often it is saved. */
  export(): Promise<string> {
    this.keep()
    const collage = this.collage.value
    return this.#exports.enqueue(async () => {
      const { files } = platform()
      const receipt = this.#receiptOf(collage)
      if (receipt.picture && files.has(receipt.picture)) return receipt.picture
      await this.pictures.settled(collage)
      const photos = collage.photos.map((photo) => (this.pictures.photo(photo) ? this.#folder + photo.file : null))
      const picture = await captureCollageImage(collage, this.pictures.materialOf(collage), photos)
      // Asked for again under the same name, it takes nothing twice.
      if (this.#priceOf(receipt) > 0) await spendCredits('layout', receipt.change)
      const path = `${procFolderOf(this.#folder)}collage_${nextTimeMs()}.png`
      await files.write(path, picture)
      Object.assign(receipt, { paid: true, picture: path })
      this.#changed()
      return path
    })
  }

  async close(): Promise<void> {
    clearTimeout(this.#timer)
    this.keep()
    await this.#store()
    await this.#exports.idle()
    for (const stop of this.#stopFollowing) stop()
    if (openProjects().get('collage') === this.#folder) openProjects().delete('collage')
    this.pictures.close()
  }
}

/** Undo and redo for the bar of the page. */
export const historyOf = (session: CollageSession) => ({
  canStepBack: () => session.canStep(-1),
  canStepForward: () => session.canStep(1),
  stepBack: () => session.step(-1),
  stepForward: () => session.step(1),
  changes: { listen: (listener: () => void) => session.changes.listen(listener) },
})
