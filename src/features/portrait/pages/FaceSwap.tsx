/*
 * Puts a picked face on chosen people of a photo, one round after another. A picked photo becomes
 * a project; open looks for faces in its source photo and makes it the target only when there are
 * some. The markers toggle people, and generate sends the current picture and the face as a
 * tracked job. The project's results come back through useProjectResults, and the one on view is
 * the input of the next round, while the face boxes stay those of the source photo. The face that
 * made the newest result is remembered, so that the next round asks for another.
 */
import { useEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { logError } from '@/app/logging/log'
import { FaceMarkers } from '@/features/portrait/pages/FaceMarkers'
import styles from '@/features/portrait/pages/FaceSwap.module.css'
import { PortraitPage } from '@/generate/PortraitPage'
import { ResultPages } from '@/generate/ResultPages'
import { useProjectResults } from '@/generate/useJobFeed'
import { type ShownResult, usePortraitRun } from '@/generate/usePortraitRun'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { showMessageBar } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { runTrackedJob } from '@/jobs/runJob'
import { textsOf, useTexts } from '@/l10n/useTexts'
import { type FaceBox, faceCentresText, findFaceBoxes } from '@/media/faces/faceBoxes'
import { lookForFaces } from '@/media/faces/lookForFaces'
import { getImage } from '@/media/pick/mediaPicker'
import { pickFaceFromGallery } from '@/media/pick/pickFace'
import { createSourceProject } from '@/media/projects/inputProject'
import { nameOf } from '@/platform/filePaths'
import { projectOf, sourceOf } from '@/projects/projectFolder'

/** The photo whose people get another face. */
interface Target {
  project: string
  /**
   * The source photo in which the boxes were found; results are not searched again.
   */
  photo: string
  /**
   * Fractions of the width and height, so the same boxes fit a result of another size: 0.1 is
   * pixel 10 of 100 and pixel 20 of 200.
   */
  faces: readonly FaceBox[]
}

interface FaceSwapProps {
  shown: ShownResult
  /** A project to go on with. */
  projectDir?: string | null
}

/** Older projects keep a working copy of their photo among the results. */
const isResult = (path: string): boolean => nameOf(path) !== '0.png'

/** Puts the face of one photo on people of another; each result can be changed further. */
export function FaceSwap({ shown, projectDir = null }: FaceSwapProps) {
  const texts = useTexts('common')
  const { uploadFaceToSwap } = useTexts('avatars')
  const [target, setTarget] = useState<Target | null>(null)
  const [face, setFace] = useState<string | null>(null)
  /** The face that made the newest result: the next one needs another. */
  const [usedFace, setUsedFace] = useState<string | null>(null)
  // Indices into target.faces, in the order in which they were tapped.
  const [selected, setSelected] = useState<readonly number[]>([])
  const results = useProjectResults(target?.project).filter(isResult)
  const [index, setIndex] = useState(0)
  // Without results the position is -1, which reads undefined and becomes null. The minimum keeps
  // the position inside a list that has become shorter, until the effect below sets the index
  // anew.
  const current = results[Math.min(index, results.length - 1)] ?? null
  const run = usePortraitRun('faceSwap', 'fswp_proc_done', shown, { project: target?.project ?? projectDir })

  // The search for faces is awaited inside open, so the target seen by its own render may be out
  // of date by then.
  const latestTarget = useLatest(target)
  const open = async (project: string, isPicked = false): Promise<boolean> => {
    const photo = sourceOf(project)
    const faces = photo && (await findFaces(photo))
    // On false pickTarget removes the project it has just created; the effect that opens an older
    // project ignores the answer.
    if (!faces) return false
    // An older project never takes the place of what the person has picked meanwhile.
    if (!isPicked && latestTarget.current) return true
    setTarget({ project, photo, faces })
    // A lone face is chosen at once; among several the person has to tap.
    setSelected(faces.length === 1 ? [0] : [])
    return true
  }
  useEffect(() => logScreenView('fswp_init'), [])
  // A result that was made while the page was closed brings its project along.
  const wanted = projectDir ?? (target ? null : projectOf(run.result))
  // biome-ignore lint/correctness/useExhaustiveDependencies: each project is opened once
  useEffect(() => {
    // Without a projectDir, wanted is null as soon as there is a target, so a later result does
    // not open a project over it.
    if (wanted) void open(wanted)
  }, [wanted])

  // The newest result shows as soon as it is there.
  const count = results.length
  // Three results put the index on 2; an empty list puts it on 0.
  useEffect(() => setIndex(Math.max(0, count - 1)), [count])
  useEffect(() => {
    // Without a target shown keeps its value, which may be a result whose project is still being
    // opened. A target without results sets it to null.
    if (target) shown.value = current
  }, [target, current, shown])

  const pickTarget = async () => {
    logAnalyticsEvent('fswp_img_pick')
    const photo = await getImage()
    const project =
      photo &&
      (await runWithBusyIndicator(() => createSourceProject({ feature: 'faceSwap' }, photo), {
        label: textsOf('io').workingOnYourPhoto,
      }))
    if (!project) return
    // The new project stays only when faces were found in it. Otherwise it is removed and the
    // earlier target remains. A new target also clears the used face, so the same face can go on
    // it.
    if (await open(project, true)) setUsedFace(null)
    else await platform().files.remove(project)
  }
  // As long as usedFace is null, the people tapped so far stay chosen, so face and people can be
  // picked in either order.
  const pickFace = async () => {
    logAnalyticsEvent('fswp_face_pick')
    const picked = (await pickFaceFromGallery())?.face
    if (!picked) return
    setFace(picked)
    // The people chosen before have their new faces by now.
    if (usedFace) setSelected(target?.faces.length === 1 ? [0] : [])
  }
  const toggle = (number: number) => {
    // From [0, 2], a tap on 2 gives [0] and a tap on 1 gives [0, 2, 1].
    const next = selected.includes(number) ? selected.filter((one) => one !== number) : [...selected, number]
    setSelected(next)
    // Without results the spread gets the number 0, which adds no field, so result_index is left
    // out.
    logAnalyticsEvent(results.length ? 'fswp_result_pick' : 'fswp_face_pick', {
      face_index: number,
      ...(results.length && { result_index: index }),
      is_selected: next.includes(number),
      total_selected: next.length,
    })
  }

  // Also brings the markers back over the results, so that people can be chosen for the new face.
  const hasNewFace = face !== null && face !== usedFace
  const generate = async (from: Target, photo: string) => {
    // Fixed before the run starts: paging through the results meanwhile does not change which
    // picture is uploaded and measured.
    const picture = current ?? from.photo
    const usesResult = current !== null
    logAnalyticsEvent('fswp_gen_tap', {
      selected_face_indices: selected.join(),
      total_faces: from.faces.length,
      has_results: usesResult,
      using_result_as_input: usesResult,
    })
    await run.start(
      async () => {
        // Each target comes with a fresh selection from open, which keeps the indices within
        // from.faces.
        const chosen = selected.map((number) => from.faces[number]!)
        // The centres are sent in pixels of the picture that is uploaded, so its own size is read
        // here. A box with x 0.6 and width 0.2 has its centre at 0.7, which is 70 in a photo 100
        // wide and 140 in a result 200 wide.
        const job = await runTrackedJob('faceSwap', {
          project: from.project,
          imagePath: picture,
          uploads: { 'image.png': photo, 'target.png': picture },
          parameters: {
            face_center_points: faceCentresText(chosen, await platform().codec.size(picture)),
            reference_face_distance: 1.5,
            project_config: JSON.stringify({ feature: 'faceSwap' }),
          },
        })
        // The face counts as used only when onFinished is called; until then hasNewFace stays
        // true.
        return { job, onFinished: async () => setUsedFace(photo) }
      },
      { selected_face_indices: selected.join(), total_results: results.length + 1, used_result_as_input: usesResult },
    )
  }

  // Markers lie over the source photo until there is a result, and after that only while a new
  // face waits for its people.
  const markers =
    target && (hasNewFace || !results.length) ? (
      <FaceMarkers faces={target.faces} selected={selected} onToggle={toggle} />
    ) : null
  return (
    <PortraitPage
      name="faceswap"
      kind="faceSwap"
      run={run}
      placeholder={uploadFaceToSwap}
      stage={{
        shape: current ?? target?.photo ?? null,
        content: !target ? (
          <EmptyTarget text={uploadFaceToSwap} onPick={pickTarget} />
        ) : (
          <>
            {results.length ? (
              <ResultPages paths={results} index={index} onChange={setIndex} overlay={markers} eventKey="fswp" />
            ) : (
              <>
                <MediaImage src={target.photo} fit="contain" width="100%" height="100%" />
                {markers}
              </>
            )}
            <IconButton
              icon="gallery"
              label={texts.changePhoto}
              size={40}
              surface="glass"
              className={styles.change}
              onClick={() => void pickTarget()}
            />
          </>
        ),
      }}
      options={markers && !selected.length && <p className={styles.hint}>{texts.selectAtLeastOneFace}</p>}
      photos={[{ photo: face, label: texts.yourPhotoTitle, onPick: () => void pickFace() }]}
      onGenerate={target && face && hasNewFace && selected.length ? () => void generate(target, face) : undefined}
    />
  )
}

/** The faces of a target; null when it has none or cannot be read, which the person is told. */
async function findFaces(photo: string): Promise<FaceBox[] | null> {
  const texts = textsOf('common')
  try {
    // With rethrow a failure reaches the catch below, which logs it and shows a message. A null
    // answer leaves without a message from here, unlike an empty list.
    const faces = await runWithBusyIndicator(() => lookForFaces(() => findFaceBoxes(photo)), { rethrow: true })
    if (!faces) return null
    if (faces.length) {
      if (faces.length === 1) logAnalyticsEvent('fswp_auto_pick', { face_index: 0 })
      logAnalyticsEvent('fswp_face_done', { count: faces.length, auto_selected: faces.length === 1 })
      return faces
    }
    await showMessageBar(`${texts.noFacesDetected} ${texts.pleaseSelectAnotherImage}`)
  } catch (error) {
    logError('Error detecting faces in main image', error)
    await showMessageBar(texts.couldNotLookForFaces)
  }
  // Reached after an empty search and after a failure alike. The message is awaited first, so
  // pickTarget removes the project only after that.
  return null
}

const EmptyTarget = ({ text, onPick }: { text: string; onPick: () => void }) => (
  <button type="button" id="faceswap_main_image_container" className={styles.empty} onClick={onPick}>
    <AppIcon icon="imageIcon" size={40} label="" />
    <KitText maxLines={4}>{text}</KitText>
  </button>
)
