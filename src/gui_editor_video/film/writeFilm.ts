/*
 * Turns a film into the JSON text that stands for it, put together by hand so that each record
 * fills one line. The items come first, list by list, then the places and styles of what lies on
 * the picture, which are derived from the same items, and last the film's own values. Texts of
 * items are remembered by object, so an item must be replaced and never changed in place.
 */
import {
  type ItemList,
  itemLists,
  itemsIn,
  type Placement,
  perCounter,
  type TextOverlayStyle,
  type TimelineItem,
  type VideoProjectDocument,
} from '@/engine/film/film'
import { endOf } from '@/engine/film/times'
import { writeItem } from '@/gui_editor_video/items/itemFields'
import { clamp } from '@/platform/numbers'

type Film = VideoProjectDocument

/** What lies on the picture: an item, or each spoken line of a caption. */
interface OnPicture {
  readonly id: string
  readonly place: Placement
  readonly style?: TextOverlayStyle
  readonly startSec: number
  readonly endSec: number
}

/**
 * A captioned item gives one entry for each cue, all with the item's place; another item gives one
 * if it has an overlayId and none otherwise.
 */
function onPictureOf(item: TimelineItem): OnPicture[] {
  const { overlayId, captionCues, place, text, startSec, trimStartSec } = item
  if (captionCues)
    return captionCues.map((cue) => {
      // Offsets count from the untrimmed beginning: an item at 10 s with 2 s trimmed off shows a
      // cue of 3 to 5 at 11 to 13.
      const [from, to] = [cue.offsetStartSec, cue.offsetEndSec].map((offset) => startSec - trimStartSec + offset)
      // A cue that lies wholly in a trimmed part is still written, but with its end at its start,
      // so it lasts no time. For the others only the end is held within the item; the start stays
      // as computed.
      const isShown = to! > startSec && from! < endOf(item)
      return {
        id: cue.overlayId,
        place,
        style: text && { ...text, customText: cue.text },
        startSec: from!,
        endSec: isShown ? clamp(to!, startSec, endOf(item)) : from!,
      }
    })
  return overlayId ? [{ id: overlayId, place, style: text, startSec, endSec: endOf(item) }] : []
}

const writePlace = ({ id, place, startSec, endSec }: OnPicture) => ({
  id,
  positionDx: place.posX,
  positionDy: place.posY,
  sizeW: place.sizeW,
  sizeH: place.sizeH,
  rotation: place.rotation,
  startSec,
  endSec,
})

const writeStyle = ({ id, style }: OnPicture) => {
  // The empty list vanishes in the flatMap of filmText, so overlays without a style leave no
  // record.
  if (!style) return []
  const { assetPath, customText, fontFamily, color, justify } = style
  return { id, assetPath, customText, fontFamily, color, justify }
}

/** A changed voice is made anew from its source: only the source's name is kept. */
const withSource = (item: TimelineItem): TimelineItem =>
  item.originalAudioFilePath ? { ...item, audioFilePath: item.originalAudioFilePath } : item

/** Most items are the same in many steps. */
const texts = new WeakMap<TimelineItem, string>()

/**
 * The list is no part of the cache key: an item object has to stay with one list, or it would get
 * the text written for the other.
 */
function itemText(list: ItemList, item: TimelineItem): string {
  const known = texts.get(item)
  if (known) return known
  const text = JSON.stringify(writeItem(list, withSource(item)))
  texts.set(item, text)
  return text
}

const inLines = (records: readonly string[]): string =>
  records.length ? `[\n        ${records.join(',\n        ')}\n      ]` : '[]'

/** A film as it stands in the history. An item has one line: with more, a large film would be three times as long. */
export function filmText(film: Film): string {
  const onPicture = itemsIn(film, 'texts', 'media').flatMap(onPictureOf)
  const styles = onPicture.flatMap(writeStyle)
  // Undefined values are dropped below, so a size of 0 or a flag that is off leaves no key at all.
  const values = {
    ...perCounter((counter) => film[counter]),
    canvasWidth: film.canvasWidth || undefined,
    canvasHeight: film.canvasHeight || undefined,
    createdAt: film.createdAt,
    description: film.description,
    isMuted: film.isMuted || undefined,
    linkMode: film.linkMode || undefined,
  }
  const fields = [
    ['schemaVersion', '1'],
    ...itemLists.map((list) => [list, inLines(film[list].map((item) => itemText(list, item)))]),
    ['overlays', inLines(onPicture.map((one) => JSON.stringify(writePlace(one))))],
    ...(styles.length ? [['lottieConfigs', inLines(styles.map((style) => JSON.stringify(style)))]] : []),
    ...Object.entries(values).flatMap(([key, value]) => (value === undefined ? [] : [[key, JSON.stringify(value)]])),
  ]
  // Each text is JSON already and goes in as it is; turning it into JSON once more would quote it
  // as a string.
  return `{\n      ${fields.map(([key, text]) => `"${key}": ${text}`).join(',\n      ')}\n    }`
}
