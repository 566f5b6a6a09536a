import { type ItemList, isMedia, isSound, type TimelineItem } from '@/engine/film/film'
import { filmFilePath } from '@/engine/film/filmFiles'
import { fadesOf, fileSecond } from '@/engine/film/times'
import { animationIn, animationSlots } from '@/gui_editor_video/film/edits/animations'
import type { LevelStore } from '@/gui_editor_video/sound/soundLevels'
import { voiceEffectName } from '@/gui_editor_video/sound/voiceEffectList'
import { itemName } from '@/gui_editor_video/timeline/itemNames'
import { animationBand, fades, keyframeMark, tileText, waveform } from '@/gui_editor_video/timeline/painters'
import type { Place } from '@/gui_editor_video/timeline/places'
import { colorOf } from '@/gui_editor_video/timeline/sections'
import type { TimelineStrips } from '@/gui_editor_video/timeline/TimelineStrips'
import { cssColor } from '@/gui_widgets/theme/color'
import { rootColorScheme } from '@/gui_widgets/theme/theme'

export const tileCorner = 4

/** What the person sees of an item, in pixels of the timeline. */
export interface Tile extends Place {
  readonly item: TimelineItem
  readonly list: ItemList
  readonly top: number
  readonly height: number
  /** How far from its left edge others cover it. */
  readonly nameAt?: number
}

interface TileLook {
  readonly strips: TimelineStrips
  readonly levels: LevelStore
  /** The part of the timeline that is on the screen. */
  readonly visible: { readonly from: number; readonly to: number }
  /** Where the film ends, and all that hangs over its end. */
  readonly end: number
  /** All items show their keyframes but this one; undefined while none does. */
  readonly keyframesBut: string | null | undefined
}

/** Paints an item, and nothing outside of its tile. Whatever lies over it is painted later. */
export function paintTile(
  canvas: CanvasRenderingContext2D,
  tile: Tile,
  { strips, levels, visible, end, keyframesBut }: TileLook,
) {
  const { item, list, left, width, top, height, nameAt = 0 } = tile
  if (left > visible.to || left + width < visible.from) return
  const ground = rootColorScheme()
  canvas.save()
  canvas.beginPath()
  // A line of the ground shows between two tiles, also where one lies over the other.
  canvas.roundRect(left - 0.5, top, width + 1, height, tileCorner)
  canvas.fillStyle = cssColor(ground.background)
  canvas.fill()
  canvas.beginPath()
  canvas.roundRect(left + 0.5, top, Math.max(1, width - 1), height, tileCorner)
  canvas.clip()
  canvas.fillStyle = list === 'videoClips' ? cssColor(ground.surface2) : colorOf(list, item)
  canvas.fill()
  const secondWidth = width / item.durationSec
  if (isMedia(list)) {
    strips.draw(canvas, item, tile, { top, height, ...visible })
    for (const band of animationsOf(item)) animationBand(canvas, band, tile, secondWidth)
  } else {
    if (isSound(list)) paintSound(canvas, tile, { strips, levels, visible }, secondWidth)
    const sticker = item.stickerAssetPath && strips.picture(item.stickerAssetPath)
    // What has begun to the left of the screen is still called by its name.
    const start = Math.max(left + nameAt, visible.from) + 8
    if (sticker) {
      const scale = Math.min(1, (height - 6) / sticker.height)
      canvas.drawImage(sticker, start, top + 3, sticker.width * scale, sticker.height * scale)
    } else if (isSound(list)) {
      const names = [itemName(item), voiceEffectName(item.audioFilter)].filter(Boolean).join(' · ')
      tileText(canvas, names, start, top + 9, { size: 10 })
    } else tileText(canvas, itemName(item), start, top + height / 2, { font: item.text?.fontFamily })
  }
  if (keyframesBut !== undefined && keyframesBut !== item.clipId)
    for (const time of item.keyframeTimes) keyframeMark(canvas, left + time * secondWidth, top + height / 2)
  if (list !== 'videoClips' && left + width > end + 1) {
    // Nobody sees or hears that part.
    canvas.globalAlpha = 0.75
    canvas.fillStyle = cssColor(ground.background)
    canvas.fillRect(Math.max(left, end) - 0.5, top, width + 1, height)
  }
  canvas.restore()
}

function paintSound(
  canvas: CanvasRenderingContext2D,
  tile: Tile,
  { strips, levels, visible }: Pick<TileLook, 'strips' | 'levels' | 'visible'>,
  secondWidth: number,
): void {
  const { item, left } = tile
  const sound = item.audioFilePath && levels.of(filmFilePath(strips.film.procFolder, item.audioFilePath))
  if (sound) waveform(canvas, sound, tile, visible, (x) => fileSecond(item, (x - left) / secondWidth))
  const { in: fadeIn, out: fadeOut } = fadesOf(item)
  fades(canvas, tile, fadeIn * secondWidth, fadeOut * secondWidth)
}

const animationsOf = (item: TimelineItem) =>
  animationSlots.flatMap((slot) => animationIn(item, slot) ?? []).filter(({ from, to }) => from < to)
