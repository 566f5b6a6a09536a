import { engine } from '@/app/environment'
import { logWarning } from '@/app/logging/log'
import { cameraBodyImageFor, type LookCatalogue } from '@/funnel_vintagecam/shots/catalogue'
import { plainEditRecord } from '@/funnel_vintagecam/shots/editRecords'
import { looksOfShot } from '@/funnel_vintagecam/shots/shotLooks'

/** As long as somebody holds them, the browser shows them without asking for them again. */
let pictures: HTMLImageElement[] = []
let isLoaded = false

/** Loads what the first shots and the choice of another camera need: the line may be gone by then. */
export async function loadAhead(catalogue: LookCatalogue): Promise<void> {
  if (isLoaded) return
  const looks = (['photo', 'video'] as const).flatMap((kind) =>
    catalogue[kind].map(({ id }) =>
      looksOfShot(
        { ...plainEditRecord, photoLookId: id, videoLookId: id },
        { id: '0', kind, capturedAt: new Date() },
        catalogue,
      ),
    ),
  )
  pictures = [...catalogue.photo, ...catalogue.video].flatMap(({ id }) => {
    const src = cameraBodyImageFor(id)
    return src ? Object.assign(new Image(), { src: `/${src}` }) : []
  })
  try {
    await Promise.all([engine().loadShooting(looks), ...pictures.map((picture) => picture.decode())])
    isLoaded = true
  } catch (error) {
    // The next time that the camera opens tries again.
    logWarning('VintageCam is not loaded whole', error)
  }
}
