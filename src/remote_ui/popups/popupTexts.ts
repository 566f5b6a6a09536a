import { registeredUser } from '@/app/session'
import { remoteConfigInt } from '@/app/storage/remoteConfig'
import { userPreferences } from '@/app/storage/timedPrefsCache'
import { watchCreditBalance } from '@/credits/wallet'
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

/** What somebody new reads: words that suit what brought them here, and what they have to begin with. */
export function welcomeTextOf(variant: OnboardingVariant): string {
  const app = textsOf('app')
  const credits = watchCreditBalance().value
  const message = {
    editor: app.welcomeEditorMessage,
    avatar: app.welcomeCreditsMessage({ credits: remoteConfigInt('onb_avatar_gift_credits', 300) }),
    beauty: app.welcomeBeautyMessage,
    organic: app.welcomeStudio,
  }[variant]
  const balance = credits ? [app.youHaveCredits({ credits })] : []
  // Who came for avatars gets credits, which the message names; all others get free photos.
  const gift = variant === 'avatar' ? [] : [app.youreAlsoRewarded({ count: remoteConfigInt('onb_free_ai_photo', 3) })]
  return [message, [...balance, ...gift].join(' ')].filter(Boolean).join('\n\n')
}

/** What a guest can still earn by signing up; nothing for anybody else. */
export function signUpOffer(): string | undefined {
  const credits = remoteConfigInt('signup_free_credits')
  return credits > 0 && !registeredUser() ? textsOf('app').signUpForMoreCredits({ credits }) : undefined
}

const hero = (name: string): string => `assets/onboarding/hero/${name}.png`

/** Texts and pictures that the layouts of popups read beside the common ones. */
export function onboardingPopupTexts(): Values {
  const common = textsOf('common')
  const app = textsOf('app')
  return {
    onbPopupTitle: app.welcomeTitle,
    onbPopupAvatarCta: app.checkoutAiPhotos,
    onbPopupBeautyCta: app.perfectYourLook,
    onbPopupEditorCta: app.startEditingNow,
    onbPopupOrganicCta: app.startYourJourney,
    onbPopupSecondaryCta: app.takeALookAround,
    onbPopupAvatarNoTrial: welcomeTextOf('avatar'),
    onbPopupBeautyNoTrialGift: welcomeTextOf('beauty'),
    onbPopupEditorNoTrialGift: welcomeTextOf('editor'),
    onbPopupOrganicNoTrial: welcomeTextOf('organic'),
    onbPopupSignUp: signUpOffer(),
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
