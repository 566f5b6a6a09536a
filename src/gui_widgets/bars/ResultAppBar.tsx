import { useEffect, useState } from 'react'
import { logAnalyticsEvent } from '@/app/logging/analytics'
import { navigator } from '@/app/routing/navigator'
import { barServices } from '@/gui_widgets/bars/barServices'
import styles from '@/gui_widgets/bars/ResultAppBar.module.css'
import {
  canHandOn,
  downloadResult,
  type ResultMedia,
  redoResult,
  type StepHistory,
  shareResult,
  undoResult,
} from '@/gui_widgets/bars/resultActions'
import { Button } from '@/gui_widgets/controls/Button'
import { IconButton } from '@/gui_widgets/controls/IconButton'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { IconSource } from '@/gui_widgets/images/svgAsset'
import { busyState } from '@/gui_widgets/popups/runWithBusyIndicator'
import { useLoaded } from '@/gui_widgets/useLoaded'
import { useTexts } from '@/l10n/useTexts'
import { useValue, type Value, ValueNotifier } from '@/platform/notifier'

export interface ResultAppBarProps {
  title?: string | null
  /** Only heard, where there is no room for it. */
  titleUnseen?: boolean
  /** A house by default: results lead home. */
  backIcon?: IconSource
  /** Closes the page by default. */
  onBack?: () => void
  /** What download and share hand on; without it there are no such buttons. */
  media?: ResultMedia
  /** Where undo and redo look, the first one that can step; without any there are no such buttons. */
  histories?: readonly StepHistory[]
  /** Shows the picture as it was while the button is held. */
  compare?: { available: boolean; show: () => void; hide: () => void }
  /** Opens the feature's projects. */
  onProjects?: () => void
  /** Whether there are any; a function is asked once. */
  hasProjects?: boolean | (() => Promise<boolean>)
  /** Makes a file of what is edited, where that takes choices and time. */
  onExport?: () => void
  /** How much of the file is written, from 0 to 1; null while none is. */
  exported?: Value<number | null>
  /** Tells more about what the page shows. */
  onInfo?: () => void
  /** Stands below the app's own bar. */
  inner?: boolean
}

/** Top bar of every page that shows something made or edited. */
export function ResultAppBar(props: ResultAppBarProps) {
  const {
    title,
    titleUnseen,
    backIcon = 'home',
    onBack,
    media,
    histories,
    compare,
    onProjects,
    onExport,
    onInfo,
    inner,
  } = props
  const texts = useTexts('common')
  const { busy } = useValue(busyState())
  const hasProjects = useAnswer(props.hasProjects ?? true)
  useChanges(histories)
  const still = busy || !media || !canHandOn(media)
  const { path, onReported } = media ?? {}
  return (
    <header className={`${styles.bar} ${inner ? styles.inner : ''}`}>
      <IconButton
        icon={backIcon}
        label={backIcon === 'home' ? undefined : texts.back}
        size={40}
        directional
        disabled={busy}
        onClick={onBack ?? (() => void navigator().leave())}
      />
      {title ? (
        <h1 className={styles.title}>
          {titleUnseen ? (
            <span className="unseen">{title}</span>
          ) : (
            <KitText mode="fit" minSize={13}>
              {title}
            </KitText>
          )}
        </h1>
      ) : (
        <span className={styles.title} />
      )}
      {onProjects && (
        <IconButton icon="folder" size={40} disabled={busy || !hasProjects} onClick={() => onProjects()} />
      )}
      {histories && (
        <>
          <IconButton
            icon="back"
            size={40}
            disabled={!histories.some((one) => one.canStepBack())}
            onClick={() => void undoResult(histories)}
          />
          <IconButton
            icon="forward"
            size={40}
            disabled={!histories.some((one) => one.canStepForward())}
            onClick={() => void redoResult(histories)}
          />
        </>
      )}
      {compare && <CompareButton {...compare} />}
      {media && (
        <>
          <span className={styles.paid}>
            <IconButton icon="save" size={40} disabled={still} onClick={() => void downloadResult(media)} />
            <Price of={media.price} />
          </span>
          <span className={styles.paid}>
            <IconButton icon="share" size={40} disabled={still} onClick={() => void shareResult(media)} />
            <Price of={media.price} />
          </span>
        </>
      )}
      {onExport && <ExportButton onExport={onExport} exported={props.exported} />}
      {onInfo && <IconButton icon="info" label={texts.hint} size={40} onClick={onInfo} />}
      {path && onReported && (
        <IconButton
          icon="report"
          size={40}
          onClick={() => void barServices().reportMedia(path, onReported === 'close' ? undefined : onReported)}
        />
      )}
    </header>
  )
}

/** In credits: their sign keeps people from taking the number for a count. */
const Price = ({ of: price }: { of: number | undefined }) =>
  price ? (
    <span className={styles.price}>
      <AppIcon icon="lightning" size={10} label="" active />
      {price}
    </span>
  ) : null

const noneExported = new ValueNotifier<number | null>(null)

function ExportButton({
  onExport,
  exported = noneExported,
}: Required<Pick<ResultAppBarProps, 'onExport'>> & Pick<ResultAppBarProps, 'exported'>) {
  const texts = useTexts('editor')
  const { busy } = useValue(busyState())
  const share = useValue(exported)
  const percent = share === null ? null : `${Math.floor(share * 100)} %`
  return (
    <Button
      kind={percent ? 'quiet' : 'next'}
      size="small"
      disabled={busy}
      aria-label={percent ? `${texts.export}: ${percent}` : undefined}
      onClick={onExport}
    >
      {percent ?? texts.export}
    </Button>
  )
}

function CompareButton({ available, show, hide }: NonNullable<ResultAppBarProps['compare']>) {
  const press = () => {
    logAnalyticsEvent('appbar_diff_tap')
    show()
  }
  return (
    <IconButton
      icon="beforeAfter"
      size={40}
      disabled={!available}
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId)
        press()
      }}
      onPointerUp={hide}
      onPointerCancel={hide}
      onKeyDown={(event) => event.key === ' ' && !event.repeat && press()}
      onKeyUp={(event) => event.key === ' ' && hide()}
      onContextMenu={(event) => event.preventDefault()}
    />
  )
}

/** The answer of a question that may take a while: false until it is there. */
function useAnswer(question: boolean | (() => Promise<boolean>)): boolean {
  const answer = useLoaded(typeof question === 'boolean' ? null : question, [question])
  return typeof question === 'boolean' ? question : (answer ?? false)
}

const noHistories: readonly StepHistory[] = []

function useChanges(histories: readonly StepHistory[] = noHistories): void {
  const [, redraw] = useState(0)
  useEffect(() => {
    const stops = histories.map((one) => one.changes.listen(() => redraw((count) => count + 1)))
    return () => {
      for (const stop of stops) stop()
    }
  }, [histories])
}
