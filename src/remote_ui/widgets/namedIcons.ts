import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'

/** The icons that layouts know by name. */
const iconNames: readonly string[] = `sparkles shield-check smartphone lock unlock hand crown scan-search images
  image-search image-check check bell download-cloud hd wand-2 video audio-lines crop layers x house home users
  shopping-bag clock info-outline share monitor-play user-plus party-popper copy user zap share-rounded
  check-baseline`.split(/\s+/)

/** Names that share a picture with another one. */
const samePicture: Readonly<Record<string, string>> = {
  home: 'house',
  'share-rounded': 'share',
  'check-baseline': 'check',
}

const picture = (name: string): SvgAssetRef => ({ path: `assets/icons/${name}.svg`, package: 'remote_ui' })

/** The picture of a named icon; a question mark for a name that nobody knows. */
export const namedIconFor = (name: string): SvgAssetRef =>
  picture(iconNames.includes(name) ? (samePicture[name] ?? name) : 'help')

export const starIcon = { filled: picture('star-filled'), empty: picture('star') }
