import { navigator } from '@/app/routing/navigator'

async function untilRoutes(isThere: () => boolean): Promise<void> {
  while (!isThere())
    await new Promise<void>((resolve) => {
      const stop = navigator().routes.listen(() => {
        stop()
        resolve()
      })
    })
}

/** Completes when no dialog and no sheet is open: two questions at once are one too many. */
export const untilNothingAsks = (): Promise<void> => untilRoutes(() => (navigator().top?.kind ?? 'page') === 'page')

/** Completes when the person is back on the first page, where a question meets them in the middle of nothing. */
export const untilHome = (): Promise<void> => untilRoutes(() => navigator().routes.value.length <= 1)
