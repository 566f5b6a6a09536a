import { service } from '@/app/environment'
import { type AppPalette, type Brightness, palettes } from '@/gui_widgets/theme/palette'
import { useValue, ValueNotifier } from '@/platform/notifier'

/** The theme on the screen. The start-up takes it from the stored setting; setting it recolours everything at once. */
export const themeMode = service(() => new ValueNotifier<Brightness>('dark'))

/** The palette on the screen, for what is drawn without CSS: canvases, remote layouts. */
export const rootColorScheme = (): AppPalette => palettes[themeMode().value]

export const useColorScheme = (): AppPalette => palettes[useValue(themeMode())]
