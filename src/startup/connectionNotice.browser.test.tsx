import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ConnectionNotice } from '@/startup/ConnectionNotice'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

const notice = page.getByRole('status')

/** What the build puts into the page while it loads a file of code. Nothing answers for it: the test says when it is there. */
function loadCode(): HTMLLinkElement {
  const link = Object.assign(document.createElement('link'), { rel: 'modulepreload' })
  document.head.append(link)
  onTestFinished(() => link.remove())
  return link
}

it('says that something opens from a tap until all of its code is there', async () => {
  await render(<ConnectionNotice />)
  vi.spyOn(navigator.userActivation, 'isActive', 'get').mockReturnValue(true)
  const [code, more] = [loadCode(), loadCode()]
  await expect.element(notice).toHaveTextContent('Opening…')
  code.dispatchEvent(new Event('load'))
  await expect.element(notice).toBeVisible()
  more.dispatchEvent(new Event('error'))
  await expect.element(notice).not.toBeInTheDocument()
})
