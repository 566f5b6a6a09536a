import { type ReactNode, useState } from 'react'
import styles from '@/gui_widgets/animated/AppCarousel.module.css'
import { PageCarousel } from '@/gui_widgets/animated/PageCarousel'
import { WormDots } from '@/gui_widgets/animated/WormDots'
import { useTexts } from '@/l10n/useTexts'

export interface CarouselDots {
  size: number
  spacing: number
  color: string
  activeColor: string
  gap: number
}

interface AppCarouselProps {
  pages: readonly ReactNode[]
  height?: number
  radius?: number
  autoPlay?: boolean
  autoPlayMs?: number
  viewportFraction?: number
  /** What a tap on each page does; the overlay takes that of the page shown. */
  pageActions?: readonly ((() => void) | undefined)[]
  /** What each page leads to, where that is only seen. */
  pageNames?: readonly string[]
  /** The medium of each page: a video page stays until its video ends. */
  preload?: readonly string[]
  overlay?: ReactNode
  overlayPlace?: { left?: number; top?: number; right?: number; bottom?: number }
  overlayCursor?: string
  dots?: CarouselDots
}

/** A carousel whose pages can be tapped, with something laid over all of them and dots below. */
export function AppCarousel({
  pages,
  height = 200,
  radius = 0,
  autoPlay = true,
  autoPlayMs = 4000,
  viewportFraction = 1,
  pageActions = [],
  pageNames = [],
  preload,
  overlay,
  overlayPlace,
  overlayCursor = 'none',
  dots,
}: AppCarouselProps) {
  const texts = useTexts('common')
  const [index, setIndex] = useState(0)
  if (pages.length === 0) return null
  const action = pageActions[Math.min(index, pages.length - 1)]
  return (
    <div className={styles.column}>
      <div className={styles.pages} style={{ height, borderRadius: radius }}>
        <PageCarousel
          pages={pages.map((page, place) => {
            const open = pageActions[place]
            return open ? (
              // biome-ignore lint/a11y/useSemanticElements: pages may hold buttons of their own
              <div
                key={place}
                role="button"
                // Names a page that is only a picture.
                title={pageNames[place] || texts.stepOfCount({ step: place + 1, count: pages.length })}
                tabIndex={0}
                className={styles.page}
                onClick={open}
                onKeyDown={(event) => event.key === 'Enter' && event.target === event.currentTarget && open()}
              >
                {page}
              </div>
            ) : (
              page
            )
          })}
          viewportFraction={viewportFraction}
          autoPlayMs={autoPlay ? autoPlayMs : undefined}
          media={preload}
          onChange={setIndex}
        />
        {overlay && (
          // biome-ignore lint/a11y/noStaticElementInteractions: it repeats the action of the page below
          // biome-ignore lint/a11y/useKeyWithClickEvents: the page itself takes the key
          <div
            className={styles.overlay}
            style={{
              ...overlayPlace,
              cursor: overlayCursor === 'basic' ? 'default' : overlayCursor === 'none' ? undefined : 'pointer',
            }}
            onClick={action}
          >
            {overlay}
          </div>
        )}
      </div>
      {dots && (
        <div style={{ marginTop: dots.gap }}>
          <WormDots count={pages.length} active={Math.min(index, pages.length - 1)} {...dots} />
        </div>
      )}
    </div>
  )
}
