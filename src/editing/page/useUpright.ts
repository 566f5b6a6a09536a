import { usePortraitLayout, useScreenMetrics } from '@/app/screen'

/** On a phone that lies on its side a panel below the picture would leave no room for it. */
const lowestUpright = 500

/** Whether the tools stand below what is edited; else they stand beside it. */
export function useUpright(): boolean {
  const { width, fullHeight } = useScreenMetrics()
  return usePortraitLayout() && !(fullHeight < lowestUpright && width > fullHeight)
}
