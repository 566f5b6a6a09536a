/*
 * Draws the pictures, videos, galleries and icons of a remote layout. Images and videos build a
 * `MediaImage` and pass it to `Frame`, which sizes and rounds the box and lays tint, mask and
 * child over it in that order. Grouped video cards, galleries and icons go without `Frame` and
 * pick the component that fits their input. Nothing here keeps state of its own.
 */
import type { ReactNode } from 'react'
import { ExamplePreview, type ImageTransition } from '@/gui_widgets/animated/ExamplePreview'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { assetUrl, type SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import { videoGroup } from '@/gui_widgets/video/cardVideoRegistry'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import type { MediaFit } from '@/gui_widgets/video/StillImage'
import { VideoCard } from '@/gui_widgets/video/VideoCard'
import { cssExtent, type Extent } from '@/remote_ui/widgets/views/boxes'
import styles from '@/remote_ui/widgets/views/media.module.css'

export interface FrameProps {
  /** Takes the size of what surrounds it in place of its own. */
  layoutSize: boolean
  width: Extent
  height: Extent
  radius: number
  tint: string | undefined
  /** Darkens the lower part, for texts. */
  mask: boolean
  /**
   * Comes last, so it lies over the tint and the mask. A falsy child gets no layer.
   */
  child: ReactNode
}

/** Layers over a medium: a tint, a darker lower part, a child. */
function Frame({ media, natural, ...frame }: FrameProps & { media: ReactNode; natural: boolean }) {
  // With `layoutSize` both extents are undefined, even if the layout gave a width or a height.
  const { width, height } = frame.layoutSize ? {} : frame
  // CSS drops a negative `border-radius` as invalid, so a radius of -5 becomes 0.
  return (
    <div
      className={`${styles.frame} ${natural ? styles.natural : ''}`}
      style={{ width: cssExtent(width), height: cssExtent(height), borderRadius: Math.max(frame.radius, 0) }}
    >
      {media}
      {frame.tint && <span className={styles.layer} style={{ background: frame.tint }} />}
      {frame.mask && <span className={`${styles.layer} ${styles.mask}`} />}
      {frame.child && <div className={styles.layer}>{frame.child}</div>}
    </div>
  )
}

interface ImageProps extends FrameProps {
  src: string
  fit: MediaFit | undefined
  /** As large as the picture itself, at most as large as its room. */
  natural: boolean
}
/**
 * A natural picture keeps its own proportions, so a given `fit` is dropped before it reaches
 * `MediaImage`.
 */
export const Image = ({ src, fit, natural, ...frame }: ImageProps) => (
  <Frame {...frame} natural={natural} media={<MediaImage src={src} fit={natural ? undefined : fit} />} />
)

interface VideoProps extends FrameProps {
  src: string
  fit: MediaFit
  muted: boolean | undefined
  looping: boolean | undefined
  showPlayButton: boolean | undefined
  autoPlay: boolean | undefined
  poster: string | undefined
  /**
   * Serves as the React key: a new id mounts a fresh `MediaImage`, while a new `src` under the
   * same id updates the one that stands.
   */
  id: string | undefined
}
export const Video = ({ src, fit, muted, looping, showPlayButton, autoPlay, poster, id, ...frame }: VideoProps) => (
  <Frame
    {...frame}
    natural={false}
    media={<MediaImage key={id} {...{ src, fit, muted, looping, showPlayButton, autoPlay, poster }} />}
  />
)

export interface GroupedVideoCardProps {
  src: string
  id: string
  group: string
  onTap: (() => void) | undefined
  radius: number
  buttonSize: number
  buttonInset: number
  iconSize: number
  buttonColor: string | undefined
  iconColor: string | undefined
}
/**
 * `group` does not reach the card itself: it selects the registry that the card gets from
 * `videoGroup`. The default colour applies only when `buttonColor` is undefined.
 */
export const GroupedVideoCard = ({
  group,
  buttonColor = 'color-mix(in srgb, var(--on-primary) 70%, transparent)',
  ...card
}: GroupedVideoCardProps) => <VideoCard {...card} buttonColor={buttonColor} registry={videoGroup(group)} />

interface GalleryProps {
  srcs: readonly string[]
  transition: ImageTransition
  radius: number | undefined
  aspectRatio: number
}
/**
 * Without sources a single `MediaImage` stands in with the same radius; `transition` and
 * `aspectRatio` then play no part.
 */
export const Gallery = ({ srcs, ...preview }: GalleryProps) =>
  srcs.length === 0 ? <MediaImage src="" radius={preview.radius} /> : <ExamplePreview media={srcs} {...preview} />

interface SvgProps {
  icon: (SvgAssetRef & { label: string | undefined }) | undefined
  color: string | undefined
  width: number | undefined
  height: number | undefined
  fit: MediaFit
  semantics: string
  label: string | undefined
}
/**
 * An icon without a path leaves an empty span of the asked size, so its neighbours do not move.
 */
export function Svg({ icon, color, width, height, fit, semantics, label }: SvgProps) {
  const size = { width, height }
  if (!icon?.path) return <span className={styles.svg} style={size} />
  // The layout's own label goes before the icon's. Because of `??`, an empty label given by the
  // layout still wins.
  const text = semantics === 'image' || semantics === 'none' ? '' : (label ?? icon.label ?? '')
  // One colour for the whole picture, or the picture's own ones.
  if (color) return <AppIcon icon={icon} {...size} color={color} label={text} />
  // `fitWidth` and `fitHeight` are no CSS `object-fit` values, so both become `contain`. An
  // undefined `aria-hidden` leaves the attribute out.
  return (
    <img
      className={styles.svg}
      src={assetUrl(icon)}
      alt={text}
      aria-hidden={semantics === 'none' || undefined}
      style={{ ...size, objectFit: fit === 'fitWidth' || fit === 'fitHeight' ? 'contain' : fit }}
    />
  )
}
