import type { MediaItem } from '@/content/catalogue'
import styles from '@/gui_editor_video/panels/tiles.module.css'
import { ProgressRing } from '@/gui_widgets/controls/ProgressRing'
import { StillImage } from '@/gui_widgets/video/StillImage'

/** The picture of a sound that can be chosen, with a ring while it is on its way. */
export const SoundTile = ({ item, isComing }: { item: MediaItem; isComing: boolean }) => (
  <span className={styles.sound}>
    <StillImage src={item.filePath} fit="cover" />
    {isComing && (
      <span className={styles.coming}>
        <ProgressRing size={28} stroke={3} />
      </span>
    )}
  </span>
)
