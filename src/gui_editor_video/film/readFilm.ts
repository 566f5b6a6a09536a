/*
 * Turns one stored step of the history into a film and checks its values on the way. The JSON is
 * first brought to its present form. Places and text styles, which the file keeps in lists of
 * their own, are then gathered by id and joined to the items they belong to. Last, the video clips
 * are laid out and the film's size is settled. The caller can pass its own `read` to reuse items
 * it already knows.
 */
import type { JsonObject } from '@/app/json'
import {
  type CaptionOverlayRef,
  isOnPicture,
  isSound,
  type Placement,
  perCounter,
  perList,
  plainPlace,
  type TextOverlayStyle,
  type TimelineItem,
  type VideoProjectDocument,
} from '@/engine/film/film'
import { laidOut } from '@/engine/film/times'
import { withAudioFilter } from '@/gui_editor_video/clipPaths'
import { inPresentForm } from '@/gui_editor_video/film/olderFilms'
import { readItem, readList, readNumber, readPreset, readText } from '@/gui_editor_video/items/itemFields'

type Film = VideoProjectDocument

/**
 * Answers the text itself and not a parsed date, so digits finer than milliseconds survive.
 */
export const readDate = (value: unknown, key: string): string => {
  const text = readText(value, key)
  if (Number.isNaN(Date.parse(text))) throw new SyntaxError(`The film's "${key}" is no date`)
  return text
}

function readPlaces(json: unknown): Map<string, Placement> {
  return new Map(
    readList(json, 'overlays').map(({ id, positionDx, positionDy, sizeW, sizeH, rotation }) => [
      readText(id, 'overlays'),
      {
        posX: readNumber(positionDx, 'overlays'),
        posY: readNumber(positionDy, 'overlays'),
        sizeW: readNumber(sizeW, 'overlays'),
        sizeH: readNumber(sizeH, 'overlays'),
        rotation: readNumber(rotation, 'overlays'),
      },
    ]),
  )
}

/**
 * An empty font name is dropped, but a color or `justify` of 0 is kept, as only undefined counts
 * as absent there.
 */
const readStyles = (json: unknown): Map<string, TextOverlayStyle> =>
  new Map(
    readList(json ?? [], 'lottieConfigs').map(({ id, assetPath, customText = '', fontFamily, color, justify }) => [
      readText(id, 'lottieConfigs'),
      {
        assetPath: readPreset(assetPath, 'lottieConfigs'),
        customText: readText(customText, 'lottieConfigs'),
        ...(fontFamily ? { fontFamily: readText(fontFamily, 'lottieConfigs') } : {}),
        ...(color === undefined ? {} : { color: readNumber(color, 'lottieConfigs') }),
        ...(justify === undefined ? {} : { justify: readNumber(justify, 'lottieConfigs') }),
      },
    ]),
  )

/**
 * The file holds the original sound as `audioFilePath`, so that is noted as the original before
 * the filter sets the path to play.
 */
const heard = (item: TimelineItem): TimelineItem =>
  withAudioFilter(
    { ...item, originalAudioFilePath: item.originalAudioFilePath ?? item.audioFilePath },
    item.audioFilter,
  )

/** A film as it stands in the history. Throws when it is damaged. */
export function readFilm(stored: JsonObject, read = readItem): Film {
  // Has to come first: all that follows knows only the present keys.
  const json = inPresentForm(stored)
  const places = readPlaces(json.overlays)
  const styles = readStyles(json.lottieConfigs)
  const cueOf = (cue: CaptionOverlayRef): CaptionOverlayRef => ({
    ...cue,
    text: styles.get(cue.overlayId)?.customText ?? cue.text,
  })
  const placed = (item: TimelineItem): TimelineItem => {
    const { overlayId = '', captionCues, text } = item
    // The file tells place and look of each line of a caption; they are the same for all.
    const [line] = captionCues ?? []
    const ofLine = line && styles.get(line.overlayId)
    // The style of a line carries the words of that line. The label replaces them, or the whole
    // caption would take on the text of its first line.
    const own = ofLine ? { ...ofLine, customText: item.label } : styles.get(overlayId)
    const customText = own?.customText ?? item.label
    // The label is trimmed while `customText` stays as typed: ' Hi ' gives the label 'Hi'. Blank
    // text leaves the item's own label.
    return {
      ...item,
      label: own?.customText.trim() || item.label,
      place: places.get(overlayId) ?? places.get(line?.overlayId ?? '') ?? plainPlace,
      ...((own || text) && { text: { ...text, ...own, customText } as TextOverlayStyle }),
      ...(captionCues && { captionCues: captionCues.map(cueOf) }),
    }
  }
  // Without its clips it is no film; what came to films later is absent from older ones.
  const lists = perList((list) =>
    readList(json[list] ?? (list === 'videoClips' ? null : []), list).map((stored) => {
      const item = read(list, stored)
      return isOnPicture(list) ? placed(item) : isSound(list) ? heard(item) : item
    }),
  )
  // Stored starts are not relied on: after a clip of 2 seconds with a transition of 1, the next
  // one starts at 1, even if 0 was stored.
  const videoClips = laidOut(lists.videoClips)
  const [first] = videoClips
  // Without a stored size the first clip gives it, and without clips it is 0.
  return {
    ...lists,
    videoClips,
    ...perCounter((counter) => readNumber(json[counter] ?? (counter === 'nextClipId' ? null : 0), counter)),
    canvasWidth: readNumber(json.canvasWidth ?? first?.sourceWidth ?? 0, 'canvasWidth'),
    canvasHeight: readNumber(json.canvasHeight ?? first?.sourceHeight ?? 0, 'canvasHeight'),
    isMuted: json.isMuted === true,
    linkMode: json.linkMode === true,
    ...(json.description ? { description: readText(json.description, 'description') } : {}),
    createdAt: readDate(json.createdAt, 'createdAt'),
  }
}
