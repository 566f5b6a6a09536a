/*
 * Shows the photos of one batch as tiles and keeps them current while their pictures are made. The
 * page holds no results of its own: it reads them from the projects by the batch id, and each call
 * of `redraw` makes it read again, be it for a job event, a finished job or a retry. The footer
 * saves or shares what is there so far, while a tile without a picture shows progress or why it
 * has none.
 */
import { useCallback, useEffect, useMemo, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { pushPage } from '@/app/routing/pages'
import { type BatchTile, readBatch, sendAgain } from '@/funnel_stylmo/batch/batch'
import styles from '@/funnel_stylmo/batch/batch.module.css'
import { wearingKinds } from '@/funnel_stylmo/editor/EditorPage'
import funnel from '@/funnel_stylmo/funnel.module.css'
import { openTryOnHome } from '@/funnel_stylmo/navigation'
import { TryOnHeader, TryOnPageFrame, tryOnIcon } from '@/funnel_stylmo/views'
import { useJobFeed } from '@/generate/useJobFeed'
import { useLatest } from '@/gui_widgets/animated/onScreen'
import { Button } from '@/gui_widgets/controls/Button'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { backgroundJobs } from '@/jobs/backgroundJobs'
import { jobFailureText } from '@/jobs/jobFailure'
import { type LateResult, lateResult } from '@/jobs/lateResults'
import { isSameResult } from '@/jobs/paths'
import { useTexts } from '@/l10n/useTexts'
import { saveMedia, shareMedia } from '@/media/pick/saveMedia'
import { Thumbnail } from '@/media/views/Thumbnail'
import { sourcePhotoPath } from '@/projects/projectFolder'

type Tile = BatchTile & { readonly late: LateResult }

/**
 * Promise.all keeps the order of readBatch whichever lookup ends first, so the tiles don't change
 * places between two reads.
 */
const readTiles = async (batch: string): Promise<Tile[]> =>
  Promise.all((await readBatch(batch)).map(async (tile) => ({ ...tile, late: await lateResult(tile.output) })))

/** The photos that got a look together: what is there, and what is still on its way. One may leave and come back. */
export function BatchResultPage({ batch }: { batch: string }) {
  const texts = useTexts('homepage')
  const { home } = useTexts('common')
  const [changes, setChanges] = useState(0)
  // Counts up instead of setting a flag, so that each call changes the state and leads to a new
  // read. It must stay the same function between renders, because the effect that listens to the
  // jobs depends on it and would otherwise subscribe anew each time.
  const redraw = useCallback(() => setChanges((count) => count + 1), [])
  useEffect(() => logScreenView('sty_batch'), [])
  useEffect(() => backgroundJobs().listen(redraw), [redraw])
  const tiles = useLoaded(() => readTiles(batch), [batch], { again: changes })
  const latest = useLatest(tiles)
  // The jobs of this page lie in several projects.
  const started = useMemo(
    () => ({
      // A job belongs to this page if it writes to the output path of one of the tiles. The tiles
      // are read through the `latest` ref, so this object can stay the same while they change.
      // Before they are loaded, no job belongs.
      has: (id: string) =>
        latest.current?.some(({ output }) => isSameResult(output, backgroundJobs().job(id)?.outputPath ?? '')) ?? false,
    }),
    [latest],
  )
  useJobFeed(wearingKinds, { started, isFree: false, onFinished: redraw })

  // Maps and filters in one step: a picture that is there adds its path, the empty array adds
  // nothing. With 3 of 5 pictures there, the counter reads 3/5 and both buttons act on those 3.
  const finished = (tiles ?? []).flatMap(({ late }) => (late.state === 'there' ? late.path : []))
  // One tile is enough for the names, since startBatch writes the same operations into each
  // project.
  const names = tiles?.[0]?.tries[0]?.operations ?? []
  const shareAll = () => {
    logAnalyticsEvent('sty_result_share', { source: 'batch_all' })
    void shareMedia('stylmo', finished)
  }
  return (
    <TryOnPageFrame
      header={<TryOnHeader title={texts.batchResult} icon="close" onBack={openTryOnHome} />}
      footer={
        <>
          <div className={styles.both}>
            <Button kind="filled" disabled={!finished.length} onClick={() => void saveMedia('stylmo', finished)}>
              {texts.saveAll}
            </Button>
            <Button kind="outlined" disabled={!finished.length} onClick={shareAll}>
              {texts.shareAll}
            </Button>
          </div>
          <div className={styles.both}>
            <Button kind="text" onClick={openTryOnHome}>
              {home}
            </Button>
          </div>
        </>
      }
    >
      <div className={funnel.column}>
        {tiles && (
          <ul className={styles.chips}>
            {names.map(({ itemId, area, name }) => (
              <li key={`${area} ${itemId}`} className={styles.chip}>
                {name}
              </li>
            ))}
            <li className={`${styles.chip} ${styles.count}`}>{`${finished.length}/${tiles.length}`}</li>
          </ul>
        )}
        <div className={styles.tiles}>
          {tiles?.map((tile) => (
            <ResultTile key={tile.folder} tile={tile} onChange={redraw} />
          ))}
        </div>
      </div>
    </TryOnPageFrame>
  )
}

function ResultTile({ tile, onChange }: { tile: Tile; onChange: () => void }) {
  const { share, tryAgain, pleaseWait, edit } = useTexts('common')
  const { late, folder } = tile
  const photo = sourcePhotoPath(folder)
  // Returning here narrows `late`: everything below deals with a picture that is not there yet or
  // did not come.
  if (late.state === 'there')
    return (
      <div className={styles.tile}>
        <button
          type="button"
          aria-label={edit}
          onClick={() => void pushPage('page_stylmo_editor', { projectDir: folder })}
        >
          <Thumbnail src={late.path} size="large" />
        </button>
        <span className={styles.before}>
          <Thumbnail src={photo} />
        </span>
        <button
          type="button"
          className={styles.share}
          aria-label={share}
          onClick={() => {
            logAnalyticsEvent('sty_result_share', { source: 'batch_tile' })
            void shareMedia('stylmo', late.path)
          }}
        >
          <span>
            <AppIcon icon={tryOnIcon('share')} size={16} label="" />
          </span>
        </button>
      </div>
    )
  const again = () =>
    void runWithBusyIndicator(async () => {
      // An unfetched result still has its job, so that job is asked again instead of sending the
      // photo a second time.
      if (late.state === 'unfetched') await backgroundJobs().fetchAgain(late.job.id)
      else {
        // sendAgain reuses the result name and so the output path of the old job. That job is
        // dropped first, and waited for, so that the two are not tracked for one path at the same
        // time.
        if (late.job) await backgroundJobs().stopTrackingJob(late.job.id)
        // Not awaited, because submissions run one after the other and the busy indicator would
        // stay up for all those ahead in the queue. The tile is read again once this has been
        // sent, in addition to the redraw just below.
        void sendAgain(tile).then(onChange)
      }
      onChange()
    })
  return (
    <div className={styles.tile}>
      <span className={styles.photo}>
        <Thumbnail src={photo} />
      </span>
      <span className={styles.veil} />
      {late.state === 'coming' ? (
        <ProgressRing size={32} share={late.job?.progress} label={pleaseWait} />
      ) : (
        <div className={styles.state}>
          {late.job && <p>{jobFailureText(late.job)}</p>}
          {/* What a photo doesn't show it won't show the next time. */}
          {late.job?.errorStatus !== 422 && (
            <Button size="small" kind="outlined" onClick={again}>
              {tryAgain}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
