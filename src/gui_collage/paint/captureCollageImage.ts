import { platform } from '@/app/environment'
import { cellsOf, fitFrameImage } from '@/gui_collage/layout/cells'
import type { Collage } from '@/gui_collage/layout/collage'
import { canvasLength } from '@/gui_collage/layout/collageStyle'
import type { CollageWorker } from '@/gui_collage/paint/collageWorker'
import type { PaintMaterial } from '@/gui_collage/paint/painter'
import { callsToLasting } from '@/platform/browser/workerCalls'
import { clamp } from '@/platform/numbers'

/** The longer side of a saved picture, in pixels. */
const [leastLength, mostLength] = [1440, 4096]

const worker = callsToLasting<CollageWorker>(
  () => new Worker(new URL('./collageWorker.ts', import.meta.url), { type: 'module' }),
)

/** Large enough for the photo that shows in most detail. */
export function savedLength(collage: Collage, { focus }: Pick<PaintMaterial, 'focus'>): number {
  const { canvasZoom, cellScale } = collage.style
  const finest = cellsOf(collage, cellScale).map((cell, index) => {
    const photo = collage.photos[index]!
    return 1 / (fitFrameImage(cell, photo, focus[photo.file]).scale * canvasZoom)
  })
  return clamp(Math.round(canvasLength * Math.max(...finest)), leastLength, mostLength)
}

/** Paints the collage from its whole photos, as a PNG. `photos` are their files; null for one that cannot be opened. */
export async function captureCollageImage(
  collage: Collage,
  material: PaintMaterial,
  photos: readonly (string | null)[],
): Promise<Blob> {
  const length = savedLength(collage, material)
  const { codec, files } = platform()
  const { backgroundImagePath } = collage.style
  // Drawings are as sharp as the picture; only the page can open them.
  const background =
    material.background && backgroundImagePath
      ? await codec.decode(backgroundImagePath, sizeFor(material.background, length))
      : null
  try {
    const blobs = await Promise.all(photos.map((path) => path && files.blob(path)))
    return await worker.paint(collage, { ...material, background }, blobs as (Blob | null)[], length / canvasLength)
  } finally {
    background?.close()
  }
}

const sizeFor = ({ width, height }: ImageBitmap, length: number) => {
  const scale = length / Math.min(width, height)
  return { width: width * scale, height: height * scale }
}
