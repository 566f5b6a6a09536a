import type { Argb } from '@/gui_widgets/theme/color'

export type Brightness = 'dark' | 'light'

/** Every colour of the app: [light, dark]. Each slot is also the CSS variable of its name: `inkMuted` is `--ink-muted`. */
const slots = {
  accent: [0xff004bb0, 0xff3969ff], // buttons, active things
  ink: [0xff111540, 0xffffffff], // texts and icons
  panel: [0xffffffff, 0xff000821], // popups, sheets, bars
  inkMuted: [0xff5b5e76, 0xffb2b6c1], // secondary texts
  success: [0xff00a05b, 0xff00a05b],
  accentMuted: [0xff5f90cf, 0xff9facd4], // quiet outlines, second button colours
  inkStrong: [0xff111540, 0xffffffff],
  accentWash: [0x1a004bb0, 0xff072042], // a tinted surface
  warning: [0xffbb514b, 0xffbb514b],
  inkDeep: [0xff111540, 0xff8aa7ff], // titles of header bars
  line: [0xffd4d4d4, 0xff2a3864], // dividers and outlines
  white: [0xffffffff, 0xffffffff], // whatever lies on the accent
  error: [0xffb00020, 0xffcf6679],
  contrast: [0xffffffff, 0xff000000],
  background: [0xfff7f7f7, 0xff000d34], // pages
  textBase: [0xfff7f7f7, 0xff000d34], // kept for stored themes; texts take the ink of the surface that they stand on
  surface1: [0xffededed, 0xff072042], // cards, quiet buttons, chips
  surface2: [0xffdddddd, 0xff2d3858],
  surface3: [0xffcacaca, 0xff2b3351],
  accentGlow: [0x12004be2, 0x26004be2],
  shade: [0x1a000000, 0x99000000],
  inverseSurface: [0xffffffff, 0xff121212],
  inverseInk: [0xff000000, 0xffffffff],
} as const satisfies Record<string, readonly [Argb, Argb]>

export type PaletteSlot = keyof typeof slots
export type AppPalette = Readonly<Record<PaletteSlot, Argb>> & { readonly brightness: Brightness }

const paletteOf = (brightness: Brightness): AppPalette => ({
  brightness,
  ...(Object.fromEntries(
    Object.entries(slots).map(([slot, [light, dark]]) => [slot, brightness === 'light' ? light : dark]),
  ) as Record<PaletteSlot, Argb>),
})

export const palettes: Readonly<Record<Brightness, AppPalette>> = {
  light: paletteOf('light'),
  dark: paletteOf('dark'),
}

/** The colour names that remote layouts and surface data use, and the slot behind each. CSS knows them as variables too. */
export const colorRoles = {
  primary: 'accent',
  onPrimary: 'ink',
  primaryContainer: 'panel',
  onPrimaryContainer: 'inkMuted',
  primaryFixed: 'success',
  onPrimaryFixed: 'ink',
  secondary: 'accentMuted',
  onSecondary: 'inkStrong',
  secondaryContainer: 'accentWash',
  tertiary: 'inkDeep',
  tertiaryFixed: 'white',
  surface: 'background',
  onSurface: 'ink',
  surfaceContainerLow: 'surface1',
  surfaceContainerHigh: 'surface2',
  surfaceContainerHighest: 'surface3',
  shadow: 'shade',
  outline: 'line',
} as const satisfies Record<string, PaletteSlot>

export type ColorRole = keyof typeof colorRoles | 'error'

/** The colour that a role such as "onPrimary" names; nothing for an unknown one. */
export function roleColor(palette: AppPalette, role: string): Argb | undefined {
  if (role === 'error') return palette.error
  return Object.hasOwn(colorRoles, role) ? palette[colorRoles[role as keyof typeof colorRoles]] : undefined
}
