import { remoteConfigInt } from '@/app/storage/remoteConfig'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import { textsOf } from '@/l10n/useTexts'
import type { Values } from '@/remote_ui/view/liveValues'

const onboardingVariants = ['editor', 'avatar', 'beauty'] as const
export type OnboardingVariant = (typeof onboardingVariants)[number] | 'organic'

/** The feature that a launch link names, however it writes it. */
export const onboardingVariantOf = (feature: string): OnboardingVariant =>
  onboardingVariants.find((one) => feature.includes(one)) ?? 'organic'

/** What brought the person here, as the stored launch feature says. */
export function readHomeOnboardingVariant(): OnboardingVariant {
  const stored = userPreferences().readCachedTyped('homeOnboarding', 'text')
  return onboardingVariants.find((one) => one === stored) ?? 'organic'
}

/** What somebody gets who came for avatars. */
export const avatarGiftCredits = (): number => remoteConfigInt('onb_avatar_gift_credits', 300)

const hero = (name: string): string => `assets/onboarding/hero/${name}.png`

/** Texts and pictures that the layouts of popups read beside the common ones. */
export function onboardingPopupTexts(): Values {
  const common = textsOf('common')
  const app = textsOf('app')
  const count = remoteConfigInt('onb_free_ai_photo', 3)
  const gift = app.youreAlsoRewarded({ count })
  return {
    onbPopupTitle: app.welcomeTitle,
    onbPopupAvatarCta: app.checkoutAiPhotos,
    onbPopupBeautyCta: app.perfectYourLook,
    onbPopupEditorCta: app.startEditingNow,
    onbPopupOrganicCta: app.startYourJourney,
    onbPopupSecondaryCta: app.takeALookAround,
    onbPopupAvatarNoTrial: app.welcomeCreditsMessage({ credits: avatarGiftCredits() }),
    onbPopupBeautyNoTrialGift: `${app.welcomeBeautyMessage}\n\n${gift}`,
    onbPopupEditorNoTrialGift: `${app.welcomeEditorMessage}\n\n${gift}`,
    onbPopupOrganicNoTrial: app.welcomeStudioMessage({ count }),
    appIsHereQuiltaro: common.quiltaroIsHere,
    editPhotos: common.editPhotos,
    editPhotosDesc: app.editAndEnhanceYourPhotosWithPowerfulTools,
    createAvatarsOfYourself: app.createAvatarsOfYourself,
    showcaseAvatar: app.createStunningAiAvatars,
    lightUpAndReshapeYourFace: app.lightUpAndReshapeYourFace,
    beatyDesc: app.beautyToolsCaption, // published layouts spell it so
    back: common.back,
    creditIcon: { path: 'assets/icons/lightning.svg', package: 'gui_widgets' },
    onbHeroEditor1: hero('editor1'),
    onbHeroEditor2: hero('editor2'),
    onbHeroEditor3: hero('editor3'),
    onbHeroAvatar2: hero('avatar2'),
    onbHeroAvatar3: hero('avatar3'),
    onbHeroBeauty2: hero('beauty2'),
    onbHeroBeauty3: hero('beauty3'),
    collageBackground: 'assets/otherapps/collageOnboardingBackground.png',
    collageLogo: 'assets/otherapps/collageLogo.png',
    collageVideo: 'assets/otherapps/videos/collageOnboardingPortrait.mp4',
  }
}
