/*
 * Gives the camera and its gallery their icons and an icon-only button. The label names the
 * button, as aria label and tooltip, while the icon inside gets an empty one.
 */
import styles from '@/funnel_vintagecam/funnel.module.css'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'

/** The icons of the camera and its gallery. */
export const funnelIcon = (name: string): SvgAssetRef => ({
  path: `packages/funnel_vintagecam/assets/vintagecam_design/${name}.svg`,
  package: '',
})

interface FunnelButtonProps extends Omit<React.ComponentProps<'button'>, 'children'> {
  icon: string
  label: string
  size?: number
  directional?: boolean
}

/**
 * `rest` is spread last, so a caller's `title` or `type` replaces the one set here.
 */
export const FunnelButton = ({ icon, label, size = 22, directional, className = '', ...rest }: FunnelButtonProps) => (
  <button type="button" aria-label={label} title={label} className={`${styles.icon} ${className}`} {...rest}>
    <AppIcon icon={funnelIcon(icon)} size={size} label="" directional={directional} />
  </button>
)
