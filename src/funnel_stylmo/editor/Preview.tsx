/*
 * Shows the photo or a look tried on it, and lets the person move between the tries. The model
 * decides what shows: its `picture` is a path, or null while the look is still being made, and
 * then the job feed is searched for the job behind it. Arrows and dots only ask the model to move
 * `kept.at`, where -1 is the photo and 0 the first try.
 */
import type { CSSProperties } from 'react'
import styles from '@/funnel_stylmo/editor/editor.module.css'
import type { TryOnEditorModel } from '@/funnel_stylmo/editor/TryOnEditorModel'
import { tryOnIcon } from '@/funnel_stylmo/views'
import { JobCover } from '@/generate/JobCover'
import { usePictureSize } from '@/generate/pictureShape'
import { StandInNote } from '@/generate/StandInNote'
import type { JobFeed } from '@/generate/useJobFeed'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { Point } from '@/gui_widgets/images/panZoom'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { isSameResult } from '@/jobs/paths'
import { useTexts } from '@/l10n/useTexts'
import { Thumbnail } from '@/media/views/Thumbnail'

interface PreviewProps {
  model: TryOnEditorModel
  feed: JobFeed
  onChangePhoto: () => void
  /** Where nails are worn: told the place of a tap, in shares of the photo. */
  onTapNail?: (at: Point) => void
}

/** The photo with what is tried on, and the way through all tries. */
export function Preview({ model, feed, onChangePhoto, onTapNail }: PreviewProps) {
  const texts = useTexts('stylmo')
  const { undo, redo, pleaseWait, yourResult } = useTexts('common')
  const { shownTry, picture } = model
  const size = usePictureSize(model.photo)
  // Width over height, so a photo of 1200 by 1600 gives 0.75. The same value holds the card's
  // place until the size is known.
  const shape = { '--shape': size ? size.width / size.height : 0.75 } as CSSProperties
  // A try and its job are matched by the path the result goes to. Failed jobs are searched too, so
  // that their cover can stand where the picture would have been. Where no job is found, the ring
  // shows instead.
  const job =
    shownTry &&
    [...feed.running, ...feed.failed].find(({ outputPath }) => isSameResult(outputPath, model.pathOf(shownTry)))
  return (
    <div className={styles.main}>
      <div className={styles.card} style={shape}>
        {picture ? (
          <MediaImage key={picture} src={picture} fit="contain" width="100%" height="100%" label={yourResult} />
        ) : job ? (
          <JobCover job={job} photo={model.photo} />
        ) : (
          <ProgressRing label={pleaseWait} />
        )}
        {picture && onTapNail && (
          <button
            type="button"
            className={styles.nails}
            aria-label={texts.tapNails}
            onClick={({ currentTarget, clientX, clientY, detail }) => {
              // Shares do not depend on how large the photo is drawn: a tap at 300 in a box that
              // starts at 100 and is 400 wide gives an x of 0.5. `detail` counts the presses and
              // is 0 for a click made with the keyboard.
              const { left, top, width, height } = currentTarget.getBoundingClientRect()
              // A key names no place.
              if (detail) onTapNail({ x: (clientX - left) / width, y: (clientY - top) / height })
            }}
          />
        )}
        {picture && shownTry && (
          <>
            <StandInNote path={picture} />
            <ul className={styles.chips}>
              {shownTry.operations.map(({ area, itemId, name }) => (
                <li key={`${area} ${itemId}`} className={styles.worn}>
                  {name}
                </li>
              ))}
            </ul>
          </>
        )}
        {!model.kept.tries.length && <p className={styles.hint}>{texts.pickStyleBelow}</p>}
        <button type="button" className={styles.change} onClick={onChangePhoto}>
          <span>
            <Thumbnail src={model.photo} />
          </span>
          {texts.yourPhoto}
        </button>
        {model.kept.tries.length > 0 && (
          <div className={job?.status === 'failed' ? styles.belowMessage : undefined}>
            <StepButton by={-1} label={undo} model={model} />
            <StepButton by={1} label={redo} model={model} />
          </div>
        )}
      </div>
    </div>
  )
}

/**
 * `canStep` switches the button off at both ends: backwards at the photo, forwards at the last
 * try.
 */
const StepButton = ({ by, label, model }: { by: -1 | 1; label: string; model: TryOnEditorModel }) => (
  <button
    type="button"
    className={`${styles.arrow} ${by < 0 ? styles.earlier : styles.later}`}
    aria-label={label}
    title={label}
    disabled={!model.canStep(by)}
    onClick={() => model.step(by)}
  >
    <AppIcon icon={tryOnIcon(by < 0 ? 'chevron_left' : 'chevron_right')} size={16} directional label="" />
  </button>
)

/** One dot for the photo, and one for each try. */
export function HistoryDots({ model }: { model: TryOnEditorModel }) {
  const { positionOfTotal } = useTexts('stylmo')
  const { tries, at } = model.kept
  if (!tries.length) return null
  // The photo takes a place of its own, so three tries make four places.
  const total = tries.length + 1
  // `at` is -1 for the photo while people count from 1, hence the 2: with three tries and `at` 0,
  // the text reads 2 of 4. The dots count from 0, so dot 0 calls `showTry(-1)` and brings back the
  // photo. Above ten places only the text is left.
  return (
    <div className={styles.steps}>
      {positionOfTotal({ current: at + 2, total })}
      {total <= 10 &&
        Array.from({ length: total }, (_, index) => (
          <button
            key={index}
            type="button"
            className={styles.dot}
            aria-current={index === at + 1 || undefined}
            aria-label={positionOfTotal({ current: index + 1, total })}
            onClick={() => model.showTry(index - 1)}
          />
        ))}
    </div>
  )
}
