/*
 * Wraps the content of a panel and adds the side style when the page is not upright.
 */
import type { ReactNode } from 'react'
import { useUpright } from '@/editing/page/useUpright'
import styles from '@/gui_collage/panels/collagePanels.module.css'

export const PanelFrame = ({ children }: { children: ReactNode }) => (
  <div className={`${styles.panel} ${useUpright() ? '' : styles.side}`}>{children}</div>
)
