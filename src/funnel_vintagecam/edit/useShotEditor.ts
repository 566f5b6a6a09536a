/*
 * Opens a gallery shot for editing and holds its state: the stack of edit records, the record
 * being tried and the tool in use. Updates collect in the tried record, which covers the committed
 * one until a commit pushes it onto the stack or a cancel drops it. Commits and steps through the
 * history go through one function, which writes the file, reads it back and lets the darkroom
 * develop the result. For a clip, faces arrive after the shot is already shown.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import type { FacesAt } from '@/engine/film/clipScene'
import { type ClipFacts, clipFacts, facesInClip } from '@/funnel_vintagecam/gallery/clips'
import { darkroom, facesInPhoto } from '@/funnel_vintagecam/gallery/darkroom'
import { type GalleryItem, historyFor, writeEditHistory } from '@/funnel_vintagecam/gallery/galleryStore'
import { type LookCatalogue, loadVintageCameraConfig } from '@/funnel_vintagecam/shots/catalogue'
import {
  type EditRecordStack,
  editStack,
  isSameRecord,
  plainEditRecord,
  pushEditRecord,
  stepEditIndex,
  type VintageCamEditRecord,
} from '@/funnel_vintagecam/shots/editRecords'
import { errorPresenter } from '@/gui_widgets/popups/runWithBusyIndicator'
import { readMedia } from '@/storage/storedFiles'

export type VintageCamEditorTool = 'crop' | 'adjust' | 'lightLeak'

/** What is known of the shot itself. */
export type OpenedShot = { readonly catalogue: LookCatalogue; readonly faces: readonly FacesAt[] } & (
  | { readonly kind: 'photo'; readonly photo: ImageBitmap }
  | { readonly kind: 'video'; readonly facts: ClipFacts }
)

/** Sharp on every phone; its file is made of all pixels. */
const shownPixels = 2_000_000

async function openPhoto(path: string): Promise<ImageBitmap> {
  const { codec } = platform()
  const file = await readMedia(path)
  const { width, height } = await codec.size(file)
  // Both sides shrink by the root of the pixel ratio: 4000 × 3000 is 12 million pixels, so the
  // scale is √(2/12) ≈ 0.41 and about 1633 × 1225 is decoded. The cap of 1 keeps a small photo at
  // its own size.
  const scale = Math.min(1, Math.sqrt(shownPixels / (width * height)))
  return codec.decode(file, { width: width * scale, height: height * scale })
}

async function openShot(item: GalleryItem): Promise<OpenedShot> {
  const catalogue = await loadVintageCameraConfig()
  if (item.kind === 'video') return { kind: 'video', catalogue, faces: [], facts: await clipFacts(item) }
  const [photo, boxes] = await Promise.all([openPhoto(item.originalPath), facesInPhoto(item.originalPath)])
  return { kind: 'photo', catalogue, photo, faces: [{ second: 0, boxes }] }
}

/** One shot that is edited: what holds, what is being tried, and the way back. */
export function useShotEditor(item: GalleryItem) {
  const [shot, setShot] = useState<OpenedShot | null>(null)
  const [failed, setFailed] = useState(false)
  const [stack, setStack] = useState<EditRecordStack>(() => editStack([]))
  const [tool, setTool] = useState<VintageCamEditorTool | null>(null)
  const [tried, setTried] = useState<VintageCamEditRecord | null>(null)
  // An empty stack has no record at its index, so an untouched shot counts as plain.
  const committed = stack.records[stack.index] ?? plainEditRecord

  const open = useCallback(async () => {
    setFailed(false)
    try {
      // History and shot are awaited together, so neither is set if one fails; open can then be
      // called again.
      const [history, opened] = await Promise.all([historyFor(item.id), openShot(item)])
      setStack(history)
      setShot(opened)
    } catch (error) {
      logWarning(`VintageCam could not open ${item.id}`, error)
      setFailed(true)
    }
  }, [item])
  useEffect(() => void open(), [open])

  // A clip plays at once; who is in it is found meanwhile.
  const seconds = shot?.kind === 'video' ? shot.facts.seconds : null
  // Depends on the length and not on the shot, because storing the faces replaces the shot and
  // would otherwise start the search again.
  useEffect(() => {
    if (seconds === null) return
    // Cleared on cleanup, so a late answer for a previous clip does not land in the present one.
    let current = true
    void facesInClip(item.originalPath, seconds)
      .then((faces) => current && setShot((old) => old && { ...old, faces }))
      .catch((error) => logWarning('VintageCam could not look for faces in a clip', error))
    return () => {
      current = false
    }
  }, [item, seconds])

  const changes = useRef(0)
  /** What is seen is there at once; its file follows. */
  const change = async (next: (stack: EditRecordStack) => EditRecordStack): Promise<boolean> => {
    // Numbers this change. If a second starts while the first is writing, the first finds 2
    // instead of 1 and leaves the shown stack alone.
    const own = ++changes.current
    try {
      await writeEditHistory(item.id, (old) => next(old ?? editStack([])))
      const written = await historyFor(item.id)
      // The next change shows already.
      if (own === changes.current) setStack(written)
      // Not awaited: the edit counts as written before its picture is developed.
      void darkroom().catchUp(item)
      return true
    } catch (error) {
      void errorPresenter().present(error)
      return false
    }
  }

  return {
    shot,
    failed,
    open,
    tool,
    committed,
    /** What the picture shows. */
    working: tried ?? committed,
    hasChanged: tried !== null && !isSameRecord(tried, committed),
    canUndo: stack.index > 0,
    canRedo: stack.index < stack.records.length - 1,
    selectTool(next: VintageCamEditorTool) {
      // Changing tools drops what was tried and not committed; choosing the open tool closes it.
      setTried(null)
      setTool(next === tool ? null : next)
    },
    update: (part: Partial<VintageCamEditRecord>) => setTried((old) => ({ ...(old ?? committed), ...part })),
    cancel() {
      setTried(null)
      setTool(null)
    },
    /**
     * Holds at once, so that the next tool goes on from there. One that failed to write opens again with what was set, and
     * answers false.
     */
    async commit(record: VintageCamEditRecord): Promise<boolean> {
      // After the wait, stack and tool are still those of the render this commit came from, which
      // is what lets a failure put them back. The record is pushed twice: onto the shown stack at
      // once, and onto the stored history inside the write.
      setTried(null)
      setTool(null)
      if (isSameRecord(record, committed)) return true
      setStack(pushEditRecord(stack, record))
      if (await change((old) => pushEditRecord(old, record))) return true
      setStack(stack)
      setTried(record)
      setTool(tool)
      return false
    },
    // Unlike a commit, a step shows once its file is written and read back.
    async step(by: -1 | 1) {
      setTried(null)
      await change((old) => stepEditIndex(old, by))
    },
  }
}

export type ShotEditor = ReturnType<typeof useShotEditor>
