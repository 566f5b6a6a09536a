/*
 * Building blocks for the try-on pages: a frame around header, body and footer, a header with a
 * back button and the credit chip, and a card for one style entry. A page hands its header and
 * footer to the frame as nodes, so the frame knows nothing about either. The components keep no
 * state of their own; what is selected and what a tap does come in through props, except that the
 * header leaves the page by itself when it gets no `onBack`.
 */
import '@fontsource/chivo/latin-900.css'
import '@fontsource/chivo/latin-ext-900.css'
import '@fontsource/chivo/vietnamese-900.css'
import type { ReactNode } from 'react'
import { navigator } from '@/app/routing/navigator'
import styles from '@/funnel_stylmo/funnel.module.css'
import { entryName, type StyleEntry } from '@/funnel_stylmo/looks/look'
import { CreditChip } from '@/gui_widgets/bars/CreditChip'
import { KitText } from '@/gui_widgets/controls/KitText'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'

/** The icons of the style try-on. */
export const tryOnIcon = (name: string): SvgAssetRef => ({ path: `assets/icons/${name}.svg`, package: 'funnel_stylmo' })

interface TryOnPageProps {
  header: ReactNode
  /** Stays below what scrolls. */
  footer?: ReactNode
  /** Off for pages whose parts scroll by themselves. */
  scrolls?: boolean
  /**
   * With `scrolls` off these stand directly between header and footer, without the body wrapper.
   */
  children: ReactNode
}

/** The frame of every page of the try-on. */
export const TryOnPageFrame = ({ header, footer, scrolls = true, children }: TryOnPageProps) => (
  <div className={styles.page}>
    <div className={styles.risen}>
      {header}
      {scrolls ? <div className={styles.body}>{children}</div> : children}
      {footer && <footer className={styles.footer}>{footer}</footer>}
    </div>
  </div>
)

interface TryOnHeaderProps {
  /**
   * Left out or empty, an empty span takes its place, so the header still has three children.
   */
  title?: string
  icon?: 'chevron_left' | 'close' | 'nav_home'
  /** Leaves the page by default. */
  onBack?: () => void
}

export function TryOnHeader({ title, icon = 'chevron_left', onBack }: TryOnHeaderProps) {
  const { back, dismiss, home } = useTexts('common')
  // Each icon has its own spoken label, so an icon added to the props needs an entry here too.
  const label = { chevron_left: back, close: dismiss, nav_home: home }[icon]
  return (
    <header className={styles.header}>
      <button
        type="button"
        className={styles.round}
        aria-label={label}
        title={label}
        onClick={onBack ?? (() => void navigator().leave())}
      >
        <AppIcon icon={tryOnIcon(icon)} size={18} directional={icon === 'chevron_left'} label="" />
      </button>
      {title ? (
        <h1>
          <KitText maxLines={2}>{title}</KitText>
        </h1>
      ) : (
        <span />
      )}
      <CreditChip />
    </header>
  )
}

interface EntryCardProps {
  entry: StyleEntry
  /**
   * Left undefined, `aria-pressed` is omitted and the card is a plain button; `false` makes it an
   * unpressed toggle.
   */
  selected?: boolean
  onTap: () => void
}

export const EntryCard = ({ entry, selected, onTap }: EntryCardProps) => (
  <button type="button" className={styles.entry} aria-pressed={selected} onClick={onTap}>
    <span className={styles.picture}>
      <MediaImage src={entry.item.filePath} fit="cover" width="100%" height="100%" />
    </span>
    <span className={styles.name}>{entryName(entry)}</span>
  </button>
)
