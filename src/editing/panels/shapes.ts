import { useTexts } from '@/l10n/useTexts'

/** Shapes that a photo can get, with width over height; `ratio` keeps its own, and in `free` every side goes by itself. */
export const shapes = {
  ratio: null,
  free: null,
  story: 9 / 16,
  portrait: 3 / 4,
  oneOne: 1,
  threeFour: 3 / 4,
  sixteenNine: 16 / 9,
  fiveFour: 5 / 4,
  oneTwo: 1 / 2,
  twoThree: 2 / 3,
  fourThree: 4 / 3,
  nineTwenty: 9 / 20,
  threeTwo: 3 / 2,
} as const
export type Shape = keyof typeof shapes

/** Those whose name is the same in every language. */
export const writtenShapes = {
  oneOne: '1:1',
  threeFour: '3:4',
  sixteenNine: '16:9',
  fiveFour: '5:4',
  oneTwo: '1:2',
  twoThree: '2:3',
  fourThree: '4:3',
  nineTwenty: '9:20',
  threeTwo: '3:2',
}

/** All shapes, to be chosen from. */
export function useShapeOptions() {
  const { original, freeShape, story, portrait } = useTexts('editor')
  const names: Record<Shape, string> = { ratio: original, free: freeShape, story, portrait, ...writtenShapes }
  return (Object.keys(shapes) as Shape[]).map((key) => ({ key, label: names[key], icon: key }))
}
