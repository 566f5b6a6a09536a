import type { TimelineItem } from '@/engine/film/film'
import { voiceLabel } from '@/gui_editor_video/film/edits/sound'
import type { TextName } from '@/l10n/textSet'
import { textNamed, textsOf } from '@/l10n/useTexts'

/** What items without a name of their own are called. */
const names = new Map<string, TextName>([
  ['Video', 'common.video'],
  ['Tune', 'editor.tune'],
  ['Colors', 'common.color'],
  [voiceLabel, 'video.voiceOver'],
])

/** What an item is called. These are stored with English names, whoever made them. */
export function itemName({ label }: TimelineItem): string {
  const [, number] = /^Clip (\d+)$/.exec(label) ?? []
  if (number) return textsOf('video').clipNumber({ number })
  const name = names.get(label)
  return name ? textNamed(name) : label
}
