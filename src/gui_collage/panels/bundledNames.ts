import { textsOf } from '@/l10n/useTexts'
import { nameOf } from '@/platform/filePaths'

/** In the order of their names. */
const frames: readonly string[] = [
  ...['polaroid', 'torn-paper', 'film', 'tape', 'brush', 'kraft', 'linen'],
  ...['wood', 'gold', 'newsprint', 'watercolour', 'marble', 'confetti', 'floating'],
]
const backgrounds: readonly string[] = [
  ...['blush', 'dawn', 'lagoon', 'night', 'meadow', 'sand', 'steel', 'plum', 'dots', 'pearls', 'stripes', 'awning'],
  ...['gingham', 'squared', 'zigzag', 'scales', 'hills', 'sea', 'pebbles', 'bokeh', 'sunshine', 'circus', 'leaves'],
  ...['hearts', 'stars', 'party'],
]

const named = (ids: readonly string[], names: string, id: string): string => names.split('\n\n')[ids.indexOf(id)] ?? id

/** What people call a style of frames. */
export const frameStyleName = (id: string): string => named(frames, textsOf('editor').frameStyleNames, id)

/** What people call a picture that lies behind the frames. */
export const backgroundName = (path: string): string =>
  named(backgrounds, textsOf('editor').backgroundNames, nameOf(path).replace(/\.\w+$/, ''))
