import { createContext, useContext } from 'react'
import { type EditingStage, useStage } from '@/editing/canvas/stage'
import type { FacePlace } from '@/engine/vision/visionEngine'
import type { Point } from '@/gui_widgets/images/panZoom'
import type { Value } from '@/platform/notifier'

/** Something that a person can mark a part of: a photo, or a frame of a film. */
export interface Markable {
  /** What shows of it. */
  readonly shown: Value<{ readonly image: ImageBitmap; readonly width: number; readonly height: number } | null>
  /** The picture as it was taken, where somebody is hidden in what shows: things are found in that. */
  readonly taken?: ImageBitmap
  /** It is a frame of a film. */
  readonly isFrame?: boolean
  /** While it is the same object, what was found in the picture counts. */
  readonly looked: object
  /** Where somebody touched it before it was there. */
  readonly touched?: Point
  /** People are marked more easily from close by. */
  findFaces(): Promise<readonly FacePlace[]>
}

export const MarkableContext = createContext<Markable | null>(null)

/** What is being marked, with the stage that it stands on. */
export function useMarkable(): EditingStage & { readonly picture: Markable } {
  const picture = useContext(MarkableContext)
  if (!picture) throw new Error('Nothing is here that could be marked')
  return { ...useStage(), picture }
}
