/*
 * Presses real keys in a browser while a sheet lies over a page that uses useKeys, then again once
 * the sheet is gone. The mocks count what reaches the page, and their counts add up over the whole
 * test, so the order of the key presses matters.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { navigator } from '@/app/routing/navigator'
import { useKeys } from '@/editing/page/keys'
import type { Engine } from '@/engine/engine'
import type { StepHistory } from '@/gui_widgets/bars/resultActions'
import { NavigatorView } from '@/gui_widgets/NavigatorView'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

/**
 * letGo answers true, as if something had been open, so useKeys also prevents the default of that
 * Escape.
 */
const [undo, redo, letGo] = [vi.fn(), vi.fn(), vi.fn(() => true)]
const histories: readonly StepHistory[] = [
  {
    canStepBack: () => true,
    canStepForward: () => true,
    stepBack: undo,
    stepForward: redo,
    changes: { listen: () => () => {} },
  },
]

function Editor() {
  useKeys(histories, letGo)
  return <p>editor</p>
}

it('leaves its keys to whatever lies above the page', async () => {
  const calls = () => [undo, redo, letGo].map((one) => one.mock.calls.length)
  void navigator().push({ name: 'editor', kind: 'page', content: <Editor /> })
  void navigator().push({ name: 'help', kind: 'sheet', content: <p>help</p> })
  await render(<NavigatorView />)

  await userEvent.keyboard('{Control>}z{/Control}')
  // This Escape closes the sheet and must not count for the page too, although the editor is on
  // top right afterwards.
  await userEvent.keyboard('{Escape}')
  expect(navigator().top?.name).toBe('editor')
  expect(calls()).toEqual([0, 0, 0])

  await userEvent.keyboard('{Control>}z{/Control}')
  await userEvent.keyboard('{Control>}{Shift>}z{/Shift}{/Control}')
  await userEvent.keyboard('{Escape}')
  expect(calls()).toEqual([1, 1, 1])
})
