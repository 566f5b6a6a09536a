/*
 * Lets a person pick a photo, choose a camera movement and have a video made from the two. The
 * outer component holds the opened project folder, the inner one the photo, the movement and what
 * this visit has made. A press on generate first looks for a video already made from the same
 * pair, then for a project that can be used again, and only then creates a new one and runs a job
 * in it. The shown result belongs to the frame and is handed down, so picking a photo or opening a
 * folder changes it there too.
 */
import { useEffect, useRef, useState } from 'react'
import { platform } from '@/app/environment'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { chooseProject } from '@/generate/chooseProject'
import { PortraitFrame } from '@/generate/PortraitFrame'
import { PortraitPage } from '@/generate/PortraitPage'
import { type ShownResult, usePortraitRun } from '@/generate/usePortraitRun'
import styles from '@/gui_parallax/ParallaxPage.module.css'
import { parallaxTypes } from '@/gui_parallax/parallaxTypes'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { runTrackedJob } from '@/jobs/runJob'
import { useTexts } from '@/l10n/useTexts'
import { getImage } from '@/media/pick/mediaPicker'
import { createPhotoProject } from '@/media/projects/inputProject'
import { photoOfResult, projectOf, projectResults, sourceOf } from '@/projects/projectFolder'

/** Films a photo as if it had depth, along one of several ways of the camera. */
export function ParallaxPage({ projectDir }: { projectDir?: string }) {
  const { parallax } = useTexts('common')
  // The prop counts only when the page is mounted; a later projectDir does not reach a page that
  // is already there. The inner component has the folder as its key, so another folder starts it
  // afresh, with nothing picked or remembered from before.
  const [folder, setFolder] = useState(projectDir ?? null)
  const choose = async () => {
    const chosen = await chooseProject('parallax')
    // A choice that was given up leaves the open folder as it is.
    if (chosen) setFolder(chosen)
  }
  return (
    <PortraitFrame title={parallax} feature="parallax" onProjects={() => void choose()}>
      {(shown) => <Parallax key={folder} shown={shown} folder={folder} />}
    </PortraitFrame>
  )
}

function Parallax({ shown, folder }: { shown: ShownResult; folder: string | null }) {
  const common = useTexts('common')
  const texts = useTexts('homepage')
  const [type, setType] = useState<(typeof parallaxTypes)[number]>(parallaxTypes[0])
  const [picked, setPicked] = useState(folder && sourceOf(folder))
  /** What was made in this visit, by the photo and the way of the camera: the same again costs nothing. */
  const made = useRef(new Map<string, string>())
  /** The newest project of this visit, with the photo that it was made from. */
  const [begun, setBegun] = useState<{ source: string; project: string } | null>(null)
  // The project begun in this visit goes before the one that the photo's path belongs to, but only
  // for the same photo. Before anything is begun the left side is undefined, which equals neither
  // a path nor null, so begun is not read while it is null.
  const projectWith = (source: string | null) => (begun?.source === source ? begun.project : projectOf(source))
  useEffect(() => {
    logScreenView('plx_init')
    // An opened folder shows the last of its videos; one without videos, or no folder at all,
    // clears what was shown.
    shown.value = folder ? (projectResults(folder, ['video']).at(-1) ?? null) : null
  }, [folder, shown])
  const run = usePortraitRun('parallax', null, shown, { project: projectWith(picked), photos: [picked] })
  // A result of an earlier visit brings its photo along.
  const photo = picked ?? photoOfResult(run.result)

  const pick = async () => {
    logAnalyticsEvent('plx_img_pick')
    const next = await getImage()
    // Giving up the picker keeps both the photo and the result.
    if (!next) return
    // The stage draws the photo only while there is no result, so the old one has to go.
    shown.value = null
    setPicked(next)
  }
  const generate = (source: string) => {
    // Taken at the press: the key, the job and the log entries keep to one movement even if
    // another is chosen while the job runs.
    const { clip } = type
    const parameters = { parallax_type: clip }
    logAnalyticsEvent('plx_proc_gen', parameters)
    void run.start(async () => {
      const reused = made.current.get(`${clip} ${source}`)
      // A video that has been deleted since is made again.
      if (reused && platform().files.has(reused)) return { reused }
      const known = projectWith(source)
      // Each video has a project of its own. A try that came to nothing leaves its project to the next one.
      const isFree = known && sourceOf(known) && !projectResults(known, ['video']).length
      // A project is taken up again only if it still has its source photo and holds no video.
      const project = isFree ? known : await createPhotoProject({ feature: 'parallax' }, [source])
      if (!project) return null
      // Noted before the job runs, so that a failed or cancelled try can still be found by
      // projectWith.
      setBegun({ source, project })
      const job = await runTrackedJob('parallax', {
        project,
        extension: 'mp4',
        uploads: { 'image.png': sourceOf(project)! },
        parameters: { motion_type: clip },
      })
      return {
        job,
        // Only a finished video is remembered; a try that ends earlier leaves nothing to reuse.
        onFinished: async (result) => {
          made.current.set(`${clip} ${source}`, result)
          logAnalyticsEvent('plx_proc_done', parameters)
        },
      }
    })
  }
  return (
    <PortraitPage
      name="parallax"
      kind="parallax"
      run={run}
      placeholder={common.parallax}
      // What is picked takes the place of the example.
      stage={
        photo && !run.result
          ? { shape: photo, content: <MediaImage key={photo} src={photo} fit="contain" width="100%" height="100%" /> }
          : undefined
      }
      example={`packages/gui_parallax/assets/parallax/videos/${type.clip}.mp4`}
      options={
        <fieldset className={styles.types} aria-label={texts.chooseCameraMovement}>
          {parallaxTypes.map((one) => (
            <button
              key={one.name}
              type="button"
              id={`parallax_selection_button_${one.name}`}
              aria-pressed={one === type}
              aria-label={texts[one.label]}
              className={styles.type}
              onClick={() => setType(one)}
            >
              <AppIcon icon={one.icon} size={24} label="" />
            </button>
          ))}
        </fieldset>
      }
      photos={[{ photo, label: common.yourPhotoTitle, onPick: () => void pick() }]}
      onGenerate={photo ? () => generate(photo) : undefined}
    />
  )
}
