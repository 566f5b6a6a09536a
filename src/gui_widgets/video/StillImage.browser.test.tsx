/*
 * Takes a picture through a failure while offline and back, with a fake platform whose online
 * value the test sets.
 */
import { expect, it } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { StillImage } from '@/gui_widgets/video/StillImage'
import { fakePlatform } from '@/platform/fake/fakePlatform'

it('brings back a picture that was lost with the connection', async () => {
  const platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  const dot = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"/>')}`
  await render(<StillImage src={dot} fit="cover" label="A dot" />)
  const picture = page.getByRole('img', { name: 'A dot' })
  // Offline has to come before the error: the failure is cleared when online turns true again, and
  // without a change that effect would not run.
  platform.device.online.value = false
  picture.element().dispatchEvent(new Event('error'))
  await expect.element(picture).not.toBeInTheDocument()
  platform.device.online.value = true
  await expect.element(picture).toBeInTheDocument()
})
