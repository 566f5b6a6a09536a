import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { FutureStreamer, newestOnly } from '@/app/logging/serialQueue'
import { creditPriceFor } from '@/credits/prices'
import { spendCredits } from '@/credits/wallet'
import { type Collage, swapFrameImages, switchCollageLayout } from '@/gui_collage/layout/collage'
import type { CollageLayout } from '@/gui_collage/layout/collageLayout'
import { focusOf } from '@/gui_collage/layout/matching'
import { captureCollageImage } from '@/gui_collage/paint/captureCollageImage'
import { drawCover } from '@/gui_collage/paint/drawCover'
import { CollagePictures } from '@/gui_collage/session/CollagePictures'
import { type CollageDocument, writeCollageDocument } from '@/gui_collage/session/collageDocument'
import type { FaceBox } from '@/media/faces/faceBoxes'
import { newDocumentId } from '@/platform/cloud/documents'
import { nameOf } from '@/platform/filePaths'
import { nextTimeMs } from '@/platform/files'
import { ValueNotifier } from '@/platform/notifier'
import { DocumentSession } from '@/projects/DocumentSession'
import type { HeldProject } from '@/projects/heldProject'
import { ownCoverOf, procFolderOf } from '@/projects/projectFolder'

export const documentPath = (folder: string): string => `${folder}collage.json`

const isExport = (path: string): boolean => /^collage_\d+\.png$/.test(nameOf(path))

const mostSteps = 100

/** What saving one state of a collage costs, and what it gave. */
interface Receipt {
  readonly change: string
  paid: boolean
  picture: string | null
}

/** A collage that is being arranged. */
export class CollageSession extends DocumentSession<Collage> {
  /** The frame that the person has chosen. */
  readonly selected = new ValueNotifier<number | null>(null)
  /** The frame whose photo goes to the one that is tapped next. */
  readonly swapSource = new ValueNotifier<number | null>(null)
  readonly pictures: CollagePictures
  /** The photo editor that has a photo of the collage, which it hands back when it closes. */
  photoEditor: { close(): Promise<void> } | null = null
  readonly #receipts = new WeakMap<Collage, Receipt>()
  readonly #exports = new FutureStreamer()
  /** What the tile of the project shows. */
  #cover: { readonly collage: Collage; readonly focus: CollagePictures['focus'] } | null = null

  private constructor(project: HeldProject, { collage, focus, change, paid }: CollageDocument) {
    super(project, { all: [collage], at: 0 }, mostSteps)
    this.pictures = new CollagePictures(() => this.folder, collage.photos.length, focus)
    this.#receipts.set(collage, { change: change || newDocumentId(), paid, picture: null })
  }

  static async open(project: HeldProject, document: CollageDocument): Promise<CollageSession> {
    const session = new CollageSession(project, document)
    const { style } = document.collage
    // One after the other: a background that is missing must not cost the frame style.
    await session.pictures.loadStyle({ frameStyle: style.frameStyle })
    await session.pictures.loadStyle({ backgroundImagePath: style.backgroundImagePath })
    await session.store()
    return session
  }

  readonly #layouts = new Map<string, CollageLayout>()

  /** Another layout; one that was used before is as the person left it. */
  switchLayout(layout: CollageLayout): void {
    const { value } = this.shown
    if (layout.name === value.layout.name) return
    this.#layouts.set(value.layout.name, value.layout)
    this.selected.value = null
    this.change((collage) => switchCollageLayout(collage, this.#layouts.get(layout.name) ?? layout))
  }

  /** Changes the photo of the chosen frame. */
  changeSelected(change: (collage: Collage, frame: number) => Collage): void {
    const frame = this.selected.value
    if (frame !== null) this.change((collage) => change(collage, frame))
  }

  swap(one: number, other: number): void {
    this.swapSource.value = null
    if (one !== other) this.change((collage) => swapFrameImages(collage, one, other))
  }

  setFaces(file: string, faces: readonly FaceBox[]): void {
    const focus = focusOf(faces)
    if (!focus) return
    this.pictures.setFocus(file, focus)
    void this.store()
  }

  #receiptOf(collage: Collage): Receipt {
    const known = this.#receipts.get(collage)
    if (known) return known
    const receipt = { change: newDocumentId(), paid: false, picture: null }
    this.#receipts.set(collage, receipt)
    return receipt
  }

  protected async write(): Promise<void> {
    const collage = this.kept
    const { change, paid } = this.#receiptOf(collage)
    const document = { collage, focus: this.pictures.focus, change, paid }
    await platform().files.write(documentPath(this.folder), writeCollageDocument(document))
    void this.#writeCover()
  }

  /** The tile of the project shows the collage as it is, also before anybody saves it as a picture. */
  readonly #writeCover = newestOnly<void>(async () => {
    const collage = this.kept
    const { focus } = this.pictures
    if (this.#cover?.collage === collage && this.#cover.focus === focus) return
    this.#cover = { collage, focus }
    try {
      await this.pictures.settled(collage)
      const cover = drawCover(collage, this.pictures.materialOf(collage), (photo) => this.pictures.photo(photo) ?? null)
      if (this.project.exists)
        await platform().files.write(ownCoverOf(this.folder), await platform().codec.encode(cover, 'png'))
      cover.close()
    } catch (error) {
      logWarning(`The tile of ${this.folder} shows an older picture`, error)
    }
  })

  /** The credits that saving what shows costs now. */
  get price(): number {
    return this.#priceOf(this.#receiptOf(this.shown.value))
  }

  #priceOf({ paid }: Receipt): number {
    const { price, moment } = creditPriceFor('layout')
    return paid || moment !== 'onSave' ? 0 : price
  }

  /** The collage as a picture, ready to save or share. Each change is paid for once, however often it is saved. */
  export(): Promise<string> {
    this.keep()
    const collage = this.shown.value
    return this.#exports.enqueue(async () => {
      const { files } = platform()
      const receipt = this.#receiptOf(collage)
      if (receipt.picture && files.has(receipt.picture)) return receipt.picture
      await this.pictures.settled(collage)
      const photos = collage.photos.map((photo) => (this.pictures.photo(photo) ? this.folder + photo.file : null))
      const picture = await captureCollageImage(collage, this.pictures.materialOf(collage), photos)
      // Asked for again under the same name, it takes nothing twice.
      if (this.#priceOf(receipt) > 0) await spendCredits('layout', receipt.change)
      const folder = procFolderOf(this.folder)
      const path = `${folder}collage_${nextTimeMs()}.png`
      await files.write(path, picture)
      // An older one is painted again should anybody want it.
      for (const old of files.list(folder)) if (isExport(old.path) && old.path !== path) await files.remove(old.path)
      Object.assign(receipt, { paid: true, picture: path })
      // Saving has another price now.
      this.changes.notify()
      void this.store()
      return path
    })
  }

  protected override async leave(): Promise<void> {
    await this.photoEditor?.close()
    await Promise.all([this.#exports.idle(), this.#writeCover()])
    this.pictures.close()
  }
}
