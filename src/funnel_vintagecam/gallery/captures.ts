import { engine, platform } from '@/app/environment'
import { isJsonObject } from '@/app/json'
import { logError, logWarning } from '@/app/logging/log'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { clipFrame, darkroom } from '@/funnel_vintagecam/gallery/darkroom'
import { addGalleryItem, type GalleryItem, loadGalleryItems } from '@/funnel_vintagecam/gallery/galleryStore'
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

/** Written beside a recording that begins: whoever finds it after a killed page knows how it was seen. */
export const notePlan = (recording: string, { id, capturedAt, firstEdit }: ShotPlan): Promise<void> =>
  platform().files.write(
    notePath(recording),
    `{"id":${JSON.stringify(id)},"capturedAt":${JSON.stringify(capturedAt)},"firstEdit":${firstEdit ? vintageCamEditToJson(firstEdit) : null}}`,
  )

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

export async function keepPhoto(path: string, plan: Partial<ShotPlan>): Promise<GalleryItem> {
  const item = await addGalleryItem({ ...plan, path, kind: 'photo', moves: true })
  void darkroom().catchUp(item)
  return item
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

/** Brings a finished recording into the gallery; from then on it is only there. */
export async function keepRecording(path: string): Promise<GalleryItem> {
  const item = await keepClip(path, { ...(await notedPlan(path)), moves: true })
  await platform().files.remove(notePath(path))
  return item
}

/** Whoever records holds its name: nobody else takes the file away. */
export const claimRecordings = () => claim('vintagecam-recordings')

/** Brings in what a killed page has left behind. */
export async function recoverCaptures(): Promise<void> {
  const { files } = platform()
  const left = () => files.list(folder).filter(({ path }) => mediaKindOf(path) !== 'unknown')
  if (!left().length) return
  const release = await claimRecordings()
  if (!release) return
  try {
    for (const { path } of left()) {
      const plan = await notedPlan(path)
      // It had arrived, and only its old place was not cleared yet.
      const isKnown = plan.id !== undefined && (await loadGalleryItems()).some(({ id }) => id === plan.id)
      if (isKnown) await files.remove(path)
      else if (mediaKindOf(path) === 'video') await keepRecording(path)
      else await keepPhoto(path, plan)
    }
  } catch (error) {
    logError('VintageCam could not bring in what was left behind', error)
  } finally {
    await release()
  }
}
