import { type ReactNode, useEffect } from 'react'
import type { FeatureKind } from '@/app/features'
import { usePortraitLayout } from '@/app/screen'
import { InitAppBar, type InitAppBarProps } from '@/gui_widgets/bars/InitAppBar'
import { ResultAppBar, type ResultAppBarProps } from '@/gui_widgets/bars/ResultAppBar'
import styles from '@/gui_widgets/bars/scaffolds.module.css'
import { useHideOnScroll } from '@/gui_widgets/bars/useHideOnScroll'
import type { ValueNotifier } from '@/platform/notifier'

interface TopLevelPageScaffoldProps extends Omit<InitAppBarProps, 'visible' | 'compact'> {
  /** The page, in both layouts unless `landscape` is given. */
  children: ReactNode
  landscape?: ReactNode
  /** The bar leaves while the page is scrolled down. Default true. */
  hideOnScroll?: boolean
  /** Off for pages whose parts scroll by themselves. */
  scrolls?: boolean
  /** Shows or hides the bar once; set to null again when it has acted. */
  barRequest?: ValueNotifier<boolean | null>
}

/** Frame of the pages that people browse: the app's own bar above a page that scrolls beneath it. */
export function TopLevelPageScaffold({
  children,
  landscape,
  hideOnScroll = true,
  scrolls = true,
  barRequest,
  ...bar
}: TopLevelPageScaffoldProps) {
  const portrait = usePortraitLayout()
  const { visible, setVisible, onScrollCapture } = useHideOnScroll(hideOnScroll && portrait)
  useEffect(() => {
    const act = () => {
      if (!barRequest || barRequest.value === null) return
      setVisible(barRequest.value)
      barRequest.value = null
    }
    act()
    return barRequest?.listen(act)
  }, [barRequest, setVisible])

  const body = `${styles.body} ${scrolls ? '' : styles.own}`
  if (!portrait)
    return (
      <div className={styles.page}>
        <InitAppBar {...bar} />
        <div className={body}>{landscape ?? children}</div>
      </div>
    )
  return (
    <div className={styles.page} onScrollCapture={onScrollCapture}>
      <div className={styles.overlaid}>
        <InitAppBar {...bar} visible={visible} />
      </div>
      <div className={`${body} ${styles.beneath}`}>{children}</div>
    </div>
  )
}

interface FeaturePageScaffoldProps extends Omit<ResultAppBarProps, 'inner'> {
  children: ReactNode
  landscape?: ReactNode
  /** Stands beside the page on wide screens. */
  sidePanel?: ReactNode
  /** Lets the wide bar lead to other features. */
  feature?: FeatureKind
  /** A soft light behind the page. */
  backdrop?: boolean
  scrolls?: boolean
}

/** Frame of a feature's page: the result bar above the page, and on wide screens the app's own bar and a side panel. */
export function FeaturePageScaffold({
  children,
  landscape,
  sidePanel,
  feature,
  backdrop,
  scrolls = true,
  ...bar
}: FeaturePageScaffoldProps) {
  const portrait = usePortraitLayout()
  const body = `${styles.body} ${scrolls ? '' : styles.own}`
  if (portrait)
    return (
      <div className={styles.page}>
        {backdrop && <PageBackdrop />}
        <ResultAppBar {...bar} />
        <div className={body}>{children}</div>
      </div>
    )
  return (
    <div className={styles.page}>
      <InitAppBar feature={feature} title={(feature && bar.title) || undefined} home isAbove />
      <div className={styles.row}>
        {sidePanel && <aside className={styles.side}>{sidePanel}</aside>}
        <div className={styles.main}>
          {backdrop && <PageBackdrop />}
          <ResultAppBar {...bar} inner />
          <div className={body}>{landscape ?? children}</div>
        </div>
      </div>
    </div>
  )
}

/** A soft light in the accent colour, behind a page's content. */
export const PageBackdrop = () => <span className={styles.backdrop} />
