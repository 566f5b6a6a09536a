import { isJsonObject, type JsonObject } from '@/app/json'
import {
  isMedia,
  itemLists,
  noItems,
  perCounter,
  perList,
  type TimelineItem,
  type VideoProjectDocument,
} from '@/engine/film/film'
import { isFilmFile, versionFolder } from '@/engine/film/filmFiles'
import { isSame } from '@/gui_editor_video/film/isSame'
import { readDate, readFilm } from '@/gui_editor_video/film/readFilm'
import { filmText } from '@/gui_editor_video/film/writeFilm'
import { readItem, readList, readNumber } from '@/gui_editor_video/items/itemFields'
import { localTime } from '@/platform/localTime'
import type { Steps } from '@/projects/DocumentSession'

type Film = VideoProjectDocument

/** A film before its first clip, which gives it its size. */
export const emptyFilm = (): Film => ({
  ...noItems,
  ...perCounter(() => 0),
  canvasWidth: 0,
  canvasHeight: 0,
  isMuted: false,
  linkMode: false,
  createdAt: localTime(),
})

/** Reads what is told alike in several steps only once. */
function sharedReader(): typeof readItem {
  const known = new Map<string, readonly [JsonObject, TimelineItem]>()
  return (list, json) => {
    const key = `${list} ${json.clipId}`
    const [before, same] = known.get(key) ?? []
    if (same && isSame(json, before)) return same
    const item = readItem(list, json)
    known.set(key, [json, item])
    return item
  }
}

/** The same film, with the items of the step before it where nothing of them changed: they take no room twice. */
function sharing(film: Film, before: Film | undefined): Film {
  if (!before) return film
  const shared = perList((list) => {
    const known = new Map(before[list].map((item) => [item.clipId, item]))
    const items = film[list].map((item) => {
      const earlier = known.get(item.clipId)
      return earlier && isSame(item, earlier) ? earlier : item
    })
    const isWhole = items.length === before[list].length && items.every((item, at) => item === before[list][at])
    return isWhole ? before[list] : items
  })
  return { ...film, ...shared }
}

/** The steps of a film. Throws when they cannot be read; there are none in a project without a clip. */
export function readProjectHistory(text: string): Steps<Film> {
  const json: unknown = JSON.parse(text)
  if (!isJsonObject(json)) throw new SyntaxError('The film is damaged')
  readDate(json.createdAt, 'createdAt')
  const all: Film[] = []
  const read = sharedReader()
  for (const film of readList(json.snapshots, 'snapshots')) all.push(sharing(readFilm(film, read), all.at(-1)))
  const at = readNumber(json.historyIndex ?? -1, 'historyIndex')
  return { all, at: all[at] ? at : all.length - 1 }
}

/** Each step is turned into text once, however often the others are written again. */
const texts = new WeakMap<Film, string>()

function textOf(film: Film): string {
  const text = texts.get(film) ?? filmText(film)
  texts.set(film, text)
  return text
}

export function writeProjectHistory({ all, at }: Steps<Film>): string {
  const now = JSON.stringify(localTime())
  const began = all[0] ? JSON.stringify(all[0].createdAt) : now
  const snapshots = all.length ? `[\n    ${all.map(textOf).join(',\n    ')}\n  ]` : '[]'
  return `{
  "version": 1,
  "createdAt": ${began},
  "updatedAt": ${now},
  "snapshots": ${snapshots},
  "historyIndex": ${at}
}
`
}

/** All files of the film that a value names, wherever in it. A file that a new kind of item brings is among them, too. */
function filesIn(value: unknown): readonly string[] {
  if (typeof value === 'string') return isFilmFile(value) ? [value] : []
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(filesIn) : []
}

/** The folders and files in the project's "proc/" without which these films are not whole. */
export function filesNamedBy(films: readonly Film[]): Set<string> {
  const named = new Set<string>()
  // Most items are the same in many steps.
  for (const list of itemLists)
    for (const item of new Set(films.flatMap((film) => film[list]))) {
      for (const path of filesIn(item)) named.add(path)
      if (isMedia(list)) named.add(versionFolder(item)).add(versionFolder(item, item.thumbnailVersion))
    }
  return named
}
