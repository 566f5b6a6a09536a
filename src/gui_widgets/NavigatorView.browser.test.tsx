/*
 * Runs the navigator's view in a browser and checks how pages, sheets and dialogs treat focus,
 * touch, keys, the window title and content that cannot be drawn. Each test starts from one page
 * with two buttons, which share a mock, and an output that tells whether its route is current. The
 * tests then put routes on top and look at the document and the navigator's stack.
 */
import { useState } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import type { Engine } from '@/engine/engine'
import { NavigatorView } from '@/gui_widgets/NavigatorView'
import { showWarningConfirm } from '@/gui_widgets/popups/messages'
import { runWithBusyIndicator } from '@/gui_widgets/popups/runWithBusyIndicator'
import { showSheet } from '@/gui_widgets/popups/showAppPopup'
import { useIsCurrentRoute } from '@/gui_widgets/routeContext'
import { showTheme } from '@/gui_widgets/theme/showTheme'
import { fakePlatform } from '@/platform/fake/fakePlatform'

const Currency = () => <output>{useIsCurrentRoute() ? 'current' : 'covered'}</output>
const onTap = vi.fn()

/**
 * Dismiss removes itself when it is pressed, while the text in its section stays. The buttons on
 * either side show where the keyboard goes on from.
 */
function Parts() {
  const [there, setThere] = useState(true)
  return (
    <>
      <button type="button">Before</button>
      <section>
        {there && (
          <button type="button" onClick={() => setThere(false)}>
            Dismiss
          </button>
        )}
        <p>Gone</p>
      </section>
      <button type="button">After</button>
    </>
  )
}

beforeEach(async () => {
  // The mock is shared by all tests, so calls and implementations of the one before must go.
  onTap.mockReset()
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  showTheme()
  const content = (
    <>
      <button type="button" onClick={onTap}>
        First
      </button>
      <button type="button" onClick={onTap}>
        Second
      </button>
      <Currency />
    </>
  )
  // Set before rendering, so that the view takes this page for the one that was there from the
  // beginning and gives it no way in.
  navigator().replaceAll({ name: '/', kind: 'page', content })
  await render(<NavigatorView />)
})

const focused = () => document.activeElement?.textContent

it('keeps a page as it was below a dialog, out of reach, and gives the focus back', async () => {
  // The click also leaves the focus on this button, which is where it must return at the end.
  await page.getByRole('button', { name: 'Second' }).click()
  const answer = showWarningConfirm('Delete it?')
  const dialog = page.getByRole('dialog', { name: 'Delete it?' })
  await expect.element(dialog).toBeVisible()
  expect(document.querySelector('output')?.textContent).toBe('covered')
  // Round and round: the focus never leaves the dialog for the page.
  for (let step = 0; step < 5; step++) {
    await userEvent.tab()
    expect(['First', 'Second']).not.toContain(focused())
  }
  await userEvent.keyboard('{Escape}')
  // Leaving with Escape counts as a no.
  expect(await answer).toBe(false)
  await expect.poll(focused).toBe('Second')
  expect(document.querySelector('output')?.textContent).toBe('current')
})

it('keeps the place of somebody whose button goes away', async () => {
  void navigator().push({ name: 'parts', kind: 'page', content: <Parts /> })
  await page.getByRole('button', { name: 'Dismiss' }).click()
  await expect.poll(focused).toBe('Gone')
  await userEvent.tab()
  // The place was kept inside the section: from the top of the document, Tab would have reached
  // Before instead.
  expect(focused()).toBe('After')
})

/**
 * Undo can be pressed twice, from 2 to 0, and is then disabled; Again sets the count back to 2 and
 * enables it.
 */
function Steps() {
  const [left, setLeft] = useState(2)
  return (
    <>
      <h1>Steps</h1>
      <nav aria-label="Steps">
        <button type="button" disabled={!left} onClick={() => setLeft(left - 1)}>
          Undo
        </button>
        <button type="button" onClick={() => setLeft(2)}>
          Again
        </button>
      </nav>
    </>
  )
}

it('keeps the place of somebody whose button is of no use for a while, and gives the button back', async () => {
  void navigator().push({ name: 'steps', kind: 'page', content: <Steps /> })
  const undo = page.getByRole('button', { name: 'Undo' })
  await expect.element(undo).toBeVisible()
  ;(undo.element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}{Enter}')
  // The second press disabled the focused button, so the focus waits on the navigation element
  // around it.
  await expect.poll(() => document.activeElement).toBe(page.getByRole('navigation').element())
  // Another press must not do what the next button does.
  await userEvent.keyboard('{Enter}')
  // Had the focus moved on to Again, that press would have set the count to 2 and enabled Undo.
  await expect.element(undo).toBeDisabled()
  ;(page.getByRole('button', { name: 'Again' }).element() as HTMLElement).click()
  // A click made by script does not move the focus itself, so its return to Undo is the view's
  // doing.
  await expect.poll(focused).toBe('Undo')
})

it('says which page is open, also in the window', async () => {
  const app = document.title
  const steps = navigator().push({ name: 'steps', kind: 'page', content: <Steps /> })
  await expect.element(page.getByRole('region', { name: 'Steps' })).toHaveFocus()
  expect(document.title).toBe(`Steps – ${app}`)
  // Without a heading the sheet is named by its text, and neither the button nor the bare 0 will
  // do for that.
  void showSheet(
    <>
      <button type="button">Skip</button>
      <p>0</p>
      <p>Three ways to begin</p>
    </>,
  )
  await expect.element(page.getByRole('dialog', { name: 'Three ways to begin' })).toBeVisible()
  // A sheet has a name of its own but leaves the window's title to the page below.
  expect(document.title).toBe(`Steps – ${app}`)
  navigator().popToFirst()
  // The promise of a pushed page settles when the page is closed, here together with the sheet
  // above it.
  await steps
  await expect.poll(() => document.title).toBe(app)
})

it('lets a sheet be drawn down by its content, unless that can be scrolled back', async () => {
  void showSheet(
    <div data-testid="list" style={{ height: 300, overflow: 'auto' }}>
      <p style={{ height: 900 }}>A long list</p>
    </div>,
  )
  const list = page.getByTestId('list')
  await expect.element(list).toBeVisible()
  const element = list.element()
  const touch = (name: string, y: number) => {
    const touches = [new Touch({ identifier: 1, target: element, clientX: 50, clientY: y })]
    const cancelable = { bubbles: true, cancelable: true }
    element.dispatchEvent(new TouchEvent(name, { ...cancelable, touches, changedTouches: touches }))
  }
  // The finger goes from 100 to 400, so a sheet that follows it has moved by 300 pixels. The
  // parent of the list is the sheet's card, which carries the transform.
  const draw = () => {
    touch('touchstart', 100)
    for (const y of [120, 200, 400]) touch('touchmove', y)
    return element.parentElement!.style.transform
  }
  await expect.poll(draw).toBe('translateY(300px)')
  // A cancelled touch ends the movement without closing the sheet, however far it was drawn.
  touch('touchcancel', 400)
  element.scrollTop = 40
  // With 40 pixels left to scroll back, the same movement belongs to the list and the card stays
  // put.
  expect(draw()).toBe('')
  touch('touchend', 400)
  expect(navigator().top?.kind).toBe('sheet')
  element.scrollTop = 0
  draw()
  touch('touchend', 400)
  await expect.poll(() => navigator().top?.kind).toBe('page')
})

it('leaves out what moves by itself below another page', async () => {
  const colours = { color: ['red', 'blue'] }
  // An endless animation keeps the browser recalculating styles for as long as its element is
  // drawn.
  document.querySelector('output')!.animate(colours, { duration: 1000, iterations: Number.POSITIVE_INFINITY })
  void navigator().push({ name: '/above', kind: 'page', content: <p>Above</p> })
  const styled = async () => {
    // The metric counts up from the start, so only the difference between two readings tells what
    // happened in between.
    const { metrics } = (await cdp().send('Performance.getMetrics')) as { metrics: { name: string; value: number }[] }
    return metrics.find(({ name }) => name === 'RecalcStyleCount')!.value
  }
  await cdp().send('Performance.enable')
  const whileFramesPass = async () => {
    const before = await styled()
    for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame)
    return (await styled()) - before
  }
  // The new page needs some styling for its own way in, so the count is polled until five frames
  // pass without any.
  await expect.poll(whileFramesPass).toBe(0)
})

it('answers with the button that was pressed', async () => {
  const answer = showWarningConfirm('Delete it?', { confirmLabel: 'Delete' })
  await page.getByRole('button', { name: 'Delete' }).click()
  expect(await answer).toBe(true)
  // A closed route stays in the document for its way out, so the dialog is not gone at once.
  await expect.poll(() => document.querySelector('[role=dialog]')).toBeNull()
})

it('closes a sheet with a tap beside it, unless its guard says no', async () => {
  const answer = showSheet(<p>Sizes</p>)
  const sheet = navigator().top!
  let allowed = false
  // The guard reads the variable at each attempt, so changing it later lets the same sheet go.
  navigator().guard(sheet, () => allowed)
  await expect.element(page.getByText('Sizes')).toBeVisible()
  const tapBeside = () => userEvent.click(document.body, { position: { x: 100, y: 40 } })
  await tapBeside()
  expect(navigator().top).toBe(sheet)
  allowed = true
  await tapBeside()
  expect(await answer).toBeUndefined()
})

it('keeps a sheet that was opened with a double tap; what stays there takes both', async () => {
  await page.getByRole('button', { name: 'Second' }).dblClick()
  expect(onTap).toHaveBeenCalledTimes(2)
  onTap.mockImplementationOnce(() => void showSheet(<p>Sizes</p>))
  await page.getByRole('button', { name: 'First' }).dblClick()
  // Two calls came from the first double tap and one from this one. Its second tap reached neither
  // the button nor the barrier, which would have closed the sheet.
  expect([onTap.mock.calls.length, navigator().top?.kind]).toEqual([3, 'sheet'])
  await userEvent.click(document.body, { position: { x: 300, y: 40 } })
  await expect.poll(() => navigator().top?.kind).toBe('page')
})

it('takes neither touch nor key while the app is busy', async () => {
  // This also puts the focus on the button, so that Enter would press it again if keys came
  // through.
  await page.getByRole('button', { name: 'First' }).click()
  expect(onTap).toHaveBeenCalledTimes(1)
  let finish = () => {}
  // The promise is resolved from outside, so the app stays busy until the test calls finish.
  const run = runWithBusyIndicator(() => new Promise<void>((resolve) => (finish = resolve)), { showAfter: 0 })
  await expect.element(page.getByRole('progressbar')).toBeVisible()
  await userEvent.keyboard('{Enter}')
  await userEvent.click(document.body, { position: { x: 20, y: 20 } })
  expect(onTap).toHaveBeenCalledTimes(1)
  finish()
  await run
  await userEvent.keyboard('{Enter}')
  // Enter works again without another click, so the button has its focus back.
  expect(onTap).toHaveBeenCalledTimes(2)
})

const Broken = () => {
  throw new Error('broken')
}

it('loses only what cannot be drawn', async () => {
  // The broken dialog is closed by the view itself, which settles its promise without an answer
  // and leaves a message.
  expect(await navigator().push({ name: 'dialog', kind: 'dialog', content: <Broken /> })).toBeUndefined()
  await expect.element(page.getByRole('alert')).toHaveTextContent('An error occurred')
  void navigator().push({ name: 'page', kind: 'page', content: <Broken /> })
  // A broken page stays on the stack and offers a way back, and the page below still works
  // afterwards.
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'First' }).click()
  expect(onTap).toHaveBeenCalledOnce()
})
