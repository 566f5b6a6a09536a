export interface Box {
  x: number
  y: number
  width: number
  height: number
}

export interface Face {
  box: Box // forehead to chin, in pixels of the picture
  angle: number // how far the head leans, in radians, clockwise
  score: number // 0 to 1
  /**
   * 478 points, the last ten on the irises, each x, y, z in pixels of the picture; z grows away from the viewer. A full
   * profile has none.
   */
  landmarks: Float32Array | null
  clear?: Clearness
}

/** How surely the lips and the eyes are seen: near 1 in the open, near 0 under hair, hands and dark glasses. */
export type Clearness = Readonly<Record<'lips' | 'right' | 'left', number>>

/** Long work awaits this every few milliseconds: a worker reads its messages there, and ends the work by throwing. */
export type Breathe = () => Promise<void>

/** What can be seen of a face, and what lies before it. Shares from 0 to 1, at places of the picture. */
export interface Surface {
  /** The face itself: no hair, hand, glasses or background. */
  bareAt(x: number, y: number): number
  /** Glasses, a hat, headphones. */
  wornAt(x: number, y: number): number
}
