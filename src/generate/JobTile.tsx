/*
 * Shows a job whose result is not there yet, as progress with a way to cancel, or as a failure
 * with a way to retry. JobTile picks one of the two by the job's status. Both hand data, colours
 * and slots to a remote surface page that lays them out, while the buttons in the slots are built
 * here and act on the background jobs.
 */
import { jobKindByName } from '@/app/features'
import { mediaKindOf } from '@/app/storage/mediaKind'
import { usePriceText } from '@/credits/prices'
import { Button } from '@/gui_widgets/controls/Button'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { type Argb, contrastingInk, ensureContrast, withAlpha } from '@/gui_widgets/theme/color'
import type { AppPalette } from '@/gui_widgets/theme/palette'
import { useColorScheme } from '@/gui_widgets/theme/theme'
import { backgroundJobs, type JobRecord, pictureOfJob } from '@/jobs/backgroundJobs'
import { isWorthAnotherTry, jobFailureText } from '@/jobs/jobFailure'
import { useJobProgress } from '@/jobs/jobProgress'
import { isPaidFor } from '@/jobs/lateResults'
import { repeatJob } from '@/jobs/runJob'
import { useTexts } from '@/l10n/useTexts'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

export interface JobTileProps {
  job: JobRecord
  /** Width divided by height; a failure with 0 takes only the height that it needs. */
  aspectRatio?: number
  /** What the tile lies on without a card of its own: a dark picture, or the surface of a preview. */
  ground?: 'picture' | 'surface'
  /** In place of just giving the job up; null where the page has its own way out. */
  onCancel?: ((job: JobRecord) => void) | null
}

/** Stands in the place of a result that is still being made, or that did not come. */
export const JobTile = ({ job, aspectRatio = 1, ground, onCancel }: JobTileProps) =>
  job.status === 'failed' ? (
    <JobFailedTile job={job} aspectRatio={aspectRatio} />
  ) : (
    <JobPendingTile job={job} aspectRatio={aspectRatio} ground={ground} onCancel={onCancel} />
  )

const fillAlpha = 0.3
const white = 0xffffffff

/**
 * These fields are spread into the page's data, so their names are also the keys that the page
 * receives.
 */
interface TileColors {
  fill: Argb
  track: Argb
  percentColor: Argb
  messageColor: Argb
}

function pendingColors(colors: AppPalette, ground: JobTileProps['ground']): TileColors {
  // A fill of 0 has zero alpha and lets the ground show through.
  if (ground === 'picture') return { fill: 0, track: withAlpha(white, 0.25), percentColor: white, messageColor: white }
  if (ground === 'surface')
    return { fill: 0, track: colors.surface3, percentColor: colors.ink, messageColor: colors.ink }
  // Contrast has to be measured against the colour that is really seen, so the translucent accent
  // is first mixed with the background.
  const under = blend(colors.accent, colors.background, fillAlpha)
  return {
    fill: withAlpha(colors.accent, fillAlpha),
    track: colors.surface1,
    percentColor: contrastingInk(under),
    messageColor: ensureContrast(colors.ink, under),
  }
}

const giveUp = ({ id }: JobRecord) => void backgroundJobs().giveUpJob(id)

/**
 * The default applies only when onCancel is undefined; an explicit null stays null and leaves the
 * button out.
 */
function JobPendingTile({ job, aspectRatio, ground, onCancel = giveUp }: JobTileProps) {
  const texts = useTexts('io')
  const { cancel } = useTexts('common')
  const colors = useColorScheme()
  const { share: progress, late } = useJobProgress(job)
  // The wording follows the output first: a video job says so even if it has a picture. Only a job
  // with neither speaks of making a picture.
  const isVideo = mediaKindOf(job.outputPath) === 'video'
  const work = isVideo
    ? texts.workingOnYourVideo
    : pictureOfJob(job)
      ? texts.workingOnYourPhoto
      : texts.makingYourPicture
  return (
    <RemoteSurfaceView
      package="results"
      page="job_pending"
      data={{
        page: {
          aspectRatio,
          progress,
          percent: `${Math.trunc(progress * 100)}%`,
          message: late ? texts.aLittleLonger : work,
          ...pendingColors(colors, ground),
        },
      }}
      slots={{
        cancel: () =>
          onCancel && (
            <Button
              kind={ground === 'surface' ? 'outlined' : 'quiet'}
              size="small"
              icon="cancel"
              onClick={() => onCancel(job)}
            >
              {cancel}
            </Button>
          ),
      }}
    />
  )
}

/**
 * Dismissing stops the tracking of the job; trying again either fetches a paid result or repeats
 * the order, depending on the job.
 */
function JobFailedTile({ job, aspectRatio }: JobTileProps) {
  const texts = useTexts('common')
  const colors = useColorScheme()
  const dismiss = () => void backgroundJobs().stopTrackingJob(job.id)
  const makeAgain = () =>
    runWithBusyIndicator(async () => {
      // The failed job goes only after the repeat has gone through. If repeatJob throws, dismiss
      // is not reached and the tile stays for another try.
      await repeatJob(job)
      dismiss()
    })
  // What failed on this device is paid for and may be there: it is fetched, not made anew.
  const isPaid = isPaidFor(job)
  // Three outcomes: a paid job is fetched again, one with a stored wish that is worth another try
  // is made anew, and for the rest this is falsy and no button appears.
  const retry = isPaid ? () => backgroundJobs().fetchAgain(job.id) : job.wish && isWorthAnotherTry(job) && makeAgain
  // The wish's order is spread last, so its own fields win over the kind looked up by feature
  // name.
  const order = { kind: jobKindByName(job.featureName), ...job.wish?.order }
  // Hooks must run on every render, so a paid job passes null here instead of skipping the call.
  const price = usePriceText(isPaid ? null : order, job.wish?.useFreeRequest)
  return (
    <RemoteSurfaceView
      package="results"
      page="job_failed"
      data={{
        page: {
          aspectRatio,
          fill: colors.surface1,
          failed: jobFailureText(job),
          failedColor: colors.ink,
          dismiss: texts.dismiss,
          dismissColor: colors.inkMuted,
        },
      }}
      actions={{ dismiss }}
      slots={{
        errorIcon: () => <AppIcon icon="warning2" size={28} color="var(--warning)" label="" />,
        retry: () =>
          retry ? (
            <Button kind="outlined" size="small" icon="refresh" price={price} onClick={retry}>
              {texts.tryAgain}
            </Button>
          ) : null,
      }}
    />
  )
}

/** The colour of `top` at this opacity over an opaque ground. */
function blend(top: Argb, ground: Argb, alpha: number): Argb {
  // Mixes one 8-bit channel and shifts it back into place: 200 over 100 at 0.3 gives 60 + 70 =
  // 130. The mask also discards the sign bits that >> brings in.
  const channel = (shift: number) =>
    Math.round(((top >> shift) & 255) * alpha + ((ground >> shift) & 255) * (1 - alpha)) << shift
  // Bitwise operators yield signed 32-bit numbers, and full alpha sets the top bit; >>> 0 makes
  // the result a positive Argb again.
  return (0xff000000 | channel(16) | channel(8) | channel(0)) >>> 0
}
