/*
 * Draws a page while the registry lacks its result, puts the result back within the same commit,
 * and expects the page's label to appear.
 */
import { useLayoutEffect } from 'react'
import { expect, it } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { checkPageRequest, loadSurfaceCached, surfaceRegistry } from '@/remote_ui/packages/surfaces'
import { RemoteSurfaceView } from '@/remote_ui/view/RemoteSurfaceView'

/**
 * Its layout effect runs before the passive effect in which the page host asks for its package, so
 * `run` falls between the host's first drawing and that request.
 */
function WhenDrawn({ run }: { run: () => void }) {
  useLayoutEffect(run, [run])
  return null
}

it('shows a page whose package arrives just after the first drawing', async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  const { key } = checkPageRequest('dialogs', 'projects_add')
  const loaded = await loadSurfaceCached(checkPageRequest('dialogs', 'projects_add'))
  const { results } = surfaceRegistry()
  // The host's first drawing reads this map, so the entry has to be gone before `render`.
  results.delete(key)
  await render(
    <>
      <RemoteSurfaceView
        package="dialogs"
        page="projects_add"
        data={{ page: { label: 'Begin' } }}
        slots={{ icon: () => null }}
      />
      <WhenDrawn run={() => results.set(key, loaded)} />
    </>,
  )
  await expect.element(page.getByText('Begin')).toBeVisible()
})
