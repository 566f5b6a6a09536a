/*
 * Maps some page ids to the title and face mode they use when a wide screen shows them inside the
 * studio. The record is partial, so a lookup may give `undefined` for a page that has no entry.
 */
import type { PageId } from '@/app/routing/pageId'
import { textsOf } from '@/l10n/useTexts'
import type { FaceMode } from '@/media/pick/mediaPickSpec'

interface EmbeddedFeature {
  /**
   * A function, so the text is looked up when the title is needed and not when this module loads.
   */
  title: () => string
  /** The photos that it begins with. */
  mode: FaceMode
}

/** Features that wide screens show inside the studio. */
export const embeddedFeatures: { readonly [page in PageId]?: EmbeddedFeature } = {
  page_init_little_figures: {
    title: () => textsOf('avatars').littleFigures,
    mode: 'face1',
  },
  page_init_child_maker: {
    title: () => textsOf('avatars').futureChild,
    mode: 'face2',
  },
  page_faceswap: {
    title: () => textsOf('common').faceSwap,
    mode: 'none',
  },
  page_init_age_changer: {
    title: () => textsOf('avatars').ageChanger,
    mode: 'face1',
  },
}
