import type { ReactNode } from 'react'
import styles from '@/gui_collage/panels/collagePanels.module.css'
import { useUpright } from '@/gui_collage/session/useCollage'

export const PanelFrame = ({ children }: { children: ReactNode }) => (
  <div className={`${styles.panel} ${useUpright() ? '' : styles.side}`}>{children}</div>
)
