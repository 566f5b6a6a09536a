/*
 * Runs MarkupPanel in a browser with a fake platform and, where things are to be found, a fake
 * `vision.things`. Strokes are begun and ended directly on the shared `zoom`, while buttons and
 * keys are worked through the page. Results are mostly read from the mask that `onChange` got
 * last, and since masks are made asynchronously, the tests poll for them.
 */
import { useState } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { Deferred } from '@/app/logging/runner'
import { type EditingStage, StageContext } from '@/editing/canvas/stage'
import { MarkupPanel } from '@/editing/marking/MarkupPanel'
import { type Markable, MarkableContext } from '@/editing/marking/markable'
import type { MarkTool } from '@/editing/marking/marks'
import type { Engine } from '@/engine/engine'
import { maskPixels } from '@/engine/pixels'
import { PanZoomController } from '@/gui_widgets/images/panZoom'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ValueNotifier } from '@/platform/notifier'

// A new environment before each test keeps a `things` fake set by one test from reaching the next.
beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

/**
 * Without an `image` the loupe returns early and stays hidden; the brush and the mask need only
 * the size.
 */
const picture = {
  shown: new ValueNotifier({ width: 200, height: 100 }),
  findFaces: async () => [],
} as unknown as Markable
const zoom = new PanZoomController()

interface EditorProps {
  onChange: (mask: Blob | null) => void
  tools?: readonly MarkTool[]
  marked?: Markable
}

function Editor({ onChange, tools = ['brush', 'erase'], marked = picture }: EditorProps) {
  // State rather than a ref, so that the panel renders again with the overlay once the element is
  // there.
  const [overlay, setOverlay] = useState<HTMLElement | null>(null)
  return (
    <StageContext value={{ overlay, zoom, setOwnHistory: () => {} } as unknown as EditingStage}>
      <div ref={setOverlay} style={{ position: 'relative', inlineSize: 200, blockSize: 100 }} />
      <MarkableContext value={marked}>
        <MarkupPanel tools={tools} onChange={onChange} />
      </MarkableContext>
    </StageContext>
  )
}

it('marks with a tap of the brush, and tells when nothing is marked any more', async () => {
  const onChange = vi.fn<(mask: Blob | null) => void>()
  await render(<Editor onChange={onChange} />)
  const unmark = page.getByRole('button', { name: 'Unmark' })
  await expect.element(unmark).toBeDisabled()

  const { left, top } = page.getByTestId('marks').element().getBoundingClientRect()
  zoom.strokes!.begin(new PointerEvent('pointerdown', { clientX: left + 100, clientY: top + 50 }))
  zoom.strokes!.end()
  await expect.poll(() => onChange.mock.lastCall?.[0]).toBeInstanceOf(Blob)
  const { data } = await maskPixels(onChange.mock.lastCall![0]!)
  // Four bytes a pixel, rows of 200: the first index is the black corner, the second the red of
  // pixel 100, 50.
  expect([data[0], data[(50 * 200 + 100) * 4]]).toEqual([0, 255])

  await unmark.click()
  const wipe = (x: number) => {
    zoom.strokes!.begin(new PointerEvent('pointerdown', { clientX: left + x, clientY: top + 50 }))
    zoom.strokes!.end()
  }
  // Beside the mark there is nothing to take away.
  const calls = onChange.mock.calls.length
  // The brush starts at 50 of 100, which is 53 pixels wide. The mark spans about 73 to 127 and
  // this stroke ends near 37, so `takingAway` gives null.
  wipe(10)
  // A finger leaves crumbs, which count for nothing.
  wipe(100.5)
  // Half a pixel off leaves a thin sliver, by area at most some 27 places. That is below the limit
  // of 40, which is 2% of a tenth of the 20,000 places, so the stroke wipes all.
  await expect.poll(() => onChange.mock.lastCall?.[0]).toBeNull()
  expect(onChange).toHaveBeenCalledTimes(calls + 1)
  await page.getByRole('button', { name: 'Reset' }).click()
  await expect.poll(() => onChange.mock.lastCall?.[0]).toBeNull()
  await expect.element(page.getByRole('button', { name: 'Brush' })).toHaveAttribute('aria-pressed', 'true')
})

it.each([
  ['while the picture is looked at', false],
  ['before the picture is there', true],
])('a tap %s waits and then chooses the thing', async (_, isBefore) => {
  // Holds the study open until `complete()`, so the test can see that the tap waits.
  const looked = new Deferred()
  const mask = new OffscreenCanvas(200, 100)
  // Marks the left 150 of 200 columns, hence the share of 0.75, with x = 10 inside and x = 190
  // outside at the end.
  mask.getContext('2d')!.fillRect(0, 0, 150, 100)
  const at = vi.fn(async () => ({ mask: mask.transferToImageBitmap(), share: 0.75 }))
  const things = { study: () => looked.promise, at }
  setEnvironment(new AppEnvironment(fakePlatform(), { vision: { things } } as unknown as Engine))
  const marked: Markable = { ...picture, looked: {}, ...(isBefore && { touched: { x: 0.5, y: 0.5 } }) }
  const onChange = vi.fn<(mask: Blob | null) => void>()
  await render(<Editor onChange={onChange} tools={['touch', 'brush']} marked={marked} />)
  if (!isBefore) {
    const { left, top } = page.getByTestId('marks').element().getBoundingClientRect()
    zoom.strokes!.begin(new PointerEvent('pointerdown', { clientX: left + 100, clientY: top + 50 }))
    zoom.strokes!.end()
  }
  expect(onChange).not.toHaveBeenCalled()
  looked.complete()
  await expect.poll(() => onChange.mock.lastCall?.[0]).toBeInstanceOf(Blob)
  // Just the place, with no share as a second argument, because no marked thing lies there yet.
  expect(at).toHaveBeenCalledExactlyOnceWith({ x: 0.5, y: 0.5 })
  const { data } = await maskPixels(onChange.mock.lastCall![0]!)
  expect([10, 190].map((x) => data[(50 * 200 + x) * 4])).toEqual([255, 0])
})

it('marks by keys what lies under a cross', async () => {
  const at = vi.fn(async () => ({ mask: new OffscreenCanvas(200, 100).transferToImageBitmap(), share: 0.1 }))
  const things = { study: async () => {}, at }
  setEnvironment(new AppEnvironment(fakePlatform(), { vision: { things } } as unknown as Engine))
  await render(<Editor onChange={() => {}} tools={['brush', 'touch']} marked={{ ...picture, looked: {} }} />)
  const tap = page.getByRole('button', { name: 'Tap', exact: true })
  await expect.element(tap).toBeVisible()
  ;(tap.element() as HTMLElement).focus()
  // The first Enter chooses touch, and the cross appears and takes the focus. Two steps of 0.05
  // lead to 0.6, one of 0.01 with Shift leads up to 0.49, and the last Enter sets the mark there.
  await userEvent.keyboard('{Enter}{ArrowRight}{ArrowRight}{Shift>}{ArrowUp}{/Shift}{Enter}')
  await expect.poll(() => at.mock.lastCall).toEqual([{ x: expect.closeTo(0.6), y: expect.closeTo(0.49) }])
})

it('takes the brush where things cannot be found', async () => {
  // A rejected study turns the state to `failed`, and the panel must then take the next tool in
  // its list.
  const things = { study: () => Promise.reject(new Error('No model')) }
  setEnvironment(new AppEnvironment(fakePlatform(), { vision: { things } } as unknown as Engine))
  await render(<Editor onChange={() => {}} tools={['touch', 'brush']} marked={{ ...picture, looked: {} }} />)
  await expect.element(page.getByRole('button', { name: 'Brush' })).toHaveAttribute('aria-pressed', 'true')
})
