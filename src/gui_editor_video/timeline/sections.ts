import type { JobKind } from '@/app/jobKind'
import { isToolGroup, type ToolbarGroup } from '@/app/tools'
import type { ItemList, TimelineItem, VideoProjectDocument } from '@/engine/film/film'
import { endOf } from '@/engine/film/times'
import { sameMoment } from '@/gui_editor_video/film/timeline'
import { filmIcon } from '@/gui_editor_video/filmIcon'
import { filmMenu } from '@/gui_editor_video/filmMenu'
import type { TextName } from '@/l10n/textSet'

/** What lies beside the clips, each kind in rows of its own. */
export type SectionList = Exclude<ItemList, 'videoClips'>

export interface Adding {
  readonly group: ToolbarGroup
  readonly tool?: JobKind
  readonly name: TextName
}

export interface Section {
  readonly list: SectionList
  readonly icon: { readonly path: string; readonly package: string }
  /** Of its tiles. Their texts are white in every theme. */
  readonly color: string
  /** The tools that fill it, and what an empty row says of them. It opens the one that it names, else all of them. */
  readonly adding?: Adding
}

const icon = (name: string) => ({ path: `assets/icons/${name}.svg`, package: 'gui_editor' })

/** From the top down. */
const looks: { readonly [list in SectionList]: Omit<Section, 'list'> } = {
  videoOverlayClips: { icon: filmIcon('videoOverlayTrack'), color: 'rgb(91 44 119)' },
  audioClips: {
    icon: icon('audio'),
    color: 'rgb(27 51 112)',
    adding: { group: 'audioGroup', name: 'editor.addAudio' },
  },
  textClips: {
    icon: icon('text'),
    color: 'rgb(28 104 77)',
    adding: { group: 'textGroup', tool: 'addText', name: 'common.addText' },
  },
  effectClips: {
    icon: icon('videoEffect'),
    color: 'rgb(119 44 62)',
    adding: { group: 'effectsGroup', tool: 'addEffect', name: 'editor.addEffect' },
  },
  filterClips: {
    icon: icon('filters'),
    color: 'rgb(44 84 119)',
    adding: { group: 'filtersGroup', tool: 'addFilter', name: 'editor.addFilter' },
  },
}
export const sections: readonly Section[] = Object.entries(looks).map(([list, look]) => ({
  list: list as SectionList,
  ...look,
}))

const captionColor = 'rgb(212 168 50)'

export const colorOf = (list: SectionList, item: TimelineItem): string =>
  item.captionCues ? captionColor : looks[list].color

export const rowHeight = 36
export const rowGap = 5

/** A row of the timeline below the clips, with its place from their lower edge. */
export interface Row {
  readonly list: SectionList
  /** The items' own row; null where one row stands for all. */
  readonly rowIndex: number | null
  readonly top: number
}

/** Whether there are tools that add something to a section. */
const canGrow = ({ adding }: Section): boolean =>
  filmMenu.some((item) => item.kind === adding?.group && isToolGroup(item) && item.children.length > 0)

/**
 * The rows that show. An open section shows its rows one by one and nothing else; while a clip is chosen, only what lies on
 * the film as one does shows beside the clips.
 */
export function rowsOf(film: VideoProjectDocument, chosen: ItemList | null, open: SectionList | null): Row[] {
  const rows: Row[] = []
  let top = rowGap
  for (const section of sections) {
    const { list } = section
    const items = film[list]
    const isShown = open ? open === list : chosen !== 'videoClips' || list === 'videoOverlayClips'
    if (!isShown || !(items.length || canGrow(section))) continue
    const last = Math.max(0, ...items.map(({ rowIndex }) => rowIndex))
    for (const rowIndex of open ? Array.from({ length: last + 1 }, (_, row) => row) : [null]) {
      rows.push({ list, rowIndex, top })
      top += rowHeight + (open ? 1 : rowGap)
    }
  }
  return rows
}

/** How far down the rows reach. */
export const rowsHeight = (rows: readonly Row[]): number => (rows.length ? rows.at(-1)!.top + rowHeight + rowGap : 0)

/** From below to above: where one row stands for all, a long sound would hide a short one. */
export const inLayers = (items: readonly TimelineItem[]): TimelineItem[] =>
  items.toSorted((one, other) => {
    const longer = other.durationSec - one.durationSec
    return Math.abs(longer) < sameMoment ? one.rowIndex - other.rowIndex : longer
  })

/** Where the name of an item can be read: the first second of it that nothing above covers. */
export function secondOfName(item: TimelineItem, above: readonly TimelineItem[]): number {
  let seconds = item.startSec
  const isCovered = (other: TimelineItem) =>
    other.startSec < seconds + sameMoment && endOf(other) > seconds + sameMoment
  for (let cover = above.find(isCovered); cover; cover = above.find(isCovered)) seconds = endOf(cover)
  return seconds < endOf(item) - sameMoment ? seconds : item.startSec
}

/** In one row for all, an item that lies exactly over a lower one shows a little further down: else nobody would see both. */
export function shiftInRow(item: TimelineItem, items: readonly TimelineItem[]): number {
  const isSame = (one: number, other: number) => Math.abs(one - other) < sameMoment
  const isStacked =
    item.rowIndex > 0 &&
    items.some(
      (other) =>
        other.rowIndex === 0 && isSame(other.startSec, item.startSec) && isSame(other.durationSec, item.durationSec),
    )
  return isStacked ? Math.min(3 * item.rowIndex, rowHeight / 2) : 0
}
