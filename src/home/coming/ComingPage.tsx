import { navigator } from '@/app/routing/navigator'
import { FeaturePageScaffold } from '@/gui_widgets/bars/scaffolds'
import { Button } from '@/gui_widgets/controls/Button'
import { TileMedia } from '@/home/blocks/TileMedia'
import styles from '@/home/coming/ComingPage.module.css'
import { homeVideo, type TileMedia as Media } from '@/home/sections'
import { useTexts } from '@/l10n/useTexts'

/**
 * The source of ComingFeature: a key added here makes `names` fail to compile until it has texts
 * too. `satisfies` checks the values yet keeps the exact keys for that type, and null means that
 * no example is drawn.
 */
const examples = {
  editPhoto: homeVideo('eraser1'),
  collage: 'assets/otherapps/collage1.png',
  cutVideo: homeVideo('ai_edit'),
  aiVideo: homeVideo('ai_edit'),
  motion: homeVideo('parallaxPortrait'),
  parallax: homeVideo('parallaxPortrait'),
  stylmo: homeVideo('dress'),
  oldCam: homeVideo('restoreoldlandscape'),
  other: null,
} as const satisfies Record<string, Media | null>

/**
 * featureOf in comingPages.tsx chooses one of these by a page's name, with `other` when no rule
 * fits.
 */
export type ComingFeature = keyof typeof examples

/** Stands for a feature that is being built: shows and says what it will do. */
export function ComingPage({ feature }: { feature: ComingFeature }) {
  const common = useTexts('common')
  const app = useTexts('app')
  const { oldCam } = useTexts('vintagecam')
  // Built inside the component because the texts come from hooks. A feature without a caption
  // shows its title as the heading as well.
  const names: Readonly<Record<ComingFeature, readonly [title: string, caption: string]>> = {
    editPhoto: [common.editPhoto, app.editAndEnhanceYourPhotosWithPowerfulTools],
    collage: [common.collage, app.combineYourPhotosIntoBeautifulCollages],
    cutVideo: [common.cutVideo, app.cutVideoCaption],
    aiVideo: [common.aiVideo, app.aiVideoCaption],
    motion: [common.motion, app.animateYourPhotosWithAiMotionEffects],
    parallax: [common.parallax, app.parallaxCaption],
    stylmo: ['Stylmo', app.styleCaption],
    oldCam: [oldCam, app.vintageCameraCaption],
    other: [app.comingSoon, ''],
  }
  const [title, caption] = names[feature]
  const media = examples[feature]
  return (
    <FeaturePageScaffold title={title} backIcon="back_arrow" backdrop>
      <div className={styles.page}>
        {media && (
          <div className={styles.example}>
            <TileMedia media={media} />
            <span className={`textStyle13 ${styles.badge}`}>{app.comingSoon}</span>
          </div>
        )}
        <h2 className="textStyle03">{caption || title}</h2>
        <p className={styles.text}>{app.comingText}</p>
        <Button onClick={() => navigator().popToFirst()}>{common.backToHome}</Button>
      </div>
    </FeaturePageScaffold>
  )
}
