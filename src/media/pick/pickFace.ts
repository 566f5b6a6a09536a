import { platform } from '@/app/environment'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { cropAllFaces } from '@/media/faces/faceCrops'
import { lookForFaces } from '@/media/faces/lookForFaces'
import { chooseFaces } from '@/media/pick/FaceChoiceDialog'
import { getImage } from '@/media/pick/mediaPicker'
import { nextTimeMs } from '@/platform/files'

/** A picked photo, and the file of the face that was chosen in it; null where no face is needed. */
export interface PickedFace {
  photo: string
  face: string | null
  /** Whether it is the only face of the photo. */
  alone?: boolean
}

/** The file that stands for a picked photo. */
export const fileOf = ({ photo, face }: PickedFace): string => face ?? photo

const cropsFolder = 'cache/face_picks/'
/** Crops are copied into a project soon after they were chosen. */
const cropsLiveMs = 24 * 60 * 60 * 1000

/** Picks a photo and one face in it; with several faces the person chooses, without any they are told. */
export async function pickFaceFromGallery(): Promise<PickedFace | null> {
  const photo = await getImage()
  return photo ? pickFaceOf(photo) : null
}

/** The same for a photo that is there already. */
async function pickFaceOf(photo: string): Promise<PickedFace | null> {
  const folder = `${cropsFolder}${nextTimeMs()}/`
  const faces = await runWithBusyIndicator(async () => {
    await removeOldCrops()
    return lookForFaces(() => cropAllFaces(photo, folder))
  })
  if (!faces) return null
  if (faces.length === 0) {
    const texts = textsOf('common')
    await showMessageBar(`${texts.noFacesDetected} ${texts.pleaseSelectAnotherImage}`)
    return null
  }
  const paths = faces.map(({ path }) => path)
  // Whoever stands in front is meant, not a passer-by.
  const likeliest = faces.reduce((one, other) => (other.bounds.width > one.bounds.width ? other : one)).path
  const face = paths.length === 1 ? likeliest : (await chooseFaces({ photo, faces: paths, likeliest }))?.[0]
  return face ? { photo, face, ...(paths.length === 1 && { alone: true }) } : null
}

async function removeOldCrops(): Promise<void> {
  const { files } = platform()
  const old = files.list(cropsFolder).filter(({ modifiedMs }) => Date.now() - modifiedMs > cropsLiveMs)
  for (const { path } of old) await files.remove(path)
}
