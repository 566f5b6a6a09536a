import { useState } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { type EditingStage, StageContext } from '@/editing/canvas/stage'
import { MarkupPanel } from '@/editing/marking/MarkupPanel'
import { type Markable, MarkableContext } from '@/editing/marking/markable'
import type { Engine } from '@/engine/engine'
import { maskPixels } from '@/engine/pixels'
import { PanZoomController } from '@/gui_widgets/images/panZoom'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ValueNotifier } from '@/platform/notifier'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

const picture = {
  shown: new ValueNotifier({ width: 200, height: 100 }),
  findFaces: async () => [],
} as unknown as Markable
const zoom = new PanZoomController()

function Editor({ onChange }: { onChange: (mask: Blob | null) => void }) {
  const [overlay, setOverlay] = useState<HTMLElement | null>(null)
  return (
    <StageContext value={{ overlay, zoom, setOwnHistory: () => {} } as unknown as EditingStage}>
      <div ref={setOverlay} style={{ position: 'relative', inlineSize: 200, blockSize: 100 }} />
      <MarkableContext value={picture}>
        <MarkupPanel tools={['brush', 'erase']} onChange={onChange} />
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
  expect([data[0], data[(50 * 200 + 100) * 4]]).toEqual([0, 255])

  await unmark.click()
  const wipe = (x: number) => {
    zoom.strokes!.begin(new PointerEvent('pointerdown', { clientX: left + x, clientY: top + 50 }))
    zoom.strokes!.end()
  }
  // Beside the mark there is nothing to take away.
  const calls = onChange.mock.calls.length
  wipe(10)
  // A finger leaves crumbs, which count for nothing.
  wipe(100.5)
  await expect.poll(() => onChange.mock.lastCall?.[0]).toBeNull()
  expect(onChange).toHaveBeenCalledTimes(calls + 1)
  await page.getByRole('button', { name: 'Reset' }).click()
  await expect.poll(() => onChange.mock.lastCall?.[0]).toBeNull()
  await expect.element(page.getByRole('button', { name: 'Brush' })).toHaveAttribute('aria-pressed', 'true')
})
