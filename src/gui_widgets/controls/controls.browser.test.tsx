/*
 * Checks the controls in a real browser, because the results depend on layout, focus, computed
 * direction and the order of pointer events. Ordinary clicks and keys go through `page` and
 * `userEvent`; drags and pinches are made-up pointer events, placed relative to the slider or
 * given as plain client coordinates. Before each test the environment and the theme are set anew,
 * and `render` relies on both being there. Where a control settles later, the test polls instead
 * of reading once.
 */
import { useState } from 'react'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { AppSlider } from '@/gui_widgets/controls/AppSlider'
import { Button } from '@/gui_widgets/controls/Button'
import { Choices } from '@/gui_widgets/controls/Choices'
import { KitText } from '@/gui_widgets/controls/KitText'
import { TextField } from '@/gui_widgets/controls/TextField'
import { PanZoomView } from '@/gui_widgets/images/PanZoomView'
import { PanZoomController } from '@/gui_widgets/images/panZoom'
import { watchSecondTaps } from '@/gui_widgets/secondTaps'
import { showTheme } from '@/gui_widgets/theme/showTheme'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => {
  // The engine has no members, so a control rendered here must get by without calling it.
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  showTheme()
})

it('reports no change while the last one is still handled, but always the final value', async () => {
  // Holds the resolve function of the latest promise from `onChanged`; until it is called, that
  // change counts as still being handled.
  let handled = () => {}
  const onChanged = vi.fn(() => new Promise<void>((resolve) => (handled = resolve)))
  const onChangeEnd = vi.fn()
  await render(<AppSlider label="Blur" value={10} onChanged={onChanged} onChangeEnd={onChangeEnd} />)
  const slider = page.getByRole('slider', { name: 'Blur' })
  slider.element().focus()
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowRight}')
  // The value went 11, 12, 13, but only 11 was reported, since its promise is still open. The
  // `value` prop stays 10 throughout, so the slider counts on from its own value.
  expect(onChanged.mock.calls).toEqual([[11]])
  expect(onChangeEnd).toHaveBeenLastCalledWith(13)
  // Once the promise is settled, the next key is reported again: 13 becomes 14.
  handled()
  await userEvent.keyboard('{ArrowRight}')
  expect(onChanged).toHaveBeenLastCalledWith(14)
})

it('starts what costs something once for two quick taps', async () => {
  const [buy, undo] = [vi.fn(), vi.fn()]
  // `Button` asks `isSecondTap` only when it has a price, and that needs this watcher. Its return
  // value stops the watching, so that later tests are not affected.
  onTestFinished(watchSecondTaps())
  await render(
    <>
      <Button price={10} onClick={buy}>
        Generate
      </Button>
      <Button onClick={undo}>Undo</Button>
    </>,
  )
  for (const name of ['Generate', 'Undo']) await page.getByRole('button', { name }).dblClick()
  // The second click on the priced button is swallowed; the one without a price takes both.
  expect([buy.mock.calls.length, undo.mock.calls.length]).toEqual([1, 2])
})

it.each(['button', 'div'] as const)(
  'counts a click on a %s though its picture came while the mouse was pressed',
  async (Tag) => {
    const onClick = vi.fn()
    function Tile() {
      // Set on mouse down, this swaps the span for an image, so the element that was pressed is
      // gone when the mouse is released. The click has to reach the surrounding tag all the same.
      const [isLoaded, setLoaded] = useState(false)
      const box = { display: 'block', width: 80, height: 80 }
      return (
        <Tag
          role="button"
          aria-label="Open"
          style={{ width: 80 }}
          onMouseDown={() => setLoaded(true)}
          onClick={onClick}
        >
          {isLoaded ? <img alt="" style={box} /> : <span style={box} />}
        </Tag>
      )
    }
    await render(<Tile />)
    await page.getByRole('button', { name: 'Open' }).click()
    expect(onClick).toHaveBeenCalledOnce()
  },
)

describe('a drag of a slider', () => {
  const onChanged = vi.fn()
  const onChangeEnd = vi.fn()
  /** A slider from 0 to 100 that is 220 pixels long: two pixels are one step. */
  const show = async (more: object = {}, dir = 'ltr') => {
    // The two mocks are shared by the whole group, so calls from the test before would otherwise
    // be counted here.
    vi.clearAllMocks()
    await render(
      <div dir={dir} style={{ width: 220, display: 'flex' }}>
        <AppSlider label="Blur" value={50} onChanged={onChanged} onChangeEnd={onChangeEnd} {...more} />
      </div>,
    )
    const slider = page.getByRole('slider', { name: 'Blur' }).element().parentElement!
    slider.setPointerCapture = () => {} // made-up pointers cannot be captured
    const { left, top } = slider.getBoundingClientRect()
    // Sends one event at `x` pixels from the left edge, in both directions of writing. The scale
    // begins 10 pixels inside the box, so a tap at 170 means (170 - 10) / 2 = 80.
    return (type: string, x: number, y = 20, pointerType = 'mouse') =>
      slider.dispatchEvent(
        new PointerEvent(type, { bubbles: true, pointerId: 1, pointerType, clientX: left + x, clientY: top + y }),
      )
  }

  it('is reported at its end, also when it returned to its start or was cut short', async () => {
    const pointer = await show()
    // The thumb for 50 has its middle at 110. A press 3 pixels beside it keeps that distance: 40
    // pixels further gives 50 + 20 = 70, and coming back to 113 gives 50 again, not 52.
    pointer('pointerdown', 113)
    pointer('pointermove', 153)
    pointer('pointermove', 113)
    pointer('pointerup', 113)
    expect([onChanged.mock.calls[0], onChangeEnd.mock.calls]).toEqual([[70], [[50]]])
    pointer('pointerdown', 110)
    pointer('pointermove', 130)
    // The position of a cancel does not count: the drag ends at 60, where the last move left it.
    // The lost capture that follows must not report the end a second time.
    pointer('pointercancel', 0)
    pointer('lostpointercapture', 0)
    expect(onChangeEnd.mock.calls).toEqual([[50], [60]])
  })

  it('changes nothing when the finger scrolls the page', async () => {
    const pointer = await show()
    pointer('pointerdown', 20, 20, 'touch')
    // Moves 4 pixels across but 20 down, which makes it a scroll; not even the press may have been
    // reported by then.
    pointer('pointermove', 24, 40, 'touch')
    pointer('pointercancel', 24, 40, 'touch')
    expect([onChanged.mock.calls, onChangeEnd.mock.calls]).toEqual([[], []])
  })

  it('runs from the right in languages that do', async () => {
    const pointer = await show({}, 'rtl')
    pointer('pointerdown', 30)
    pointer('pointerup', 30)
    // Counted from the right edge: (220 - 30 - 10) / 2 = 90.
    expect(onChangeEnd.mock.calls).toEqual([[90]])
  })

  it('goes back to the start value with a double tap', async () => {
    const pointer = await show({ startValue: 0 })
    // However busy the machine is.
    const time = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(1)
    onTestFinished(() => time.mockRestore())
    // No finger hits the same place twice.
    for (const x of [170, 184])
      for (const type of ['pointerdown', 'pointerup']) {
        pointer(type, x, 20, 'touch')
        // Lets promise callbacks that are already waiting run before the next event, as they would
        // between real taps.
        await Promise.resolve()
      }
    // The first tap sets 80 as usual. The second, at 184, would mean 87 but gives the start value
    // 0, and both callbacks hear of both.
    expect([onChanged.mock.calls, onChangeEnd.mock.calls]).toEqual([
      [[80], [0]],
      [[80], [0]],
    ])
  })

  it('is caught near the start value', async () => {
    const pointer = await show({ startValue: 70 })
    for (const x of [145, 147, 153, 156]) {
      // Pressed far from the thumb, so that the place of the release alone decides the value, with
      // no distance to the thumb kept.
      pointer('pointerdown', 20)
      pointer('pointerup', x)
    }
    // The start value 70 lies at 150. Releases 3 pixels to either side, at 147 and 153, are drawn
    // to it; 145 and 156 are too far away and give 67.5, rounded to 68, and 73.
    expect(onChangeEnd.mock.calls).toEqual([[68], [70], [70], [73]])
  })
})

function Tabs({ dir }: { dir: string }) {
  const [tab, setTab] = useState('One')
  return (
    <Choices role="tablist" dir={dir}>
      {['One', 'Two', 'Three'].map((one) => (
        <button key={one} type="button" role="tab" aria-selected={one === tab} onClick={() => setTab(one)}>
          {one}
        </button>
      ))}
    </Choices>
  )
}

// Starting from the first of three tabs, the right arrow goes one back in a right-to-left row and
// wraps round: (0 - 1 + 3) % 3 = 2, which is "Three".
it.each([
  ['ltr', '{ArrowRight}', 'Two'],
  ['rtl', '{ArrowRight}', 'Three'],
  ['ltr', '{End}', 'Three'],
])('moves through tabs with the keys of a %s language: %s', async (dir, keys, chosen) => {
  await render(<Tabs dir={dir} />)
  // The first Tab lands on the chosen tab, as the others have a `tabIndex` of -1.
  await userEvent.keyboard(`{Tab}${keys}`)
  await expect.element(page.getByRole('tab', { selected: true })).toHaveTextContent(chosen)
  expect(document.activeElement?.textContent).toBe(chosen)
  // The focus has moved along with the choice, so one more Tab leaves the row instead of stopping
  // at a neighbour.
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement?.role).not.toBe('tab')
})

it('draws a text smaller until it fits, and cuts it where it may not', async () => {
  await render(
    <div style={{ width: 150 }}>
      <KitText style="textStyle08" mode="fit">
        Twenty letters or so
      </KitText>
      <KitText style="textStyle08" mode="fit" minSize={15}>
        Twenty letters and a good many more
      </KitText>
    </div>,
  )
  await document.fonts.ready
  const [fitted, tooLong] = [...document.querySelectorAll<HTMLElement>('.textStyle08')]
  // Polled, because the text is measured again when the fonts are ready or its parent changes
  // size.
  await expect.poll(() => Number.parseFloat(fitted!.style.fontSize)).toBeLessThan(16)
  expect(fitted!.scrollWidth).toBeLessThanOrEqual(fitted!.clientWidth)
  // Half a step below `minSize`: 15 is still tried, does not fit, and the loop takes off another
  // 0.5 before it stops.
  expect(tooLong!.style.fontSize).toBe('14.5px')
})

it('keeps a text field inside a narrow place, clear of what stands beside it', async () => {
  await render(
    <div style={{ width: 120 }}>
      <TextField aria-label="Code" value="" onChange={() => {}} />
    </div>,
  )
  // The parent is the box drawn around the input; it has to fill the 120 pixels exactly, whatever
  // width the input would take by itself.
  const box = page.getByRole('textbox', { name: 'Code' }).element().parentElement!
  expect(box.getBoundingClientRect().width).toBe(120)
})

it('gives one finger to whoever draws, until a second one zooms and the last one has left', async () => {
  const controller = new PanZoomController()
  const calls: string[] = []
  controller.strokes = {
    begin: () => calls.push('begin'),
    move: () => calls.push('move'),
    end: () => calls.push('end'),
    cancel: () => calls.push('cancel'),
  }
  await render(
    <div style={{ width: 300, height: 300 }}>
      <PanZoomView controller={controller} minScale={1} maxScale={4}>
        <p>canvas</p>
      </PanZoomView>
    </div>,
  )
  const view = page.getByText('canvas').element().parentElement!.parentElement!
  // Pointers that no device stands behind cannot be captured.
  view.setPointerCapture = () => {}
  const touch = (type: string, pointerId: number, clientX: number) =>
    view.dispatchEvent(new PointerEvent(type, { pointerId, clientX, clientY: 150, bubbles: true }))
  touch('pointerdown', 1, 140)
  touch('pointermove', 1, 100)
  touch('pointerup', 1, 100)
  // `splice(0)` also empties the log, so each later check sees only what came after it.
  expect(calls.splice(0)).toEqual(['begin', 'move', 'end'])
  // One finger drew, so the view itself must not have moved.
  expect(controller.value).toEqual({ scale: 1, position: { x: 0, y: 0 } })

  touch('pointerdown', 1, 140)
  touch('pointerdown', 2, 160)
  touch('pointermove', 1, 100)
  touch('pointermove', 2, 200)
  // The fingers went from 20 to 100 pixels apart, a factor of 5. While they are down the scale may
  // pass `maxScale`; after the release it settles at 4.
  expect(controller.value.scale).toBeCloseTo(5)
  touch('pointerup', 1, 100)
  touch('pointermove', 2, 180)
  touch('pointerup', 2, 200)
  // The second finger cancels the stroke that the first began. The one left behind at the end of
  // the pinch does not start a new one, though it still moves.
  expect(calls.splice(0)).toEqual(['begin', 'cancel'])
  await expect.poll(() => controller.value.scale).toBe(4)
  // With all fingers gone, the next one draws again.
  touch('pointerdown', 3, 140)
  expect(calls).toEqual(['begin'])
})
