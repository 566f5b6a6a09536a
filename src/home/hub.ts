/*
 * Decides which large feature buttons the home shows and in which order. The onboarding variant
 * picks the order of the first five, the remaining ones follow in a fixed order, and `canRun` then
 * removes those whose action has nothing to open. Buttons and actions are tied together by name
 * alone.
 */
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import { canRun } from '@/home/homeActions'
import type { HomeShowcaseAnchor } from '@/home/showcaseAnchors'
import type { OnboardingVariant } from '@/remote_ui/popups/popupTexts'

/**
 * For example, "collage" gives `collageLight.svg` and `collageDark.svg` in the icons folder of the
 * owner's package.
 */
const drawn = (name: string, owner: string) => ({
  light: { path: `assets/icons/${name}Light.svg`, package: owner },
  dark: { path: `assets/icons/${name}Dark.svg`, package: owner },
})

/** The large feature buttons: their pictures, the home action that each starts, and where a tour finds it. */
export const hubButtons = {
  edit: { icons: drawn('buttonHomeEdit', 'funnel_imageeditor'), action: 'edit', anchor: 'edit' },
  cutVideo: { icons: drawn('buttonHomeCutVideo', 'funnel_videoeditor'), action: 'cutVideo' },
  aiPhoto: { icons: drawn('buttonHomeVisagio', 'funnel_avatars'), action: 'aiPhoto', anchor: 'aiPhoto' },
  aiCreate: { icons: drawn('buttonHomeAICreate', 'funnel_aicreate'), action: 'aiCreate', anchor: 'aiCreate' },
  aiVideoFilter: { icons: drawn('buttonHomeAIVideo', 'funnel_aivideofilter'), action: 'aiVideoFilter' },
  motion: { icons: drawn('buttonHomeAIFilters', ''), action: 'motion', anchor: 'motion' },
  collage: { icons: drawn('collage', 'funnel_collage'), action: 'collageEditor', anchor: 'collage' },
  vintagecam: {
    icons: {
      light: { path: 'packages/funnel_vintagecam/assets/home_button/vintagecam_light.svg', package: '' },
      dark: { path: 'packages/funnel_vintagecam/assets/home_button/vintagecam_dark.svg', package: '' },
    },
    action: 'vintagecam',
    anchor: 'vintagecam',
  },
  stylmo: {
    icons: {
      light: { path: 'assets/home_button/stylmo_light.svg', package: 'funnel_stylmo' },
      dark: { path: 'assets/home_button/stylmo_dark.svg', package: 'funnel_stylmo' },
    },
    action: 'stylmo',
    anchor: 'stylmo',
  },
} as const satisfies Record<
  string,
  { icons: { light: SvgAssetRef; dark: SvgAssetRef }; action: string; anchor?: HomeShowcaseAnchor }
>

/**
 * Not the same as the action names: the button `collage` starts the action `collageEditor`.
 */
export type HubButton = keyof typeof hubButtons

/**
 * Each variant lists the same five buttons, so the variant changes their order and not the choice.
 * A button left out of a row would be missing for that variant.
 */
const firstButtons: Readonly<Record<OnboardingVariant, readonly HubButton[]>> = {
  editor: ['edit', 'aiCreate', 'aiVideoFilter', 'aiPhoto', 'cutVideo'],
  avatar: ['aiPhoto', 'aiCreate', 'aiVideoFilter', 'edit', 'cutVideo'],
  beauty: ['edit', 'aiPhoto', 'aiCreate', 'aiVideoFilter', 'cutVideo'],
  organic: ['edit', 'cutVideo', 'aiPhoto', 'aiCreate', 'aiVideoFilter'],
}

/** The buttons that open something, in their order. */
export function hubOrder(variant: OnboardingVariant): readonly HubButton[] {
  const motion: readonly HubButton[] = remoteConfigBool('is_motion') ? ['motion'] : []
  const all: readonly HubButton[] = [...firstButtons[variant], ...motion, 'collage', 'vintagecam', 'stylmo']
  // Checked at each call, so a feature registered later appears the next time. `canRun` is true
  // for an action without a door, so a misspelt action would keep its button visible.
  return all.filter((name) => canRun(hubButtons[name].action))
}
