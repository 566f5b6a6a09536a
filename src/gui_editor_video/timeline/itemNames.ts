import type { TimelineItem } from '@/engine/film/film'
import { voiceLabel } from '@/gui_editor_video/film/edits/sound'
import { textsOf } from '@/l10n/useTexts'

/** What an item is called. Clips are stored with English names, whoever made them. */
export function itemName({ label }: TimelineItem): string {
  const [, number] = /^Clip (\d+)$/.exec(label) ?? []
  if (number) return textsOf('video').clipNumber({ number })
  if (label === voiceLabel) return textsOf('video').voiceOver
  return label === 'Video' ? textsOf('common').video : label
}
