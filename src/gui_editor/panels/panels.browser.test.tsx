import { beforeEach, expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import { updateScreenMetrics } from '@/app/screen'
import type { Tool } from '@/app/tools'
import type { Engine } from '@/engine/engine'
import { ToolBar } from '@/gui_editor/bar/ToolBar'
import { toolRowWidth } from '@/gui_editor/panels/ExpandingToolRow'
import { Switch } from '@/gui_editor/panels/Switch'
import { ValueSlider } from '@/gui_editor/panels/ValueSlider'
import { ToolPageHost } from '@/gui_editor/ToolPageHost'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

it('opens a tool row as wide as its tools', () => {
  expect([toolRowWidth(0, 0, 4), toolRowWidth(1, 0, 4)]).toEqual([44, 198])
})

it('takes a value back to where it started', async () => {
  const onReset = vi.fn()
  const ignore = () => {}
  await render(<ValueSlider label="Glow" onChanged={ignore} onChangeEnd={ignore} onReset={onReset} />)
  const slider = page.getByRole('slider', { name: 'Glow' })
  slider.element().focus()
  await userEvent.keyboard('{ArrowRight}{ArrowRight}')
  await expect.element(slider).toHaveValue('2')
  await page.getByRole('button').click()
  await expect.element(slider).toHaveValue('0')
  expect(onReset).toHaveBeenCalledOnce()
})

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
  await document.fonts.ready
  const word = document.createRange()
  const label = page.getByText('Background Eraser').first().element()
  word.setStart(label.firstChild!, 0)
  word.setEnd(label.firstChild!, 'Background'.length)
  await vi.waitFor(() => expect(word.getClientRects()).toHaveLength(1))
  const button = label.closest('button')!.getBoundingClientRect()
  expect(word.getBoundingClientRect().width).toBeLessThanOrEqual(button.width)
})

it('switches to the other side', async () => {
  const onChange = vi.fn()
  await render(<Switch on label="Sound" onChange={onChange} />)
  await page.getByRole('switch', { name: 'Sound', checked: true }).click()
  expect(onChange).toHaveBeenCalledWith(false)
})

it('shows on a wide screen the form of a tool that is chosen beside it', async () => {
  await page.viewport(1280, 800)
  updateScreenMetrics({ width: 1280, height: 800, safe: { top: 0, right: 0, bottom: 0, left: 0 } })
  const options = ['Hair', 'Beard'] as const
  const forms = options.map((label) => ({ label, thumbnail: null, page: <p>{`${label} page`}</p> }))
  const screen = await render(<ToolPageHost options={[forms[0]!, forms[1]!]} />)
  await expect.element(screen.getByText('Hair page')).toBeInTheDocument()
  await screen.getByRole('button', { name: 'Beard' }).click()
  await expect.element(screen.getByText('Beard page')).toBeInTheDocument()
})
