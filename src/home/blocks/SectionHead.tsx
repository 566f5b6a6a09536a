/*
 * Draws the header of a home section from its title; icon, children and description are each
 * optional, and one that is absent leaves no element behind, so callers need no variants of their
 * own.
 */
import type { ReactNode } from 'react'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import styles from '@/home/blocks/SectionHead.module.css'

interface SectionHeadProps {
  title: string
  description?: string
  icon?: SvgAssetRef
  /** Stands at the end of the title's line. */
  children?: ReactNode
}

export const SectionHead = ({ title, description, icon, children }: SectionHeadProps) => (
  <header className={styles.head}>
    {icon && <AppIcon icon={icon} size={28} label="" className={styles.icon} />}
    <h2 className={styles.title}>{title}</h2>
    {children}
    {description && <p className={styles.description}>{description}</p>}
  </header>
)
