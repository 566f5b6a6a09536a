import styles from '@/funnel_vintagecam/edit/EditPage.module.css'
import { type GalleryItem, galleryVersionsDir } from '@/funnel_vintagecam/gallery/galleryStore'
import { useGalleryItems } from '@/funnel_vintagecam/gallery/useGalleryItems'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { Thumbnail } from '@/media/views/Thumbnail'

/** The small picture of the gallery, which is there at once: it stands in while the shot itself is drawn. */
export function SeenBefore({ item, isBare }: { item: GalleryItem; isBare: boolean }) {
  const { items } = useGalleryItems()
  const { id, kind, currentPath, posterPath = currentPath } = items?.find((one) => one.id === item.id) ?? item
  // It has its frame, and what nobody has developed yet looks otherwise. In a clip the ring runs around the button.
  if (isBare || !posterPath.startsWith(galleryVersionsDir(id)))
    return <ProgressRing size={kind === 'video' ? 88 : 32} className={styles.opening} />
  return (
    <div className={styles.picture}>
      <Thumbnail src={posterPath} fit="contain" />
    </div>
  )
}
