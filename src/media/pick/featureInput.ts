import { getImage, getVideo } from '@/media/pick/mediaPicker'
import type { MediaPickSpec } from '@/media/pick/mediaPickSpec'
import { askPhotoType, askTwoPhotos } from '@/media/pick/photoDialogs'
import { type PickedFace, pickFaceFromGallery } from '@/media/pick/pickFace'
import { trimVideoToMax, videoSeconds } from '@/media/pick/trimVideo'

/** What a person picked for a feature: one or two photos, or a video. */
export interface PickedInput {
  photos: PickedFace[]
  videoPath: string | null
  videoSeconds: number
}

/** Asks a person for what a feature needs, with every question and step on the way. Null when they changed their mind. */
export async function pickFeatureInput(spec: MediaPickSpec): Promise<PickedInput | null> {
  if (spec.type === 'video') return pickVideo(spec)
  const pickOne = spec.faceDetect ? pickFaceFromGallery : pickPhoto
  let two = spec.type === 'twoPhotos' || spec.dialog === 'two_photos'
  if (spec.dialog === 'photo_type') {
    const mode = await askPhotoType()
    if (!mode) return null
    two = mode === 'face2'
  }
  const photos = two ? await askTwoPhotos(pickOne) : await pickOne().then((photo) => photo && [photo])
  return photos && { photos, videoPath: null, videoSeconds: 0 }
}

const pickPhoto = async (): Promise<PickedFace | null> => {
  const photo = await getImage()
  return photo ? { photo, face: null } : null
}

async function pickVideo({ trim, maxSec }: MediaPickSpec): Promise<PickedInput | null> {
  const path = await getVideo()
  if (!path) return null
  if (trim) {
    const video = await trimVideoToMax(path, maxSec)
    return video && { photos: [], videoPath: video.path, videoSeconds: video.seconds }
  }
  const seconds = await videoSeconds(path)
  return seconds === null ? null : { photos: [], videoPath: path, videoSeconds: seconds }
}
