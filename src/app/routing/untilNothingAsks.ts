import { navigator } from '@/app/routing/navigator'

/** Completes when no dialog and no sheet is open: two questions at once are one too many. */
export async function untilNothingAsks(): Promise<void> {
  while (navigator().top && navigator().top?.kind !== 'page')
    await new Promise<void>((resolve) => {
      const stop = navigator().routes.listen(() => {
        stop()
        resolve()
      })
    })
}
