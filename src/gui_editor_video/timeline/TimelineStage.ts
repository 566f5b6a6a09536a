import type { VideoProjectDocument } from '@/engine/film/film'
import { filmEnd } from '@/engine/film/times'
import { find } from '@/gui_editor_video/film/timeline'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import { voiceEffectList } from '@/gui_editor_video/sound/voiceEffectList'
import { timeRuler } from '@/gui_editor_video/timeline/painters'
import { paintRows } from '@/gui_editor_video/timeline/paintRows'
import { paintTile, type Tile } from '@/gui_editor_video/timeline/paintTile'
import { type Place, placeOnTime, placesInOrder } from '@/gui_editor_video/timeline/places'
import {
  inLayers,
  type Row,
  rowGap,
  rowHeight,
  rowsHeight,
  rowsOf,
  secondOfName,
  shiftInRow,
} from '@/gui_editor_video/timeline/sections'
import { TimelineStrips } from '@/gui_editor_video/timeline/TimelineStrips'
import { animate, type TimelineView } from '@/gui_editor_video/timeline/TimelineView'
import { rulerStepsAt } from '@/gui_editor_video/timeline/zoom'
import { repaint } from '@/gui_widgets/animated/Painting'
import { cssColor } from '@/gui_widgets/theme/color'
import { rootColorScheme, themeMode } from '@/gui_widgets/theme/theme'
import type { Stop } from '@/platform/notifier'

const rulerHeight = 24
/** All that follows is counted from here. */
export const tracksTop = 28
const clipsTop = 4
export const clipHeight = 52
/** The button that adds clips. */
export const addingKey = 'add'
export const addingWidth = 28
const addingGap = 6
const rowsTop = clipsTop + clipHeight
const liftedBy = 3
const glideMs = 250

/** In pixels: the button at a joint, and the least that a transition takes on the screen. */
const jointWidth = 32
const smallestTransition = 56
/** Clips that are narrower have no buttons at their joints. */
const leastBesideJoint = 44

/** The element that stands at the end of a clip. */
export const jointKey = (id: string): string => `${id} joint`

type Box = Place & Pick<Tile, 'top'>

interface Parts {
  readonly root: HTMLElement
  readonly canvas: HTMLCanvasElement
  /** What stands in them moves with the film. */
  readonly clips: HTMLElement
  readonly rows: HTMLElement
}

/**
 * Draws the timeline, at most once a frame of the screen: what lies in the tiles on a canvas, and their buttons over it. No
 * finger waits for React.
 */
export class TimelineStage {
  readonly #elements = new Map<string, HTMLElement>()
  readonly #strips: TimelineStrips
  #parts: Parts | null = null
  #frame = 0
  /** Where each tile stands now, and where it stood when it began to move by itself. */
  #shown = new Map<string, Box>()
  #left: { readonly places: ReadonlyMap<string, Box>; share: number } | null = null
  #gliding: Stop = () => {}

  constructor(readonly view: TimelineView) {
    this.#strips = new TimelineStrips(view.session, this.ask)
  }

  /** Tells of the element that stands where an item is, or where a section begins. */
  put(key: string, element: HTMLElement | null): void {
    if (element) this.#elements.set(key, element)
    else this.#elements.delete(key)
    this.ask()
  }

  readonly ask = (): void => {
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0
      this.#draw()
    })
  }

  open(parts: Parts): Stop {
    this.#parts = parts
    const { view } = this
    const { session } = view
    const sizes = new ResizeObserver(() => {
      view.width = parts.root.clientWidth
      this.ask()
    })
    sizes.observe(parts.root)
    const asking = [
      session.shown,
      session.playhead,
      session.selected,
      session.zoom,
      session.player.broken,
      session.player.state,
      view.lead,
      view.even,
      view.inspects,
      view.covered,
      view.pushedUp,
      session.levels.changes,
      session.spoken,
      voiceEffectList(),
      themeMode(),
    ]
    const stops = [
      ...asking.map((one) => (one as { listen(listener: () => void): Stop }).listen(this.ask)),
      session.changes.listen(() => this.#glide()),
      view.open.listen(() => this.#glide()),
      view.lifted.listen((lifted) => {
        // The lifted one itself follows the finger.
        if (!lifted || !this.#isOrdering) this.#glide()
        this.#isOrdering = lifted !== null
        this.ask()
      }),
    ]
    return () => {
      sizes.disconnect()
      this.#gliding()
      cancelAnimationFrame(this.#frame)
      for (const stop of stops) stop()
      this.#strips.close()
    }
  }
  #isOrdering = false

  /** Tiles go from where they stand to their new places. */
  #glide(): void {
    const left = { places: new Map(this.#shown), share: 0 }
    this.#left = left
    this.#gliding()
    this.#gliding = animate(glideMs, (share) => {
      left.share = share
      if (share === 1) this.#left = null
      this.ask()
    })
  }

  #draw(): void {
    const [view, parts] = [this.view, this.#parts]
    if (!parts || !view.width) return
    const { session } = view
    const film = withSpoken(session)
    const zoom = session.zoom.value
    const chosen = find(film, session.selected.value)?.list ?? null
    const rows = view.lifted.value ? [] : rowsOf(film, chosen, view.open.value)
    const room = parts.root.clientHeight - tracksTop - view.covered.value
    view.mostUp = Math.max(0, rowsTop + rowsHeight(rows) - room)
    if (view.pushedUp.value > view.mostUp) view.pushUp(0)
    const up = view.pushedUp.value
    // The clips stay in sight while rows are pushed up, where there is room for a row below them.
    const [clipsUp, rowsFrom] = room < rowsTop + rowHeight ? [up, 0] : [0, rowsTop]
    view.rowsFrom = tracksTop + rowsFrom
    const tiles = this.#tilesOf(film, rows, zoom)
    this.#showChosen(tiles, rows, room - rowsTop)
    const x = Math.round((view.width / 2 - view.middle * zoom) * devicePixelRatio) / devicePixelRatio
    repaint(parts.canvas, (canvas, width, height) => {
      this.#paintRuler(canvas, film, x)
      const look = {
        strips: this.#strips,
        levels: session.levels,
        visible: { from: -x, to: width - x },
        end: filmEnd(film) * zoom,
        // The chosen one has marks that can be tapped.
        keyframesBut: view.inspects.value ? session.selected.value : undefined,
      }
      const paint = (tile: Tile) => paintTile(canvas, tile, look)
      const paintBelow = (top: number, paintAll: () => void) => {
        canvas.save()
        canvas.beginPath()
        canvas.rect(0, tracksTop + top, width, height)
        canvas.clip()
        paintAll()
        canvas.restore()
      }
      paintBelow(rowsFrom, () => {
        canvas.translate(x, tracksTop + rowsTop - up)
        paintRows(canvas, rows, film, { zoom, top: up - clipsUp + rowGap / 2 })
        for (const tile of tiles) if (tile.list !== 'videoClips') paint(tile)
      })
      paintBelow(0, () => {
        canvas.translate(x, tracksTop + clipsTop - clipsUp)
        for (const tile of tiles) if (tile.list === 'videoClips') paint(tile)
      })
    })
    // After the canvas has read its size: else the browser would lay the page out in each frame.
    set(parts.root, '--zoom', String(zoom))
    set(parts.root, '--rows-from', `${rowsFrom}px`)
    set(parts.clips, 'translate', `${x}px ${clipsTop - clipsUp}px`)
    set(parts.rows, 'translate', `${x}px ${rowsTop - rowsFrom - up}px`)
    this.#place(tiles, rows, x)
    // The film's own first picture comes first.
    this.#strips.ask(session.player.state.value !== 'opening')
  }

  /** From below to above: the chosen one and a lifted one lie over all others of their kind. */
  #tilesOf(film: VideoProjectDocument, rows: readonly Row[], zoom: number): Tile[] {
    const lifted = this.view.lifted.value
    const ids = film.videoClips.map(({ clipId }) => clipId)
    const order = lifted && placesInOrder(ids, lifted)
    const tiles = film.videoClips.map((item): Tile => {
      const { left, width } = order?.get(item.clipId) ?? placeOnTime(item, zoom)
      // The one in the hand is nearer.
      const grown = item.clipId === lifted?.id ? liftedBy : 0
      const box = { left: left - grown, width: width + 2 * grown, top: -grown }
      return { item, list: 'videoClips', height: clipHeight + 2 * grown, ...this.#onTheWay(item.clipId, box) }
    })
    for (const { list, rowIndex, top } of rows) {
      const items = rowIndex === null ? film[list] : film[list].filter((item) => item.rowIndex === rowIndex)
      const layers = inLayers(items)
      for (const [layer, item] of layers.entries()) {
        const shift = rowIndex === null ? shiftInRow(item, items) : 0
        const box = this.#onTheWay(item.clipId, { ...placeOnTime(item, zoom), top: top + shift })
        const nameAt = (secondOfName(item, layers.slice(layer + 1)) - item.startSec) * zoom
        tiles.push({ item, list, nameAt, height: rowHeight - shift, ...box })
      }
    }
    this.#shown = new Map(tiles.map(({ item, left, width, top }) => [item.clipId, { left, width, top }]))
    const above = lifted?.id ?? this.view.session.selected.value
    return tiles.sort((one, other) => Number(one.item.clipId === above) - Number(other.item.clipId === above))
  }

  #onTheWay(id: string, to: Box): Box {
    const from = this.#left?.places.get(id)
    const isHeld = this.view.lifted.value?.id === id
    if (!from || isHeld) return to
    const between = (key: keyof Box) => from[key] + (to[key] - from[key]) * this.#left!.share
    return { left: between('left'), width: between('width'), top: between('top') }
  }

  /** Brings what was just chosen or is being spoken into sight, or the first row of a section that was just opened. */
  #showChosen(tiles: readonly Tile[], rows: readonly Row[], room: number): void {
    const { open, pushedUp, session } = this.view
    const id = session.spoken.value?.clipId ?? session.selected.value
    // A keyboard may have gone since then.
    const chosen = `${id} ${open.value} ${room}`
    if (chosen === this.#chosen) return
    this.#chosen = chosen
    const tile = tiles.find(({ item, list }) => item.clipId === id && list !== 'videoClips')
    // Where it will stand: it may still be on its way there.
    const row = tile
      ? rows.find(({ list, rowIndex }) => list === tile.list && (rowIndex ?? tile.item.rowIndex) === tile.item.rowIndex)
      : open.value && rows[0]
    // On a phone that lies on its side the clips go up with the rows.
    const clipsRoom = room < rowHeight ? rowsTop : 0
    if (!row) {
      if (clipsRoom) this.view.pushUp(-pushedUp.value)
      return
    }
    const top = row.top - pushedUp.value
    const [above, below] = [top + clipsRoom, top + rowHeight - room]
    if (above < 0 || below > 0) this.view.pushUp(above < 0 ? above : below)
  }
  #chosen = ''

  #place(tiles: readonly Tile[], rows: readonly Row[], x: number): void {
    const here = new Set([addingKey])
    const chosen = this.view.session.selected.value
    const clips = tiles.filter(({ list }) => list === 'videoClips').toSorted((one, other) => one.left - other.left)
    const last = clips.at(-1)
    const edge = this.view.width - x - (this.#elements.has(addingKey) ? addingWidth : 0)
    this.#placeAdding(x + (last ? last.left + last.width : 0) + addingGap)
    for (const [at, { item, left, width }] of clips.slice(0, -1).entries()) {
      const element = this.#elements.get(jointKey(item.clipId))
      const next = clips[at + 1]!
      const room = Math.min(width, next.width)
      // It would lie on the end that one wants to drag, or leave nothing of a clip to tap.
      const isInTheWay = [item.clipId, next.item.clipId].includes(chosen ?? '') || room < leastBesideJoint
      if (!element || (isInTheWay && !item.transition)) continue
      here.add(jointKey(item.clipId))
      const overlap = left + width - next.left
      const wide = item.transition ? Math.max(Math.min(smallestTransition, room / 2), overlap) : jointWidth
      const joint = left + width
      // After a first clip of 3 s it would lie under the button that adds clips: it goes there more slowly, and fades.
      const late = Math.max(0, joint - (edge - jointWidth)) / 2
      const covered = item.transition ? 0 : Math.max(0, joint - late + jointWidth / 2 - edge)
      set(element, '--seen', String(Math.max(0, 1 - (2 * covered) / jointWidth)))
      set(element, 'translate', `${(joint - (item.transition ? wide : wide / 2 + late)).toFixed(2)}px`)
      set(element, 'width', `${wide}px`)
    }
    for (const [layer, { item, list, left, width, top, height }] of tiles.entries())
      for (const key of [item.clipId, `${item.clipId} edges`]) {
        const element = this.#elements.get(key)
        if (!element) continue
        here.add(key)
        // A finger meets what it sees. The buttons at joints lie over all clips.
        if (list !== 'videoClips') set(element, 'z-index', String(layer + 1))
        set(element, 'translate', `${left.toFixed(2)}px ${top}px`)
        set(element, 'width', `${width.toFixed(2)}px`)
        set(element, 'height', `${height}px`)
      }
    for (const { list, rowIndex, top } of rows) {
      if (rowIndex) continue
      here.add(list)
      const element = this.#elements.get(list)
      if (!element) continue
      set(element, 'translate', `0px ${top}px`)
      set(element, '--passed', `${Math.max(0, -x)}px`)
    }
    for (const [key, element] of this.#elements) set(element, 'visibility', here.has(key) ? 'visible' : 'hidden')
  }

  /** Behind the last clip, or at the edge of the screen while that is further on. */
  #placeAdding(behind: number): void {
    const element = this.#elements.get(addingKey)
    if (!element) return
    const edge = this.view.width - addingWidth
    set(element, 'translate', `${Math.min(behind, edge).toFixed(2)}px`)
    set(element, '--outer', behind < edge ? 'var(--radius-small)' : '0px')
  }

  #paintRuler(canvas: CanvasRenderingContext2D, film: VideoProjectDocument, x: number): void {
    const { view } = this
    if (view.lifted.value) return
    const zoom = view.session.zoom.value
    const [from, to] = [view.secondAt(-60), Math.min(view.secondAt(view.width), filmEnd(film))]
    canvas.save()
    canvas.translate(x, 0)
    const steps = rulerStepsAt(zoom)
    timeRuler(canvas, { from, to, zoom, ...steps, height: rulerHeight }, cssColor(rootColorScheme().inkMuted))
    canvas.restore()
  }
}

/** What is being spoken lies among the sounds already. */
function withSpoken({ shown: { value: film }, spoken: { value: spoken } }: FilmSession): VideoProjectDocument {
  return spoken ? { ...film, audioClips: [...film.audioClips, spoken] } : film
}

/** Kept here, since asking hundreds of elements takes a good part of a frame. */
const written = new WeakMap<HTMLElement, Map<string, string>>()

/** What is not changed is not written: the browser would lay the page out again. */
function set(element: HTMLElement, property: string, value: string): void {
  const own = written.get(element) ?? new Map<string, string>()
  written.set(element, own)
  if (own.get(property) === value) return
  own.set(property, value)
  element.style.setProperty(property, value)
}
