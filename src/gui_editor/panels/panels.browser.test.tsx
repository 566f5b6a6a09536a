/*
 * Draws the real tool bar in a browser at a narrow and a wide size and measures whether a long
 * word stays on one line within its button.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Tool } from '@/app/tools'
import type { Engine } from '@/engine/engine'
import { ToolBar } from '@/gui_editor/bar/ToolBar'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

it.each([390, 1280])('draws a long word of a tool smaller instead of breaking it, %i wide', async (width) => {
  const tools = (['cut', 'colorize'] as const).map(
    (kind): Tool => ({
      kind,
      name: 'common.backgroundEraser',
      group: 'photoEdit',
    }),
  )
  appRegistry().add({ tools })
  await render(<ToolBar tools={tools} open={null} upright={width < 800} onTool={() => {}} />)
  // Measured before the fonts are there, the word would have the width of another font.
  await document.fonts.ready
  // The range covers `Background` alone. A range has a rectangle for each line it touches, so a
  // broken word would give two.
  const word = document.createRange()
  const label = page.getByText('Background Eraser').first().element()
  word.setStart(label.firstChild!, 0)
  word.setEnd(label.firstChild!, 'Background'.length)
  await vi.waitFor(() => expect(word.getClientRects()).toHaveLength(1))
  const button = label.closest('button')!.getBoundingClientRect()
  expect(word.getBoundingClientRect().width).toBeLessThanOrEqual(button.width)
})
