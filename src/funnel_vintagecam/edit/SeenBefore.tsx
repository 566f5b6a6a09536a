import styles from '@/funnel_vintagecam/edit/EditPage.module.css'
import type { GalleryItem } from '@/funnel_vintagecam/gallery/galleryStore'
import { Thumbnail } from '@/media/views/Thumbnail'

/** The small picture of the gallery, which is there at once: it stands in while the shot itself is drawn. */
export function SeenBefore({ item }: { item: GalleryItem }) {
  const { originalPath, currentPath, posterPath } = item
  // A photo that nobody has developed yet looks otherwise.
  const path = posterPath ?? (currentPath === originalPath ? null : currentPath)
  return (
    path && (
      <div className={styles.picture}>
        <Thumbnail src={path} fit="contain" />
      </div>
    )
  )
}
