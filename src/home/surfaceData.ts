/*
 * Gathers into one plain object what a layout of the home looks up by name. The media paths are
 * put together once, when the module loads; icons, labels and colours are built anew at each call,
 * so they follow the palette and language of that moment. Tool icons are derived from the tiles of
 * the home's sections, while clips and pictures have to be entered in the name lists here. File
 * names serve as keys, so renaming an asset also changes what a layout must ask for.
 */
import { service } from '@/app/environment'
import type { JsonObject } from '@/app/json'
import { isPortraitLayout, screenMetrics } from '@/app/screen'
import { remoteConfigBool } from '@/app/storage/remoteConfig'
import { textForKey } from '@/gui_widgets/images/iconLabels'
import type { SvgAssetRef } from '@/gui_widgets/images/svgAsset'
import { withAlpha } from '@/gui_widgets/theme/color'
import { type AppPalette, roleColor } from '@/gui_widgets/theme/palette'
import { hubButtons } from '@/home/hub'
import { homeToolGroups } from '@/home/quickEdit'
import { homePicture, homeSections, homeVideo, toolIconOf } from '@/home/sections'
import { languageOf } from '@/l10n/languages'
import { nameOf } from '@/platform/filePaths'
import { readHomeOnboardingVariant } from '@/remote_ui/popups/popupTexts'
import type { Values } from '@/remote_ui/view/liveValues'
import { localeTextsPayload, type Surroundings } from '@/remote_ui/view/surfaceData'

/** What a layout of the home reads: where it stands, what is switched on, and the home's own media, icons and colours. */
export function homeSurfaceData({ palette, locale }: Surroundings, texts: JsonObject | null): Values {
  const dark = palette.brightness === 'dark'
  const lights = lightTops()
  // Screen values are those of the moment of the call. With a safe area of 47 at the top, topInset
  // is 107, and glowTop1 is 353 in dark mode but 353 + 226 = 579 in light mode.
  return {
    portrait: isPortraitLayout().value,
    funnel: readHomeOnboardingVariant(),
    topInset: screenMetrics().value.safe.top + 60,
    dark,
    web: false, // layouts ask whether this is a web page beside the app
    rtl: ['ar', 'he'].includes(languageOf(locale)),
    flags: { motion: remoteConfigBool('is_motion'), quickEditGroups: homeToolGroups().map(({ kind }) => kind) },
    t: localeTextsPayload(texts, locale).t ?? {},
    media: homeMedia,
    icons: homeIcons(),
    colors: homeColors(palette),
    layout: { glowTop1: lights.upper + (dark ? 0 : 226), glowTop2: lights.lower },
  }
}

/** Where the two lights behind the page begin. They stay where the first page had them. */
const lightTops = service(() => {
  // The safe area is taken off the upper light, and the lower one keeps a fixed distance to it: a
  // safe area of 47 gives 353 and 2093.
  const upper = 400 - screenMetrics().value.safe.top
  return { upper, lower: upper + 1740 }
})

/**
 * Split at any run of blanks, so line breaks may fall anywhere between names. A blank at either
 * end of the text would add an empty name.
 */
const videos = `addtext ageChangerLandscape ageChangerPortrait aitools1 aitools2 alter autoBackgroundPortrait
  autoEnhancePortrait beauty1 beauty3 christmasLandscape christmasPortrait colorize dress eraser1 eraser2 eraser3 expand
  eyes facesculpt faceswapLandscape faceswapPortrait futureChildLandscape futureChildPortrait halloweenLandscape
  halloweenfeatured hdresolution littleFiguresLandscape littleFiguresPortrait move parallaxLandscape parallaxPortrait
  restoreoldlandscape teeth`.split(/\s+/)
const pictures = `header1before header1after header2before header2after header3before header3after beauty2before
  beauty2after aitools3before aitools3after`.split(/\s+/)

/**
 * Names that differ from their files are written out: the files 1 and 2 become a1 and a2, and
 * ai_edit becomes aiEdit. The collage has its whole path because it lies outside the home's
 * folder.
 */
const homeMedia: Readonly<Record<string, string>> = {
  ...Object.fromEntries(videos.map((name) => [name, homeVideo(name)])),
  ...Object.fromEntries(pictures.map((name) => [name, homePicture(name)])),
  a1: homeVideo('1'),
  a2: homePicture('2'),
  aiEdit: homeVideo('ai_edit'),
  collage1: 'assets/otherapps/collage1.png',
}

/**
 * The label is looked up only when none is passed. An empty string counts as passed, which is how
 * oldCamIcon stays without a label.
 */
const iconData = (asset: SvgAssetRef, label = textForKey(asset)) => ({ ...asset, label })
/**
 * Cuts off four characters whatever they are, so each path must end in .svg: imgGenAppBar.svg
 * gives imgGenAppBar.
 */
const fileOf = ({ path }: SvgAssetRef) => nameOf(path).slice(0, -'.svg'.length)

function homeIcons(): Values {
  // Each tile in a tool row must open a tool. One that opens a page would give null here, and
  // fileOf would then throw. A tool that stands in two rows, such as eye, yields the same key
  // twice and ends up as one entry.
  const tools = Object.values(homeSections).flatMap((section) =>
    section.kind === 'tools' ? section.tiles.map((tile) => toolIconOf(tile)!) : [],
  )
  // The two cards open pages, for which toolIconOf gives null, so they bring their own icons.
  const all = [...tools, homeSections.aiCreate.icon, homeSections.aiPhoto.icon]
  return {
    ...Object.fromEntries(all.map((icon) => [fileOf(icon), iconData(icon)])),
    aiChat: iconData({ path: 'assets/icons/aiChat.svg', package: '' }),
    oldCamIcon: iconData({ path: 'packages/funnel_vintagecam/assets/home_button/old_cam_icon.svg', package: '' }, ''),
    buttons: Object.fromEntries(
      Object.entries(hubButtons).map(([name, { icons }]) => [
        name,
        { light: iconData(icons.light), dark: iconData(icons.dark) },
      ]),
    ),
  }
}

/** From fully transparent to the same colour opaque. */
const gradient = (name: string, color: number) => ({
  [`${name}Gradient0`]: withAlpha(color, 0),
  [`${name}Gradient1`]: withAlpha(color, 1),
})

function homeColors(palette: AppPalette): Record<string, number> {
  const dark = palette.brightness === 'dark'
  // Each name is both the key for layouts and the role asked of the palette, so a new one must be
  // a role that roleColor knows.
  const roles = [
    'primary',
    'onPrimary',
    'onPrimaryContainer',
    'onPrimaryFixed',
    'secondary',
    'tertiary',
    'tertiaryFixed',
    'surfaceContainerLow',
    'surfaceContainerHighest',
    'shadow',
  ]
  // Written without alpha digits because withAlpha supplies them; quickEditToolBackground skips
  // that step and so carries its own ff in front.
  const overlay = dark ? 0x000820 : 0xedf2f8
  return {
    ...Object.fromEntries(roles.map((role) => [role, roleColor(palette, role)!])),
    ...gradient('eraser', dark ? 0x000821 : 0xedf2f9),
    ...gradient('beauty', dark ? 0x00123e : 0xd9e4f3),
    ...gradient('aiTools', dark ? 0x000821 : 0xedf2f9),
    featuredOverlay0: withAlpha(overlay, 0.6),
    featuredOverlay1: withAlpha(overlay, 0),
    quickEditToolBackground: dark ? 0xff052755 : palette.surface1,
    glow: withAlpha(palette.accent, dark ? 0.15 : 0.07),
    fabShadow: withAlpha(palette.shade, 0.25),
    cardShadow: withAlpha(palette.ink, 20 / 255),
  }
}
