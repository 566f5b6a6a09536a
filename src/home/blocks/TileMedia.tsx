import { ExamplePreview } from '@/gui_widgets/animated/ExamplePreview'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import type { TileMedia as Media } from '@/home/sections'

/** The moving example of a tile: a clip, or a picture that changes into its result. */
export const TileMedia = ({ media }: { media: Media }) =>
  typeof media === 'string' ? (
    <MediaImage src={media} fit="cover" width="100%" height="100%" />
  ) : (
    <ExamplePreview transition="slide" aspectRatio={null} media={media} />
  )
