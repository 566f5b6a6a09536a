import styles from '@/gui_widgets/images/AppIcon.module.css'
import { useIconLabel } from '@/gui_widgets/images/iconLabels'
import { assetUrl, type IconSource, svgAssetOf } from '@/gui_widgets/images/svgAsset'
import { useLoaded } from '@/gui_widgets/useLoaded'

interface AppIconProps {
  /** The bare name of a kit icon, or any vector picture. */
  icon: IconSource
  /** Side of its box, in pixels. */
  size?: number
  width?: number
  height?: number
  /** The colour of the surrounding text when absent. */
  color?: string
  /** Draws the filled form that marks the chosen one of several icons. */
  active?: boolean
  /** Mirrors the icon in right-to-left languages. */
  directional?: boolean
  /** Read out; absent takes the icon's registered label, empty none. Leave it empty where a text stands beside it. */
  label?: string
  className?: string
}

/** A vector picture drawn wholly in one colour. Pictures with colours of their own are a `MediaImage`. */
export function AppIcon({
  icon,
  size = 24,
  width = size,
  height = size,
  color,
  active,
  directional,
  label,
  className,
}: AppIconProps) {
  const asset = svgAssetOf(icon)
  const url = useGlyph(assetUrl(asset), active ?? false)
  const text = useIconLabel(asset, label)
  return (
    <span
      {...(text ? { role: 'img', 'aria-label': text } : { 'aria-hidden': true })}
      className={`${styles.icon} ${directional ? styles.directional : ''} ${className ?? ''}`}
      style={{ width, height, color, '--glyph': `url("${url}")` } as React.CSSProperties}
    />
  )
}

const filledGlyphs = new Map<string, string>()

/** Icon files hold an outline and a hidden filled form. A mask cannot reach into a file, so the filled one is cut out here. */
function useGlyph(url: string, active: boolean): string {
  const filled = filledGlyphs.get(url)
  const loaded = useLoaded(active && !filled ? () => filledForm(url) : null, [url])
  return (active && (filled ?? loaded)) || url
}

async function filledForm(url: string): Promise<string> {
  const response = await fetch(url).catch(() => null)
  const text = response?.ok ? await response.text() : ''
  const swapped = text
    .replace('id="active" display="none"', 'id="active"')
    .replace('id="plain"', 'id="plain" display="none"')
  const glyph = text.includes('id="active" display="none"') ? `data:image/svg+xml,${encodeURIComponent(swapped)}` : url
  filledGlyphs.set(url, glyph)
  return glyph
}
