import type { CutOut, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { edited, withItem } from '@/gui_editor_video/film/edits/edited'

type Film = VideoProjectDocument

/** All that says what of an item is cut away, and what stands behind. */
export type CutOutFields = Pick<TimelineItem, 'cutOut' | 'chromaKeyTransparent' | 'chromaKeyColor'>

/** What can stand behind somebody who stands alone; nothing, unless it is said. */
export type Behind = Pick<CutOut, 'replaceKind' | 'replaceColor' | 'replaceImagePath'>

/** Whether something of the picture is cut away. */
export const isCutOut = ({ cutOut, chromaKeyTransparent }: CutOutFields): boolean =>
  cutOut?.mattePath !== undefined || chromaKeyTransparent === true

export const asFilmed: CutOutFields = { cutOut: undefined, chromaKeyTransparent: undefined, chromaKeyColor: undefined }

/** Takes a screen out of the picture, by its colour. What stands behind stays. */
export const withoutScreen = ({ cutOut }: CutOutFields, chromaKeyColor: number): CutOutFields => ({
  cutOut: cutOut && { ...cutOut, mattePath: undefined },
  chromaKeyTransparent: true,
  chromaKeyColor,
})

export const withBehind = (
  { cutOut, chromaKeyTransparent, chromaKeyColor }: CutOutFields,
  { replaceKind, replaceColor, replaceImagePath }: Behind,
): CutOutFields => ({
  cutOut: { ...cutOut, replaceKind, replaceColor, replaceImagePath },
  chromaKeyTransparent,
  chromaKeyColor,
})

/** The part of the file in which somebody stands alone. */
export const withRange = (
  { cutOut, ...screen }: CutOutFields,
  from: number | undefined,
  to: number | undefined,
): CutOutFields => ({
  cutOut: { ...cutOut, rangeStartPos: from, rangeEndPos: to },
  chromaKeyTransparent: screen.chromaKeyTransparent,
  chromaKeyColor: screen.chromaKeyColor,
})

export const setCutOut = (film: Film, id: string, fields: CutOutFields): Film =>
  edited(
    film,
    withItem(film, id, (item) => ({ ...item, ...fields })),
    `cut intent ${id}`,
  )

/** Cuts away what a grey film says. What was chosen to stand behind stays. */
export function setMatte(
  film: Film,
  id: string,
  matte: Pick<CutOut, 'mattePath' | 'rangeStartPos' | 'rangeEndPos'>,
): Film {
  const next = withItem(film, id, ({ cutOut, ...item }) => ({ ...item, ...asFilmed, cutOut: { ...cutOut, ...matte } }))
  return edited(film, next, `cut ${id}`)
}
