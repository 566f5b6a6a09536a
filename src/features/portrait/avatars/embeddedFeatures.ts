import type { PageId } from '@/app/routing/pageId'
import { textsOf } from '@/l10n/useTexts'
import type { FaceMode } from '@/media/pick/mediaPickSpec'

interface EmbeddedFeature {
  title: () => string
  introVideo: string
  /** The photos that it begins with; "none" brings its own. */
  mode: FaceMode
}

const video = (name: string) => `assets/home/videos/${name}Portrait.mp4`

/** Features that wide screens show inside the studio. */
export const embeddedFeatures: { readonly [page in PageId]?: EmbeddedFeature } = {
  page_init_little_figures: {
    title: () => textsOf('avatars').littleFigures,
    introVideo: video('littleFigures'),
    mode: 'face1',
  },
  page_init_child_maker: {
    title: () => textsOf('avatars').futureChild,
    introVideo: video('futureChild'),
    mode: 'face2',
  },
  page_faceswap: {
    title: () => textsOf('common').faceSwap,
    introVideo: video('faceswap'),
    mode: 'none',
  },
  page_init_age_changer: {
    title: () => textsOf('avatars').ageChanger,
    introVideo: video('ageChanger'),
    mode: 'face1',
  },
}
