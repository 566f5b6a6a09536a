/*
 * Builds the `editor` feature module out of plain tables keyed by job kind, which give titles,
 * features and endpoints. `edits` feeds `onFlowRoute`, and both are turned into records by
 * `Object.fromEntries` while the module loads, so a kind added to `edits` gains its feature and
 * its image route together. Titles stay functions: the texts are looked up at each call and not at
 * load.
 */
import type { FeatureModule } from '@/app/features'
import type { JobKind } from '@/app/jobKind'
import { contentRoot } from '@/app/storage/storageRoot'
import { textsOf } from '@/l10n/useTexts'

// biome-ignore format: a table
const jobKinds: readonly JobKind[] = [
  'addAudio', 'addEffect', 'addFilter', 'addSticker', 'addText', 'adjustEffect', 'adjustFilter', 'aiEditCommon',
  'aiEditDress', 'aiEditEmotion', 'aiEditFloating', 'aiEditFree', 'aiEditHair', 'aiEditLight', 'aiEditMakeup',
  'aiEditSky', 'aiLighting', 'aiVideoEdit', 'alter', 'animations', 'audioFade', 'audioFilter', 'audioVolume',
  'avatar', 'backgroundColor', 'backgroundImage', 'beardPaint', 'beautify', 'body', 'bodyAnimate', 'bokeh', 'border',
  'captions', 'cloth', 'colorize', 'colorsBend', 'crop', 'cropRotate', 'cut', 'deNoise', 'deleteItem', 'dress',
  'duplicateItem', 'editImageOverlay', 'editSticker', 'editText', 'enhance', 'eraser', 'extractAudio', 'eye',
  'faceAnimate', 'faceBlur', 'faceSelect', 'faceSwap', 'filters', 'fpsIncrease', 'geometry', 'glass', 'hair',
  'hairVariant', 'imageEffects', 'imageOverlay', 'keyframeEasing', 'layout', 'lighting', 'lips', 'makeUp', 'margin',
  'motion', 'move', 'muscle', 'none', 'opacity', 'outPaint', 'ratio', 'replaceItem', 'restoreOld', 'retake',
  'retouch', 'sculpt', 'skyPaint', 'splitMedia', 'teethWhiten', 'textEraser', 'tune', 'uploadAudio', 'variations',
  'videoAspectRatio', 'videoColorsBend', 'videoEdit', 'videoOverlay', 'videoRotate', 'videoTune', 'videoVolume',
  'voiceOver',
]

/**
 * Each kind here is counted as feature `edit` in `featureOfJob` and, through `onFlowRoute`, goes
 * to `/flow/run` for images. A kind that needs only the route belongs in `onFlowRoute` instead, as
 * `retake` does.
 */
const edits: readonly JobKind[] = [
  'enhance',
  'colorize',
  'beautify',
  'glass',
  'hairVariant',
  'beardPaint',
  'dress',
  'skyPaint',
  'alter',
  'outPaint',
]

/**
 * Applies to images only: `enhance` goes to `/flow/run` for an image but to `/video/enhance` for a
 * video, which has its own table below.
 */
const onFlowRoute: readonly JobKind[] = [
  ...edits,
  'aiLighting',
  'aiVideoEdit',
  'backgroundImage',
  'bodyAnimate',
  'faceAnimate',
  'restoreOld',
  'retake',
]

/** What running jobs and results are called. */
const titles = {
  enhance: 'autoEnhance',
  colorize: 'colorize',
  beautify: 'beautify',
  glass: 'glasses',
  hairVariant: 'hair',
  beardPaint: 'beard',
  dress: 'clothes',
  skyPaint: 'sky',
  alter: 'alter',
  outPaint: 'expand',
  aiLighting: 'aiLighting',
  backgroundImage: 'autoBackground',
  restoreOld: 'restoreOldPhotos',
  retake: 'retake',
  eraser: 'eraser',
} as const satisfies { [kind in JobKind]?: string }

/**
 * In `imageEndpoints` the spread comes first, so a path written out below it would win over
 * `/flow/run` for the same kind. At present the two groups share no kind. `eraser` and `videoEdit`
 * deliberately have the same video path, `/video/erase`, under two kinds.
 */
export const editorModule: FeatureModule = {
  key: 'editor',
  contributions: {
    jobKinds,
    jobTitles: Object.fromEntries(Object.entries(titles).map(([kind, text]) => [kind, () => textsOf('common')[text]])),
    features: ['edit', 'videoEdit'],
    featureTitles: { edit: () => textsOf('common').editor, videoEdit: () => textsOf('common').cutVideo },
    featureOfJob: Object.fromEntries(edits.map((kind) => [kind, 'edit'])),
    notificationTypes: { edit: 'editor' },
    imageEndpoints: {
      ...Object.fromEntries(onFlowRoute.map((kind) => [kind, '/flow/run'])),
      avatar: '/image/avatarize',
      eraser: '/image/inpaint',
      faceSwap: '/image/faceswap_single',
      variations: '/image/variations',
    },
    videoEndpoints: {
      aiVideoEdit: '/flow/run',
      backgroundImage: '/video/segment',
      captions: '/video/transcribe',
      colorize: '/video/colorize',
      enhance: '/video/enhance',
      eraser: '/video/erase',
      fpsIncrease: '/video/interpolate',
      videoEdit: '/video/erase',
    },
    projectNames: { edit: 'editor', videoEdit: 'videoEditor' },
    featureByProjectName: { editor: 'edit' },
  },
  remoteConfigDefaults: {
    is_variations: false,
    is_basic_edits: true,
    is_facial: true,
    is_crop: false,
    face_blur: true,
  },
  storageRoots: [
    contentRoot('packages/gui_editor/assets/'),
    contentRoot('packages/gui_editor/assets/text_overlay/styles.json', 1),
  ],
  // Imported on demand, so the code for shared images loads only once a link is handled.
  handleLaunchLink: async (link) => (await import('@/gui_editor/sharedImageLink')).openSharedImage(link),
}
