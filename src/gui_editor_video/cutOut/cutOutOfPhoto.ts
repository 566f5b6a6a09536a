import { platform } from '@/app/environment'
import type { TimelineItem } from '@/engine/film/film'
import { filmFilePath, mediumOf, versionFolder } from '@/engine/film/filmFiles'
import { setMatte } from '@/gui_editor_video/film/edits/cutOut'
import type { FileRange } from '@/gui_editor_video/range/fileRange'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { withVision } from '@/media/faces/withVision'
import { nextTimeMs } from '@/platform/files'

/** Sharp enough for every film. */
const mostPixels = 4_194_304

/**
 * Cuts out of a photo what was marked, or what it is of. That needs no job: this device does it as for photos. Answers
 * false where nothing stands out.
 */
export async function cutOutOfPhoto(
  session: FilmSession,
  item: TimelineItem,
  marked: Blob | null,
  { from, to }: FileRange,
  signal?: AbortSignal,
): Promise<boolean> {
  const { procFolder } = session
  const cut = await withVision(async (vision) => {
    signal?.addEventListener('abort', () => void vision.cancel())
    await vision.setBase(filmFilePath(procFolder, mediumOf(item)))
    if (marked) await vision.cutOutMarked(marked)
    else if (!(await vision.cutOutSubject())) return null
    return vision.output(mostPixels)
  })
  if (!cut || signal?.aborted) return cut !== null
  const { codec, files } = platform()
  const mattePath = `${versionFolder(item)}cut_${nextTimeMs()}.png`
  await files.write(procFolder + mattePath, await codec.encode(matteOf(cut), 'png'))
  session.change((film) => setMatte(film, item.clipId, { mattePath, rangeStartPos: from, rangeEndPos: to }))
  return true
}

/** White where a picture can be seen, on black. */
function matteOf(cut: ImageBitmap): ImageBitmap {
  const canvas = new OffscreenCanvas(cut.width, cut.height)
  const context = canvas.getContext('2d')!
  context.drawImage(cut, 0, 0)
  cut.close()
  for (const [operation, color] of [
    ['source-in', '#fff'],
    ['destination-over', '#000'],
  ] as const) {
    context.globalCompositeOperation = operation
    context.fillStyle = color
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  return canvas.transferToImageBitmap()
}
