import { platform } from '@/app/environment'
import type { FeatureKind } from '@/app/features'
import { encodeImageClip } from '@/engine/oneOff'
import { chooseProject } from '@/generate/chooseProject'
import { runWithBusyIndicator, unlessGivenUp } from '@/gui_widgets/popups/runWithBusyIndicator'
import { textsOf } from '@/l10n/useTexts'
import { type PickedInput, pickFeatureInput } from '@/media/pick/featureInput'
import { type FaceMode, faceModeOf, type MediaPickSpec, pickSpecFor } from '@/media/pick/mediaPickSpec'
import { askPhotoType } from '@/media/pick/photoDialogs'
import { fileOf, type PickedFace } from '@/media/pick/pickFace'
import { hasProjectWithImageType } from '@/media/projects/avatarProjects'
import { createProjectFromInput } from '@/media/projects/inputProject'
import { nextTimeMs } from '@/platform/files'
import { listProjectsByFeature, setSelectedProject } from '@/projects/projectFolder'

/**
 * Lets a person pick what a template needs and makes the selected project of it. Without a spec they are asked for one or
 * two photos. Null when they changed their mind.
 */
export async function startProject(feature: FeatureKind, spec?: MediaPickSpec): Promise<string | null> {
  const mode = spec ? null : await askPhotoType()
  const wanted = spec ?? (mode && pickSpecFor(mode))
  const picked = wanted && (await pickFeatureInput(wanted))
  if (!picked) return null
  const whole = filmFeatures.includes(feature) ? { ...picked, photos: picked.photos.map(wholePhoto) } : picked
  const input = feature === 'aiVideoFilter' ? await withClip(whole) : whole
  if (!input) return null
  const isVideo = picked.videoPath !== null
  return createProjectFromInput(
    {
      feature,
      // The person may have been asked for how many photos they have.
      imagetype: input.photos.length > 1 ? 'face2' : faceModeOf(wanted),
      ...(filmFeatures.includes(feature) && { inputtype: isVideo ? 'video' : 'image' }),
      ...(input.videoPath && { durationsec: input.videoSeconds }),
    },
    input,
  )
}

const filmFeatures: readonly FeatureKind[] = ['aiVideoFilter', 'faceMotion']
const stillClipSeconds = 5

/** A film shows all of a photo. Only somebody chosen out of several is cut out of it. */
const wholePhoto = (picked: PickedFace): PickedFace => (picked.alone ? { ...picked, face: null } : picked)

/** A photo becomes a still clip where only clips are worked on. */
async function withClip(input: PickedInput): Promise<PickedInput | null> {
  const [photo] = input.photos
  if (input.videoPath || !photo) return input
  const outPath = `picked/${nextTimeMs()}/still.mp4`
  const job = { imagePath: fileOf(photo), outPath, seconds: stillClipSeconds }
  const isDone = await runWithBusyIndicator(() =>
    unlessGivenUp(
      (signal, onProgress) => encodeImageClip(platform().files, job, { signal, onProgress }),
      textsOf('io').workingOnYourPhoto,
    ),
  )
  return isDone ? { ...input, videoPath: outPath, videoSeconds: stillClipSeconds } : null
}

/** Offers the earlier projects of a feature, and a new one. `then` runs once one of them is selected. */
export async function chooseItemProject(
  feature: FeatureKind,
  then: () => unknown,
  spec?: MediaPickSpec,
): Promise<void> {
  const begin = async (type: string | null) => {
    if (await startProject(feature, spec ?? (type ? pickSpecFor(type as FaceMode) : undefined))) await then()
  }
  const folder = await chooseProject(feature, {
    initialFilter: spec && faceModeOf(spec),
    showClear: true,
    showRename: true,
    showNames: true,
    onAdd: (type) => void begin(type),
  })
  if (!folder) return
  await setSelectedProject(folder)
  await then()
}

/**
 * Goes on with a project of a feature: one that fits the template where there is one, else newly picked media. Nothing
 * happens when the person changes their mind.
 */
export async function withProject(feature: FeatureKind, then: () => unknown, spec?: MediaPickSpec): Promise<void> {
  if (await hasSuitableProject(feature, spec)) await chooseItemProject(feature, then, spec)
  else if (await startProject(feature, spec)) await then()
}

async function hasSuitableProject(feature: FeatureKind, spec?: MediaPickSpec): Promise<boolean> {
  if (!spec) return (await listProjectsByFeature(new Set([feature]))).length > 0
  // Every clip is cut for its template.
  return spec.type !== 'video' && hasProjectWithImageType(faceModeOf(spec), feature)
}
