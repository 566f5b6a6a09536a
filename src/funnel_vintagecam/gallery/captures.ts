import { engine, platform } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import { logError, logWarning } from '@/app/logging/log'
import { mediaKindOf, pathExtension } from '@/app/storage/mediaKind'
import { clipFrame, darkroom } from '@/funnel_vintagecam/gallery/darkroom'
import {
  addGalleryItem,
  type GalleryItem,
  galleryMediaPath,
  loadGalleryItems,
} from '@/funnel_vintagecam/gallery/galleryStore'
import {
  editRecordFromJson,
  type VintageCamEditRecord,
  vintageCamEditToJson,
} from '@/funnel_vintagecam/shots/editRecords'
import { nextTimeMs } from '@/platform/files'
import { claim } from '@/platform/oneTabAtATime'

/** What is known of a shot before the shutter. */
export interface ShotPlan {
  readonly id: string
  readonly capturedAt: Date
  /** How it was seen. */
  readonly firstEdit: VintageCamEditRecord | null
}

const folder = 'recordings'
const notePath = (recording: string): string => recording.replace(/\.[^.]+$/, '.json')

/** Written before there is a photo or a clip: whoever finds one after a killed page knows how it was seen. */
export const notePlan = (recording: string, { id, capturedAt, firstEdit }: ShotPlan): Promise<void> =>
  platform()
    .files.write(
      notePath(recording),
      `{"id":${JSON.stringify(id)},"capturedAt":${JSON.stringify(capturedAt)},"firstEdit":${firstEdit ? vintageCamEditToJson(firstEdit) : null}}`,
    )
    // The shot is worth more than its note.
    .catch((error) => logWarning(`${recording} has no note`, error))

async function notedPlan(recording: string): Promise<Partial<ShotPlan>> {
  const { files } = platform()
  if (!files.has(notePath(recording))) return {}
  try {
    const note: unknown = JSON.parse(new TextDecoder().decode(await files.read(notePath(recording))))
    if (!isJsonObject(note) || typeof note.id !== 'string') return {}
    const capturedAt = new Date(String(note.capturedAt))
    return {
      id: note.id,
      ...(Number.isFinite(capturedAt.getTime()) && { capturedAt }),
      ...(isJsonObject(note.firstEdit) && { firstEdit: editRecordFromJson(note.firstEdit) }),
    }
  } catch (error) {
    logWarning(`The note beside ${recording} is damaged`, error)
    return {}
  }
}

/** Enters a clip with its real length and its first frame. */
export async function keepClip(path: string, plan: Partial<ShotPlan> & { moves?: boolean }): Promise<GalleryItem> {
  const { files } = platform()
  const [probe, frame] = await Promise.all([engine().probe(path), clipFrame(path, 0).catch(() => null)])
  const poster = frame && `tmp/vintagecam_poster_${nextTimeMs()}.jpg`
  if (poster) await files.write(poster, frame)
  try {
    const item = await addGalleryItem({
      capturedAt: probe?.takenAt,
      ...plan,
      path,
      kind: 'video',
      durationSec: probe?.videoDuration ?? probe?.duration,
      poster,
    })
    void darkroom().catchUp(item)
    return item
  } finally {
    if (poster) await files.remove(poster).catch(() => {})
  }
}

/** What is shorter was a slip of the finger. */
const shortestSec = 0.5

/**
 * Brings a photo or a recording into the gallery; from then on it is only there. Answers null for one that shows nothing,
 * which is gone.
 */
export async function keepShot(path: string, plan: Partial<ShotPlan>): Promise<GalleryItem | null> {
  const item = mediaKindOf(path) === 'video' ? await keepRecording(path, plan) : await keepPhoto(path, plan)
  await platform().files.remove(notePath(path))
  return item
}

async function keepPhoto(path: string, plan: Partial<ShotPlan>): Promise<GalleryItem> {
  const item = await addGalleryItem({ ...plan, path, kind: 'photo', moves: true })
  void darkroom().catchUp(item)
  return item
}

async function keepRecording(path: string, plan: Partial<ShotPlan>): Promise<GalleryItem | null> {
  const { videoDuration, duration = 0 } = (await engine().probe(path)) ?? {}
  if ((videoDuration ?? duration) >= shortestSec) return keepClip(path, { ...plan, moves: true })
  await platform().files.remove(path)
  return null
}

/** Whoever has the camera open holds what it takes: nobody else brings it in. */
export const claimRecordings = () => claim('vintagecam-recordings')

/** Brings in what a killed page has left behind. */
export async function recoverCaptures(): Promise<void> {
  const { files } = platform()
  if (!files.list(folder).length) return
  const release = await claimRecordings()
  if (!release) return
  try {
    // The camera may open meanwhile: what it takes from now on is not left behind.
    const paths = files.list(folder).map(({ path }) => path)
    const notes = paths.filter((path) => path.endsWith('.json'))
    const shots = paths.filter((path) => mediaKindOf(path) !== 'unknown')
    const known = new Set((await loadGalleryItems()).map(({ id }) => id))
    for (const note of notes) {
      const { id = '' } = await notedPlan(note)
      const lost = known.has(id) ? undefined : galleryMediaPath(id)
      if (!lost) continue
      // The page died between moving a shot into the gallery and listing it there.
      const path = note.replace('.json', pathExtension(lost))
      await files.move(lost, path)
      shots.push(path)
    }
    for (const path of shots.sort()) {
      const plan = await notedPlan(path)
      // What is known had arrived, and only its old place was not cleared yet.
      if (known.has(plan.id ?? '')) await files.remove(path)
      else await keepShot(path, plan)
    }
    for (const note of notes) await files.remove(note)
  } catch (error) {
    logError('VintageCam could not bring in what was left behind', error)
  } finally {
    await release()
  }
}
