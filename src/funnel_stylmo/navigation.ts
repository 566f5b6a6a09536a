import { platform, service } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import type { PageId } from '@/app/routing/pageId'
import { pageRouteName, pushPage } from '@/app/routing/pages'
import type { EntrySelection, LookCategory } from '@/funnel_stylmo/looks/look'
import { resolveLook, type SavedLook } from '@/funnel_stylmo/looks/savedLooks'
import { type TryOnIntent, tryOnState } from '@/funnel_stylmo/tryOnState'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { getImage, getImages, type PickSource } from '@/media/pick/mediaPicker'

const anchors: readonly PageId[] = ['page_stylmo_home', 'page_stylmo_ai_lab', 'page_stylmo_my_looks']

/** Back to the try-on's own home, or to the app's where that is not open. */
export function openTryOnHome(): void {
  const names = anchors.map(pageRouteName)
  navigator().popUntil(({ name }) => names.includes(name))
}

/** Lets somebody pick the photo that they want to see themselves in. */
export async function pickPhotoAndStart(source: PickSource): Promise<string | null> {
  const photo = await getImage(source)
  if (photo) tryOnState().startTryOnSelection(photo)
  return photo
}

/** The chosen photo can have gone with its project. */
async function ensureChosenPhoto(): Promise<boolean> {
  const { photo } = tryOnState().value
  return (photo !== null && platform().files.has(photo)) || (await pickPhotoAndStart('gallery')) !== null
}

/** Looks that were asked for from a list, until the editor has taken them. */
const lookToOpen = service(() => ({ look: null as SavedLook | null }))
export function setLookToOpen(look: SavedLook | null): void {
  lookToOpen().look = look
}
export function takeLookToOpen(): SavedLook | null {
  const state = lookToOpen()
  const { look } = state
  state.look = null
  return look
}

interface EditorStart {
  /** Chosen when the editor opens. */
  entry?: string
  /** Put on at once. */
  runs?: boolean
}

export function openTryOnEditor(intent: TryOnIntent, { entry, runs }: EditorStart = {}): Promise<unknown> {
  tryOnState().setPendingEntry(entry ?? null)
  return pushPage('page_stylmo_editor', { intent, ...(runs && { itemRun: true }) })
}

/** Where the plus leads, and the shortcuts of the home: the editor, with a photo that was picked before or now. */
export async function startTryOn(intent: TryOnIntent = 'hair'): Promise<void> {
  if (!(await ensureChosenPhoto())) return
  tryOnState().setPickedPhotos([])
  await openTryOnEditor(intent)
}

/** Wears a saved look on the photo at hand. */
export async function openLookInTryOn(look: SavedLook): Promise<void> {
  // What can't be worn any more is said before a photo is asked for.
  if (!(await runWithBusyIndicator(() => resolveLook(look.operations))) || !(await ensureChosenPhoto())) return
  tryOnState().setPickedPhotos([])
  setLookToOpen(look)
  await openTryOnEditor('hair')
}

/** The same on several photos: the editor shows them with the look, and what that costs. */
export async function openLookOnSeveral(look: SavedLook, most: number): Promise<void> {
  if (!(await runWithBusyIndicator(() => resolveLook(look.operations)))) return
  const photos = await getImages(most)
  if (!photos.length) return
  tryOnState().setPickedPhotos(photos)
  setLookToOpen(look)
  await openTryOnEditor('hair')
}

export const openUploadWithIntent = (intent: TryOnIntent): Promise<unknown> =>
  pushPage('page_stylmo_upload', { intent })

export const openStyleUpload = ({ category, entry }: Pick<EntrySelection, 'category' | 'entry'>): Promise<unknown> =>
  pushPage('page_stylmo_style_upload', { area: category, itemId: entry.id })

export const openListing = (area: LookCategory): Promise<unknown> => pushPage('page_stylmo_listing', { area })
