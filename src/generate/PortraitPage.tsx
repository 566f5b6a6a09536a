import type { CSSProperties, ReactNode } from 'react'
import { platform } from '@/app/environment'
import type { JobKind } from '@/app/jobKind'
import { GenerateButton } from '@/generate/GenerateButton'
import { JobCover } from '@/generate/JobCover'
import styles from '@/generate/PortraitPage.module.css'
import { usePictureSize } from '@/generate/pictureShape'
import { StandInNote } from '@/generate/StandInNote'
import type { PortraitRun } from '@/generate/usePortraitRun'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

export interface PhotoSlot {
  photo: string | null
  label: string
  onPick: () => void
}

/** Width by height of a preview without a picture. */
const emptyShape = 0.85

interface PortraitPageProps {
  /** The page's own word in the ids of its parts, such as "age_changer". */
  name: string
  kind: JobKind
  run: PortraitRun
  /** What the empty preview says, and a clip that shows what the page does. */
  placeholder: string
  example?: string
  /** In place of the result, with the picture that gives the preview its shape. */
  stage?: { content: ReactNode; shape: string | null }
  /** What a person chooses besides the photos. */
  options?: ReactNode
  photos: readonly PhotoSlot[]
  generateLabel?: string
  /** Absent while something is missing. */
  onGenerate?: () => void
}

/** A page that makes a picture out of photos: the result on top, below it what goes in. Wide pages put them side by side. */
export function PortraitPage(props: PortraitPageProps) {
  const { name, kind, run, stage, options, photos, generateLabel, onGenerate } = props
  const size = usePictureSize(stage ? stage.shape : run.result)
  const shape = { '--shape': size ? size.width / size.height : emptyShape } as CSSProperties
  const waiting = run.running ?? run.failed
  return (
    <div className={styles.page}>
      <div className={styles.columns}>
        <div className={styles.stage}>
          <div className={styles.preview} style={shape}>
            {stage ? stage.content : <Result {...props} />}
            {waiting && (
              <div className={styles.waiting}>
                <JobCover job={waiting} />
              </div>
            )}
          </div>
        </div>
        <div className={styles.inputs}>
          {options}
          <span className={styles.connector} />
          <div className={styles.photos}>
            {photos.map((photo, index) => (
              <PhotoButton key={index} {...photo} id={photoId(name, index)} />
            ))}
          </div>
          <div className={styles.generate}>
            <GenerateButton
              id={`${name}_generate_button`}
              order={{ kind }}
              label={generateLabel}
              busy={run.starting || run.running !== undefined}
              onClick={onGenerate}
            />
          </div>
        </div>
      </div>
    </div>
  )
}

/** The result, or before there is one an example of what it will be. */
function Result({ run: { result }, name, placeholder, example, photos }: PortraitPageProps) {
  const { yourResult } = useTexts('common')
  const missing = photos.findIndex(({ photo }) => !photo)
  if (result)
    return (
      <>
        <MediaImage key={result} src={result} fit="contain" width="100%" height="100%" label={yourResult} />
        <StandInNote path={result} />
      </>
    )
  return (
    <>
      {example && platform().files.bundled(example) && (
        <span className={styles.example}>
          <MediaImage src={example} fit="cover" width="100%" height="100%" muted looping />
        </span>
      )}
      <KitText className={styles.placeholder} maxLines={4}>
        {placeholder}
      </KitText>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: its button has a name, and only gets a larger place */}
      {missing >= 0 && <label className={styles.pick} htmlFor={photoId(name, missing)} />}
    </>
  )
}

const photoId = (name: string, index: number) => `${name}_photo_${index + 1}`

const PhotoButton = ({ photo, label, onPick, id }: PhotoSlot & { id: string }) => (
  <button type="button" id={id} className={styles.photo} aria-label={label} onClick={onPick}>
    <span className={`${styles.frame} ${photo ? styles.filled : ''}`}>
      {photo ? (
        <MediaImage key={photo} src={photo} fit="cover" width="100%" height="100%" />
      ) : (
        <AppIcon icon="plus" size={24} label="" />
      )}
    </span>
    <KitText maxLines={2} align="center" className={styles.label}>
      {label}
    </KitText>
  </button>
)
