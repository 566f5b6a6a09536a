import type { Looks } from '@/engine/looks/looks'
import type { VisionSession } from '@/engine/vision/visionEngine'

/** A function of the engine, and what it gets. */
type EngineCall = {
  readonly [N in keyof VisionSession]: readonly [name: N, ...Parameters<VisionSession[N]>]
}[keyof VisionSession]

/**
 * What was done to a picture, as plain data: looks, or a call of the engine for what no looks can say. It is done to a copy
 * as large as the screen first, then to the whole picture, so every place, size and radius in it is a share of the picture.
 */
export type Asked = Looks | EngineCall

/** What a tool does. Where it depends on the size of the picture, or is only known a moment later, a function tells. */
export type Edit = Asked | ((picture: Size) => Asked | Promise<Asked>)

interface Size {
  readonly width: number
  readonly height: number
}

export const askedFor = async (edit: Edit, picture: Size): Promise<Asked> =>
  typeof edit === 'function' ? edit(picture) : edit

const isCall = (asked: Asked): asked is EngineCall => Array.isArray(asked)

export async function apply(edit: Edit, vision: VisionSession): Promise<unknown> {
  const asked = typeof edit === 'function' ? await edit(await vision.size()) : edit
  if (!isCall(asked)) return vision.draw(asked)
  const [name, ...values] = asked
  return (vision[name] as (...values: unknown[]) => Promise<unknown>)(...values)
}

/** Looks can be drawn at every frame. */
export const looksIn = (edit: Edit | null): Looks | null =>
  edit && typeof edit !== 'function' && !isCall(edit) ? edit : null
