/*
 * Turns one photo, or a first and a last one, into a video by way of a prompt. The outer page
 * decides which project is open, and the inner component holds photos, prompt and results for it.
 * The central question there is whether the photos on show still belong to the project: if so, a
 * new video goes into the same folder, otherwise `generate` creates another. Results are read from
 * the folder that belongs, and the current one is passed up to the frame through `shown`.
 */
import { useEffect, useState } from 'react'
import { platform } from '@/app/environment'
import { featureForConfigName } from '@/app/features'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import styles from '@/features/ai_video/PictureMotionPage.module.css'
import { chooseProject } from '@/generate/chooseProject'
import { PortraitFrame } from '@/generate/PortraitFrame'
import { PortraitPage } from '@/generate/PortraitPage'
import { isPromptShortEnough } from '@/generate/promptLength'
import { ResultPages } from '@/generate/ResultPages'
import { useProjectResults } from '@/generate/useJobFeed'
import { type ShownResult, usePortraitRun } from '@/generate/usePortraitRun'
import { KitText } from '@/gui_widgets/controls/KitText'
import { TextField } from '@/gui_widgets/controls/TextField'
import { buildVeoJobInputs } from '@/jobs/flowSteps'
import { runTrackedJob } from '@/jobs/runJob'
import { useTexts } from '@/l10n/useTexts'
import { getImage } from '@/media/pick/mediaPicker'
import { createPhotoProject } from '@/media/projects/inputProject'
import {
  projectOf,
  readProjectConfig,
  readSelectedProject,
  secondPhotoPath,
  sourcePhotoPath,
} from '@/projects/projectFolder'

/**
 * The order matters: the first is the frame that the video starts with, the second the one it ends
 * with.
 */
type Photos = readonly [string | null, string | null]
const noPhotos: Photos = [null, null]

/** A project, and the photos that were picked for it: the same ones again belong to it too. */
interface MotionProject {
  folder: string
  photos: Photos
}

/**
 * A file that does not exist becomes null, so a project with one photo gives [path, null]. That
 * null is also how the page knows to open in single mode.
 */
function photosOf(folder: string): Photos {
  const existing = (path: string) => (platform().files.has(path) ? path : null)
  return [existing(sourcePhotoPath(folder)), existing(secondPhotoPath(folder))]
}

/** Moves a photo, or leads from one photo to another, as a text says. */
export function PictureMotionPage({ loadProject = false }: { loadProject?: boolean }) {
  const { generateMotion } = useTexts('homepage')
  const [folder, setFolder] = useState<string | null>(null)
  useEffect(() => {
    const open = async () => {
      // The selected project may belong to another feature, so it is opened only when its config
      // says `imageMotion`.
      const selected = readSelectedProject()
      const config = selected && (await readProjectConfig(selected))
      if (config && featureForConfigName(config.feature) === 'imageMotion') setFolder(selected)
    }
    if (loadProject) void open()
  }, [loadProject])
  const choose = async () => {
    const chosen = await chooseProject('imageMotion')
    if (chosen) setFolder(chosen)
  }
  // The folder is the key of the inner component. Another folder mounts it anew, which is what
  // makes its initial state be read from that project; without the key the old photos would stay.
  return (
    <PortraitFrame title={generateMotion} feature="imageMotion" onProjects={() => void choose()}>
      {(shown) => <PictureMotion key={folder} shown={shown} folder={folder} />}
    </PortraitFrame>
  )
}

function PictureMotion({ shown, folder }: { shown: ShownResult; folder: string | null }) {
  const texts = useTexts('common')
  const { enterTextForMotion } = useTexts('homepage')
  // Read once per mount. The photos and the mode below take their first values from it.
  const [project, setProject] = useState<MotionProject | null>(() =>
    folder ? { folder, photos: photosOf(folder) } : null,
  )
  const [photos, setPhotos] = useState<Photos>(project?.photos ?? noPhotos)
  const [isDouble, setDouble] = useState(photos[1] !== null)
  const [prompt, setPrompt] = useState('')
  const [first, second] = photos
  // In single mode the second photo does not count. For a project with photos [a, b], showing a
  // alone still belongs to it; replacing a by c does not, nor does double mode with a and an empty
  // second slot.
  const isOwn = project !== null && project.photos[0] === first && (!isDouble || project.photos[1] === second)
  const own = isOwn ? project.folder : null
  const run = usePortraitRun('imageAnimate', null, shown, { project: own, photos })

  // A video that was made while the page was closed brings its project along.
  const found = projectOf(run.result)
  useEffect(() => {
    // Runs only while both slots are empty, so a result that turns up late cannot replace photos
    // that someone has picked.
    if (!found || first || second) return
    const next = { folder: found, photos: photosOf(found) }
    setProject(next)
    setPhotos(next.photos)
    setDouble(next.photos[1] !== null)
  }, [found, first, second])
  const results = useProjectResults(own, ['video'])
  const [index, setIndex] = useState(0)
  const current = results[index] ?? null
  // Jumps to the newest whenever the number of results changes: 3 results give index 2. With none,
  // the maximum keeps the index at 0 instead of -1.
  useEffect(() => setIndex(Math.max(0, results.length - 1)), [results.length])
  useEffect(() => {
    // While both slots are empty, `shown` is left alone, so that a result it already holds is not
    // overwritten with null before its project has been taken up.
    if (first || second) shown.value = current
  }, [first, second, current, shown])

  const pick = async (slot: 1 | 2) => {
    logAnalyticsEvent('pictm_img_pick', { slot })
    const photo = await getImage()
    // Picking takes time, so the other slot is read from the state as it is now, not as it was at
    // the tap. A picker closed without a photo changes nothing.
    if (photo) setPhotos(([one, other]) => (slot === 1 ? [photo, other] : [one, photo]))
  }
  const generate = (photo: string) => {
    if (!isPromptShortEnough(prompt)) return
    logAnalyticsEvent('pictm_process_tap', { text_length: prompt.length, photo_mode: isDouble ? 'double' : 'single' })
    void run.start(async () => {
      // Photos that belong to a project reuse its folder. Otherwise a new one is created from
      // those present, with an empty second slot filtered out.
      const target =
        own ??
        (await createPhotoProject(
          { feature: 'imageMotion' },
          [photo, second].filter((one) => one !== null),
        ))
      if (!target) return null
      // Keeps the photos as picked, not their paths in the project, because `isOwn` compares
      // against the slots. The next video then goes into this same folder.
      setProject({ folder: target, photos })
      // From here on the project's own files are used, so the upload does not depend on where the
      // photos were picked.
      const [start, end] = photosOf(target)
      // The first photo alone decides the shape: 1080 by 1920 gives 9:16, 1920 by 1080 gives 16:9,
      // and a square one also gives 16:9 because the comparison is strict.
      const { width, height } = await platform().codec.size(start!)
      const last = isDouble ? end : null
      // The names have to match between the uploads and the steps: `image.png` is referred to as
      // `image`, and `image2.png` as `image2`. With no last photo, spreading null adds neither
      // entry.
      const job = await runTrackedJob('imageAnimate', {
        project: target,
        extension: 'mp4',
        uploads: { 'image.png': start!, ...(last && { 'image2.png': last }) },
        steps: buildVeoJobInputs(
          prompt,
          { ratio: width < height ? '9:16' : '16:9' },
          { firstFrame: 'image', ...(last && { lastFrame: 'image2' }) },
        ),
      })
      return { job }
    })
  }
  const slot = (photo: string | null, number: 1 | 2) => ({
    photo,
    label: isDouble ? texts.photoNumber({ number }) : texts.yourPhotoTitle,
    onPick: () => void pick(number),
  })
  // Without a first photo, or with a prompt of nothing but spaces, `onGenerate` is undefined. The
  // prompt itself is sent untrimmed.
  return (
    <PortraitPage
      name="picture_motion"
      kind="imageAnimate"
      run={run}
      placeholder={enterTextForMotion}
      example="assets/motion/videos/hero_picture.mp4"
      stage={
        results.length
          ? { shape: first, content: <ResultPages {...{ paths: results, index }} onChange={setIndex} /> }
          : undefined
      }
      options={
        <div className={styles.options}>
          <div className={styles.modes}>
            {[false, true].map((double) => (
              <button
                key={`${double}`}
                type="button"
                aria-pressed={double === isDouble}
                onClick={() => {
                  setDouble(double)
                  // Going back to one photo empties the second slot, so it cannot slip into a
                  // project created later; going to two leaves the photos as they are.
                  if (!double) setPhotos([first, null])
                }}
              >
                <KitText>{double ? texts.twoPhotos : texts.onePhoto}</KitText>
              </button>
            ))}
          </div>
          <TextField multiline value={prompt} onChange={setPrompt} placeholder={`${enterTextForMotion}…`} />
        </div>
      }
      photos={isDouble ? [slot(first, 1), slot(second, 2)] : [slot(first, 1)]}
      onGenerate={first && prompt.trim() ? () => generate(first) : undefined}
    />
  )
}
