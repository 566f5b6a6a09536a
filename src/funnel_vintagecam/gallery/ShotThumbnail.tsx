import { darkroom } from '@/funnel_vintagecam/gallery/darkroom'
import styles from '@/funnel_vintagecam/gallery/GalleryPage.module.css'
import { type GalleryItem, galleryVersionsDir } from '@/funnel_vintagecam/gallery/galleryStore'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { useTexts } from '@/l10n/useTexts'
import { Thumbnail } from '@/media/views/Thumbnail'
import { useValue } from '@/platform/notifier'

/** A shot in a small place. Nobody took it without its look, so it waits until it has one. */
export function ShotThumbnail({ item: { id, kind, currentPath, posterPath } }: { item: GalleryItem }) {
  const { pleaseWait } = useTexts('common')
  const path = kind === 'video' ? posterPath : currentPath
  const isInWork = useValue(darkroom().inWork).includes(id)
  if (isInWork && !path?.startsWith(galleryVersionsDir(id)))
    return (
      <span className={styles.developing}>
        <ProgressRing size={24} label={pleaseWait} />
      </span>
    )
  return path && <Thumbnail src={path} keeps />
}
