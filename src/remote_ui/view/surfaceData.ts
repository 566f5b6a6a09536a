import { flavour } from '@/app/flavour'
import { isJsonObject, type JsonObject } from '@/app/json'
import { isPortraitLayout, usePortraitLayout } from '@/app/screen'
import { contrastingInk } from '@/gui_widgets/theme/color'
import { type AppPalette, roleColor } from '@/gui_widgets/theme/palette'
import { rootColorScheme, useColorScheme } from '@/gui_widgets/theme/theme'
import { activeLanguage, languageAttributes, languageOf } from '@/l10n/languages'
import { textsOf } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import type { Values } from '@/remote_ui/view/liveValues'

/** What the data of every surface follows: when one of these changes, the data has to be built again. */
export interface Surroundings {
  readonly palette: AppPalette
  /** Language tag such as "pt" or "zh-Hans". */
  readonly locale: string
  readonly portrait: boolean
}

export const surroundingsNow = (): Surroundings => ({
  palette: rootColorScheme(),
  locale: languageAttributes(activeLanguage.value).lang,
  portrait: isPortraitLayout().value,
})

export function useSurroundings(): Surroundings {
  const palette = useColorScheme()
  const { lang: locale } = languageAttributes(useValue(activeLanguage))
  return { palette, locale, portrait: usePortraitLayout() }
}

/** The colours that layouts read as numbers, with the role that stands in where a theme has none. */
const colorRoles: readonly (readonly [role: string, instead?: string])[] = [
  ['primary'],
  ['onPrimary'],
  ['primaryContainer', 'primary'],
  ['onPrimaryContainer', 'onPrimary'],
  ['secondary'],
  ['tertiary', 'secondary'],
  ['surface'],
  ['surfaceContainerLow', 'surface'],
  ['surfaceContainerHighest', 'surface'],
  ['onSurface'],
  ['onSurfaceVariant', 'onSurface'],
  ['shadow'],
  ['error'],
]
const black = 0xff000000

function themeColors(palette: AppPalette): Record<string, number> {
  return Object.fromEntries(
    colorRoles.map(([role, instead = role]) => [
      role,
      roleColor(palette, role) ?? roleColor(palette, instead) ?? black,
    ]),
  )
}

interface SurfaceEnvironment {
  surroundings: Surroundings
  /** The installed version that the surface's copies were chosen for. */
  appVersion: string | null
  /** The surface's own texts. */
  texts: JsonObject | null
  /** Laid over the common texts. */
  strings?: Values
}

/** The part of the data that is the same for all surfaces. */
export function surfaceEnvironment({ surroundings, appVersion, texts, strings }: SurfaceEnvironment): Values {
  const { palette, locale, portrait } = surroundings
  const colors = themeColors(palette)
  return {
    locale,
    rtl: ['ar', 'he'].includes(languageOf(locale)),
    dark: palette.brightness === 'dark',
    portrait,
    platform: 'android', // published layouts and rules test for this word
    appVersion: appVersion ?? '',
    colors,
    legible: Object.fromEntries(Object.entries(colors).map(([role, color]) => [role, contrastingInk(color)])),
    str: { ...commonStrings(), ...strings },
    t: {},
    ...localeTextsPayload(texts, locale),
  }
}

function commonStrings(): Values {
  const texts = textsOf('common')
  return {
    ok: texts.ok,
    cancel: texts.cancel,
    continuee: texts.continue,
    done: texts.done,
    next: texts.next,
    yes: texts.yes,
    no: texts.no,
    maybeLater: texts.maybeLater,
    rateUsEnjoying: texts.enjoyingApp({ appName: flavour.productName }),
    rateUsTapStar: texts.tapAStarToLeaveAQuickRating,
    tryNow: texts.tryNow,
    downloadNow: texts.downloadNow,
    termsOfUse: texts.termsOfUse,
    privacyPolicy: texts.privacyPolicy,
  }
}

/**
 * A surface's own texts for a locale, under "t"; without any, nothing. A text that comes in several languages is looked
 * up by the whole tag, the language and English; what cannot be resolved shows its key.
 */
export function localeTextsPayload(texts: JsonObject | null, locale: string): { t?: Values } {
  const entries = Object.entries(texts ?? {})
  if (!entries.length) return {}
  const tags = [locale, locale.split(/[-_]/)[0]!, 'en']
  const resolve = (key: string, value: unknown): string => {
    if (typeof value === 'string') return value
    if (!isJsonObject(value)) return key
    const tag = tags.find((one) => Object.hasOwn(value, one))
    const text = tag === undefined ? key : value[tag]
    return typeof text === 'string' ? text : key
  }
  return { t: Object.fromEntries(entries.map(([key, value]) => [key, resolve(key, value)])) }
}
