/** How a picture or video is to be made, beside its prompt. */
export interface CreateOptions {
  readonly isVideo: boolean
  readonly ratio: string
  readonly resolution: string
  /** Whether a video has sound. */
  readonly audio: boolean
}

export const optionsFor = (isVideo: boolean): CreateOptions => ({
  isVideo,
  ratio: '9:16',
  resolution: isVideo ? '720p' : '1K',
  audio: true,
})

export const ratiosFor = (isVideo: boolean): readonly string[] => (isVideo ? ['9:16', '16:9'] : ['1:1', '9:16', '16:9'])
export const resolutionsFor = (isVideo: boolean): readonly string[] => (isVideo ? ['720p', '1080p'] : ['1K', '2K'])

/** The same wishes in the other mode: large stays large, and a square, which no video has, becomes upright. */
export function withMode(options: CreateOptions, isVideo: boolean): CreateOptions {
  const size = Math.max(resolutionsFor(!isVideo).indexOf(options.resolution), 0)
  return {
    ...options,
    isVideo,
    ratio: ratiosFor(isVideo).includes(options.ratio) ? options.ratio : '9:16',
    resolution: resolutionsFor(isVideo)[size]!,
  }
}

const previewSide = 24

/** The rectangle that stands for a ratio such as "9:16", with its longer side as long as the tile allows. */
export function ratioPreviewSize(ratio: string): { width: number; height: number } {
  const [width = 1, height = 1] = ratio.split(':').map(Number)
  return width >= height
    ? { width: previewSide, height: (height * previewSide) / width }
    : { width: (width * previewSide) / height, height: previewSide }
}
