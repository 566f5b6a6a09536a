/*
 * Brings stored film JSON of several older shapes into one, sorting items into lists by their own
 * fields. Items get their newer field names first, since the sorting of texts reads
 * mediaOverlayPath.
 */
import type { JsonObject } from '@/app/json'
import { readList } from '@/gui_editor_video/items/itemFields'

const listOf = (json: JsonObject, key: string): readonly JsonObject[] => readList(json[key] ?? [], key)

function withMediumNames(item: JsonObject): JsonObject {
  // A video path wins over an image path; with only mediaOverlayPath and no flag, the item counts
  // as a film.
  const { videoOverlayPath, imageOverlayPath, mediaOverlayPath = videoOverlayPath ?? imageOverlayPath } = item
  const isFilm = videoOverlayPath ? true : imageOverlayPath ? false : undefined
  const [, gif] = /^stickers\/giphy\/([a-z\d]+)\.gif$/i.exec(String(item.stickerAssetPath)) ?? []
  return {
    ...item,
    mediaOverlayPath,
    isVideoOverlay: item.isVideoOverlay ?? isFilm ?? (mediaOverlayPath ? true : undefined),
    stickerGiphyId: item.stickerGiphyId ?? gif,
  }
}

/**
 * A stored film as it would be written now. Stickers had a list of their own once, filters lay among the effects, and films
 * and pictures on the film among the texts.
 */
export function inPresentForm(json: JsonObject): JsonObject {
  const texts = [...readList(json.textClips, 'textClips'), ...listOf(json, 'stickerClips')].map(withMediumNames)
  const effects = listOf(json, 'effectClips')
  // Matters only where filterClips is absent: then effects without this ending become the filters.
  const isEffect = ({ effectFilePath }: JsonObject) => String(effectFilePath).endsWith('.dynamic.hook')
  // With counters 3 and 2 the next overlay id starts at 5, no lower than either.
  const { nextTextId = 0, nextStickerId = 0 } = json
  return {
    ...json,
    textClips: texts.filter(({ mediaOverlayPath }) => !mediaOverlayPath),
    videoOverlayClips: [
      ...listOf(json, 'videoOverlayClips').map(withMediumNames),
      ...texts.filter(({ mediaOverlayPath }) => mediaOverlayPath),
    ],
    effectClips: json.filterClips ? effects : effects.filter(isEffect),
    filterClips: json.filterClips ?? effects.filter((item) => !isEffect(item)),
    nextOverlayId: json.nextOverlayId ?? Number(nextTextId) + Number(nextStickerId),
  }
}
