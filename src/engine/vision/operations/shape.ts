import { farthestMove, type Moves } from '@/engine/gpu/moves'
import type { Apart } from '@/engine/gpu/passes'
import { turnedPicture } from '@/engine/gpu/wholePicture'
import { type Crop, partOf } from '@/engine/vision/crop'
import { type Stretch, stretched } from '@/engine/vision/lines'
import { passes, redraw } from '@/engine/vision/operations/colors'
import type { SessionState } from '@/engine/vision/session'

/** Bends the picture as the grid says; with `apart` only the people in it. */
export async function warp(session: SessionState, moves: Moves, apart?: Apart): Promise<void> {
  const card = passes()
  const layers = apart && (await card.uploadApart(apart))
  const grid = card.gpu.uploadGrid(moves.values, moves.columns, moves.rows)
  const farthest = farthestMove(moves)
  try {
    await redraw(session, card, farthest, (source, frame) =>
      farthest > 0 ? card.warp(source, source, grid, frame, layers) : source,
    )
  } finally {
    card.gpu.release(grid)
    if (layers) card.releaseApart(layers)
  }
}

export async function stretch(session: SessionState, values: Stretch): Promise<void> {
  const { pixels } = session.needBase()
  const result = stretched(pixels, values)
  session.output = result === pixels ? null : result
}

export async function crop(session: SessionState, values: Crop): Promise<void> {
  const { pixels } = session.needBase()
  const part = partOf(pixels, values)
  const whole = part.width === pixels.width && part.height === pixels.height
  const changes = !whole || part.across[0] !== 1 || part.down[1] !== 1
  session.output = changes ? await turnedPicture(passes(), pixels, part, session.tasks.breathe) : null
}
