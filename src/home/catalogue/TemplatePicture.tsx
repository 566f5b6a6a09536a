import type { MediaItem } from '@/content/catalogue'
import { ExamplePreview, type ImageTransition, imageTransitions } from '@/gui_widgets/animated/ExamplePreview'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { folderOf, nameOf } from '@/platform/filePaths'

const transitionOf = (name: string): ImageTransition => imageTransitions.find((one) => one === name) ?? 'slide'

/** A template as its card shows it: pictures that change into each other, or its own file. It fills its place. */
export function TemplatePicture({ item: { filePath, thumbnails } }: { item: MediaItem }) {
  if (!thumbnails || thumbnails.names.length < 2)
    return <MediaImage src={filePath} fit="cover" width="100%" height="100%" />
  return (
    <ExamplePreview
      transition={transitionOf(thumbnails.transition)}
      aspectRatio={null}
      media={thumbnails.names.map((name) => `${folderOf(filePath)}/${nameOf(name)}`)}
    />
  )
}
