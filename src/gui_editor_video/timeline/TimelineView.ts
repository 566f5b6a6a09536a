import { type ToolbarGroup, toolsIn } from '@/app/tools'
import type { Way } from '@/editing/bar/ways'
import type { TimelineItem } from '@/engine/film/film'
import { endOf } from '@/engine/film/times'
import { chosenAt, clipAt, type Found, find, ownSeconds } from '@/gui_editor_video/film/timeline'
import { filmMenu, filmTool, toolsFor } from '@/gui_editor_video/filmMenu'
import type { FilmSession } from '@/gui_editor_video/session/FilmSession'
import type { Lifted } from '@/gui_editor_video/timeline/places'
import type { Adding, Section, SectionList } from '@/gui_editor_video/timeline/sections'
import { restingZoom, zoomWithin } from '@/gui_editor_video/timeline/zoom'
import { tween } from '@/gui_widgets/animated/clock'
import { onStep } from '@/gui_widgets/animated/frames'
import { type Stop, ValueNotifier } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'

const glideMs = 250
/** After so many milliseconds a thrown timeline has lost two thirds of its speed. */
const throwMs = 325
/** In pixels a millisecond. Slower ones stand still. */
const slowest = 0.02

/** Groups of tools that change clips. */
const clipGroups: readonly (ToolbarGroup | undefined)[] = ['editGroup', 'photoAiEdit']

/** Playing: after so long without news the film stands still. */
const longestGapMs = 120
/** Once the playhead has stood still for so long, an open tool goes over to the clip that shows. */
const restMs = 200
/** An error is gone after about so long. */
const catchUpMs = 250
const farthestSec = 0.4

/** Runs `step` from 0 to 1 over some time, ever more slowly. */
export const animate = (ms: number, step: (share: number) => void): Stop =>
  tween(ms, (share) => step(1 - (1 - share) ** 3))

/**
 * Where the timeline stands. The playhead is always in its middle: whoever moves the timeline moves the playhead, and the
 * other way round.
 */
export class TimelineView {
  /** By how many seconds the timeline is ahead of the playhead: while an edge is dragged, and as it comes back from that. */
  readonly lead = new ValueNotifier(0)
  /** The second in the middle while the film plays. */
  readonly even = new ValueNotifier<number | null>(null)
  /** The clip that is lifted to be put elsewhere in the order. */
  readonly lifted = new ValueNotifier<Lifted | null>(null)
  /** The section whose rows show one by one. */
  readonly open = new ValueNotifier<SectionList | null>(null)
  /** The open groups of the tool bar: what they are for comes forward here. */
  readonly way = new ValueNotifier<Way>([])
  /** All items show their keyframes. */
  readonly inspects = new ValueNotifier(false)
  /** How much of its lower part the controls of a tool cover, in pixels. */
  readonly covered = new ValueNotifier(0)
  /** How far the rows below the clips are pushed up. */
  readonly pushedUp = new ValueNotifier(0)
  /** How far they can be. */
  mostUp = 0
  /** Where they begin to show, in pixels from the timeline's top. */
  rowsFrom = 0
  width = 0
  #moving: Stop = () => {}
  #resting: ReturnType<typeof setTimeout> | undefined

  constructor(readonly session: FilmSession) {}

  /** While the film plays, the timeline runs evenly, however late single pictures are. */
  follow(): Stop {
    const { player, playhead } = this.session
    let running: Stop | null = null
    const stop = player.state.listen((state) => {
      if (state !== 'playing') {
        if (!running) return
        running()
        running = null
        const lead = this.middle - playhead.value
        this.even.value = null
        return this.#comeBack(lead)
      }
      if (running) return
      this.#stop()
      let [shown, told, unchangedMs] = [this.middle, playhead.value, Number.POSITIVE_INFINITY]
      this.lead.value = 0
      running = onStep((ms) => {
        unchangedMs = playhead.value === told ? unchangedMs + ms : 0
        told = playhead.value
        if (unchangedMs < longestGapMs) shown += ms / 1000
        // A jump is one: the film begins anew, or somebody moves the playhead.
        shown = Math.abs(told - shown) > farthestSec ? told : shown + (told - shown) * Math.min(1, ms / catchUpMs)
        this.even.value = shown
      })
    })
    return () => {
      running?.()
      stop()
      clearTimeout(this.#resting)
    }
  }

  /** A tool is open: what it works on stays chosen, and nothing else changes meanwhile. */
  get isWorking(): boolean {
    return this.session.state.value.tool !== null
  }

  /** The second in the middle. */
  get middle(): number {
    return this.even.value ?? this.session.playhead.value + this.lead.value
  }

  /** The second at a place of the screen, in pixels from the timeline's left. */
  secondAt(x: number): number {
    return this.middle + (x - this.width / 2) / this.session.zoom.value
  }

  /** Ends what moves by itself. The playhead is where the timeline stands. */
  rest(): void {
    const { lead } = this
    this.#stop()
    if (!lead.value) return
    const { middle } = this
    lead.value = 0
    this.session.seek(middle)
  }

  /** Everything stands still: somebody takes hold of something. */
  hold(): void {
    if (this.session.player.state.value === 'playing') this.session.player.pause()
    this.rest()
  }

  #stop(): void {
    this.#moving()
    this.#moving = () => {}
  }

  /** The person moves the timeline: playing ends, and the chosen one is whatever comes into the middle. */
  scrub(seconds: number): void {
    const { session } = this
    if (session.player.state.value === 'playing') session.player.pause()
    session.seek(seconds)
    if (this.isWorking) this.#leadTool()
    else session.selected.value = chosenAt(session.shown.value, session.selected.value, session.playhead.value)
  }

  /** An open tool for clips comes along, but not to those that only pass by. */
  #leadTool(): void {
    clearTimeout(this.#resting)
    this.#resting = setTimeout(() => {
      const { shown, selected, playhead } = this.session
      const found = find(shown.value, chosenAt(shown.value, selected.value, playhead.value))
      if (found && this.isWorking) this.#goOverTo(found)
    }, restMs)
  }

  /** Goes on by itself as a finger has left it, `speed` in pixels a millisecond to the left. */
  throw(speed: number): void {
    this.rest()
    this.#moving = onStep((ms) => {
      this.scrub(this.session.playhead.value + (speed * ms) / this.session.zoom.value)
      speed *= Math.exp(-ms / throwMs)
      if (Math.abs(speed) < slowest) this.rest()
    })
  }

  /** Takes the playhead somewhere. The picture is there at once, the timeline follows. */
  glideTo(seconds: number): void {
    const before = this.middle
    this.session.seek(seconds)
    if (this.isWorking) this.#leadTool()
    this.#comeBack(before - this.session.playhead.value)
  }

  #comeBack(lead: number): void {
    this.#stop()
    this.lead.value = lead
    if (lead)
      this.#moving = animate(glideMs, (share) => {
        this.lead.value = lead * (1 - share)
      })
  }

  /** After something was dragged the playhead is where the timeline stands. */
  settle(): void {
    this.glideTo(this.middle)
  }

  /** The same after a trim: the playhead stays in what was trimmed, and the picture at the cut when that is nearest. */
  settleIn(item: TimelineItem): void {
    const { start, end } = ownSeconds(this.session.shown.value, item)
    this.glideTo(clamp(this.middle, start, end))
  }

  /** Zooms so that a second comes to a place, in pixels from the timeline's left. */
  zoomTo(zoom: number, second: number, x: number): void {
    this.session.zoom.value = zoomWithin(zoom)
    this.scrub(second - (x - this.width / 2) / this.session.zoom.value)
  }

  /** The fingers have gone: the zoom rests at one of its steps. */
  endZoom(second: number, x: number): void {
    const from = this.session.zoom.value
    const to = restingZoom(from)
    this.rest()
    if (to !== from) this.#moving = animate(glideMs, (share) => this.zoomTo(from + (to - from) * share, second, x))
  }

  get isForClips(): boolean {
    return clipGroups.includes(this.way.value[0])
  }

  /** Chooses the clip under the playhead while the open tools are for clips and nothing else is chosen. */
  chooseClip(): void {
    const { selected, shown, playhead, player } = this.session
    if (!this.isForClips || selected.value || this.isWorking || player.state.value === 'playing') return
    selected.value = clipAt(shown.value, playhead.value)?.clipId ?? null
  }

  /** Nothing is chosen any more, and all sections show. Answers whether anything was. */
  letGo(): boolean {
    if (this.isWorking) return false
    const wasOpen = this.session.selected.value !== null || this.open.value !== null || this.way.value.length > 0
    this.way.value = []
    this.choose(null)
    this.open.value = null
    return wasOpen
  }

  /** Shows the rows of a section one by one, with its tools, or all sections again. */
  toggle({ list, adding }: Section): void {
    if (this.isWorking) return
    const isOpen = this.open.value === list
    this.letGo()
    if (isOpen) return
    if (adding) this.way.value = [adding.group]
    this.open.value = list
  }

  /** Opens the tools for clips, or closes them. */
  toggleClips(): void {
    if (this.isWorking) return
    const isOpen = this.way.value[0] === 'editGroup'
    this.letGo()
    if (!isOpen) this.way.value = ['editGroup']
  }

  /** Opens what fills an empty row. Where that is a group of tools, and it is open already, its first one. */
  add({ group, tool }: Adding): void {
    if (this.isWorking) void this.session.confirm()
    if (!tool && this.way.value[0] === group) {
      const [first] = toolsIn(filmMenu.filter(({ kind }) => kind === group))
      if (first) this.session.begin(first.kind)
      return
    }
    this.letGo()
    if (tool) this.session.begin(tool)
    else this.way.value = [group]
  }

  pushUp(by: number): void {
    this.pushedUp.value = clamp(this.pushedUp.value + by, 0, this.mostUp)
  }

  /** A tap on a tile: it is chosen. Another tap lets go of it. */
  tap(found: Found): void {
    if (this.isWorking) {
      this.#goOverTo(found)
      return
    }
    this.hold()
    this.pick(this.session.selected.value === found.item.clipId ? null : found)
  }

  /**
   * The open tool keeps what it has set and goes over to another item. Where that has no use for it, it closes. Those that
   * have the picture for themselves stay where they are.
   */
  #goOverTo(found: Found): void {
    const { session } = this
    const [open, before] = [filmTool(session.state.value.tool?.kind), session.selectedItem]
    if (!open || !before || before.item.clipId === found.item.clipId) return
    if (open.isolates || open.places || !toolsFor(before).includes(open)) return
    void session.confirm()
    this.pick(found)
    const tool = toolsFor(found).find(({ panel }) => panel === open.panel)
    if (tool && tool.isReady?.(session) !== false) session.begin(tool.kind)
  }

  /** Chooses an item, and the rows of its section show one by one. */
  pick(found: Found | null): void {
    this.open.value = found && found.list !== 'videoClips' ? found.list : null
    this.choose(found?.item.clipId ?? null)
  }

  /** Chooses an item, or lets go of all. The playhead goes into it where it is not there. */
  choose(id: string | null): void {
    const { session } = this
    const found = find(session.shown.value, id)
    // Whoever lets go of a clip is done with its tools.
    if (!found && session.selectedItem?.list === 'videoClips') this.way.value = []
    session.selected.value = found && id
    if (found?.list === 'videoClips') this.open.value = null
    const { middle } = this
    if (found && !(found.item.startSec <= middle && middle < endOf(found.item))) this.settleIn(found.item)
    // One that only moves into the picture now would be an empty frame.
    if (found?.item.text) session.written.value = id
    if (!found) this.chooseClip()
  }
}
