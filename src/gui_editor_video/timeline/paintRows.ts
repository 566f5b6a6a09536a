import type { VideoProjectDocument } from '@/engine/film/film'
import { filmEnd } from '@/engine/film/times'
import { followers } from '@/gui_editor_video/items/itemKinds'
import { linkBracket } from '@/gui_editor_video/timeline/painters'
import { tileCorner } from '@/gui_editor_video/timeline/paintTile'
import { type Row, rowHeight } from '@/gui_editor_video/timeline/sections'
import { cssColor } from '@/gui_widgets/theme/color'
import { rootColorScheme } from '@/gui_widgets/theme/theme'

/** In pixels from the film's start: the place behind the icons of rows that belong together, and the bracket beside it. */
const iconsFrom = -38.5
const iconsWidth = 25
const bracketWidth = 18.5

/** The ground of the rows, as long as the film. A bracket from the clips, at `top`, tells which of them can stay with those. */
export function paintRows(
  canvas: CanvasRenderingContext2D,
  rows: readonly Row[],
  film: VideoProjectDocument,
  { zoom, top }: { zoom: number; top: number },
): void {
  const { surface1, surface3, accent } = rootColorScheme()
  canvas.fillStyle = cssColor(surface1)
  const box = (x: number, y: number, width: number, height: number, corner: number) => {
    canvas.beginPath()
    canvas.roundRect(x, y, width, height, corner)
    canvas.fill()
  }
  for (const row of rows) box(0, row.top, filmEnd(film) * zoom, rowHeight, tileCorner)

  const linked = rows.filter(({ list, rowIndex }) => rowIndex === null && followers.includes(list))
  const [first, last] = [linked[0], linked.at(-1)]
  if (!first || !last || !followers.some((list) => film[list].length)) return
  box(iconsFrom, first.top, iconsWidth, last.top + rowHeight - first.top, iconsWidth / 2)
  const place = { left: iconsFrom - bracketWidth, width: bracketWidth, top, height: first.top + rowHeight / 2 - top }
  linkBracket(canvas, place, cssColor(film.linkMode ? accent : surface3))
}
