import type { TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { captionsLabel } from '@/gui_editor_video/film/edits/captions'
import { voiceLabel } from '@/gui_editor_video/film/spokenWords'
import { activeLanguage } from '@/l10n/languages'
import type { TextName } from '@/l10n/textSet'
import { textNamed, textsOf } from '@/l10n/useTexts'

/** What items without a name of their own are called. */
const names = new Map<string, TextName>([
  ['Video', 'common.video'],
  ['Tune', 'editor.tune'],
  ['Colors', 'common.color'],
  [captionsLabel, 'editor.captions'],
  [voiceLabel, 'video.voiceOver'],
])

/** What an item is called. These are stored with English names, whoever made them. */
export function itemName({ label }: TimelineItem): string {
  const [, number] = /^Clip (\d+)$/.exec(label) ?? []
  if (number) return textsOf('video').clipNumber({ number })
  const name = names.get(label)
  return name ? textNamed(name) : label
}

/** What an item is called for people who don't see where it stands: a clip goes by its place in the film. */
export function placedName({ videoClips }: VideoProjectDocument, item: TimelineItem): string {
  const place = videoClips.findIndex(({ clipId }) => clipId === item.clipId)
  return place < 0 ? itemName(item) : textsOf('video').clipNumber({ number: place + 1 })
}

/** The same with what else is seen of a clip. */
export function toldName(film: VideoProjectDocument, item: TimelineItem): string {
  const place = film.videoClips.findIndex(({ clipId }) => clipId === item.clipId)
  if (place < 0) return itemName(item)
  const { durationSec, isImage } = film.videoClips[place]!
  const seconds = new Intl.NumberFormat(activeLanguage.value.replace('_', '-'), {
    style: 'unit',
    unit: 'second',
    unitDisplay: 'long',
    maximumFractionDigits: 1,
  })
  return textsOf('video').clipOfFilm({
    number: place + 1,
    count: film.videoClips.length,
    kind: isImage ? textsOf('vintagecam').photoLabel : textsOf('common').video,
    length: seconds.format(durationSec),
  })
}
