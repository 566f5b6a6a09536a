/*
 * Runs the carousel in a real browser against the fake platform, and checks what holds its
 * autoplay back, what lets it go on, and where pinned content lies. The first test drives timeouts
 * by hand and counts page changes through `onChange`, so each step builds on the count left by the
 * one before. The second takes a video player away in mid-play, and the third measures positions
 * on the screen before and after a jump.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { PageCarousel } from '@/gui_widgets/animated/PageCarousel'
import { PinnedScrollChild } from '@/gui_widgets/animated/scrollAids'
import type { Wheel } from '@/gui_widgets/animated/wheel'
import { videoPlayerPool } from '@/gui_widgets/video/playerPool'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import { ValueNotifier } from '@/platform/notifier'

/** The mouse may lie where the carousel appears. */
beforeEach(async () => {
  // The paragraph sits in the bottom right corner, so hovering it parks the mouse outside the
  // carousel, where it cannot hold autoplay back.
  const { getByText } = await render(<p style={{ position: 'fixed', inset: 'auto 0 0 auto' }}>aside</p>)
  await userEvent.hover(getByText('aside'))
})

it('never moves a page away from under a finger, the mouse or the focus', async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  // Only timeouts are faked. `requestAnimationFrame` stays real, so moves that run on frames still
  // finish by themselves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const seen: number[] = []
  const { getByText } = await render(
    <div style={{ width: 200, height: 100 }}>
      <PageCarousel pages={['one', 'two']} autoPlayMs={100} durationMs={10} onChange={(index) => seen.push(index)} />
    </div>,
  )
  /** Until the pages have changed so often; each sets its own timer. */
  const changed = (times: number) =>
    expect
      .poll(() => {
        // Time advances only while changes are lacking, so a further poll cannot push the count
        // past `times`.
        if (seen.length < times) vi.advanceTimersByTime(100)
        return seen.length
      })
      .toBe(times)
  await changed(2)
  const page = getByText('one').element()
  // With no fake timeout pending, nothing is left that could turn the page later.
  const rests = () => expect.poll(() => vi.getTimerCount()).toBe(0)
  page.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, pointerId: 1 }))
  await rests()
  expect(seen).toHaveLength(2)
  // The release goes to the window, not to the page: a finger may be lifted anywhere.
  window.dispatchEvent(new PointerEvent('pointerup', { pointerId: 1 }))
  await changed(3)
  const carousel = page.closest<HTMLElement>('[role=group]')!
  // These events do not bubble, so they must be sent to the group element itself.
  const mouse = (type: string) => carousel.dispatchEvent(new PointerEvent(type, { pointerType: 'mouse' }))
  mouse('pointerenter')
  await rests()
  mouse('pointerleave')
  await changed(4)
  carousel.focus()
  await rests()
  carousel.blur()
  await changed(5)
  carousel.querySelector<HTMLElement>('[aria-label=Pause]')!.click()
  await rests()
  expect(seen).toHaveLength(5)
})

it('goes on when the player of a page is taken away before its video has ended', async () => {
  const platform = fakePlatform()
  setEnvironment(new AppEnvironment(platform, {} as Engine))
  await platform.files.write('clip.mp4', 'clip')
  const play = vi.fn(async () => {})
  // This state never changes: the video plays at 0 of 9 and never reports its end, so the page can
  // only turn because the player is taken away.
  platform.players.open = async () => ({
    state: new ValueNotifier({ playing: true, ended: false, position: 0, duration: 9, width: 4, height: 3 }),
    ...{ play, seek: async () => {}, mount: () => () => {} },
    ...{ pause() {}, setVolume() {}, setLooping() {}, close() {} },
  })
  const seen = vi.fn()
  await render(
    <div style={{ width: 200, height: 100 }}>
      <PageCarousel pages={['clip', 'photo']} media={['clip.mp4', 'photo.png']} autoPlayMs={10} onChange={seen} />
    </div>,
  )
  await vi.waitFor(() => expect(play).toHaveBeenCalled())
  // A device that is out of decoders takes it for another video.
  await videoPlayerPool().evictPooledController('clip.mp4')
  await vi.waitFor(() => expect(seen).toHaveBeenCalledWith(1))
})

it('keeps what is pinned where it is while its page comes in', async () => {
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  const wheel: { current: Wheel | null } = { current: null }
  const page = (name: string, pinPrev: boolean) => (
    <div style={{ containerType: 'inline-size' }}>
      <PinnedScrollChild pinPrev={pinPrev} pinNext={false}>
        {name}
      </PinnedScrollChild>
    </div>
  )
  const { getByText } = await render(
    <div style={{ width: 200, height: 100 }}>
      <PageCarousel loop={false} controller={wheel} pages={['first', page('pinned', true), page('moving', false)]} />
    </div>,
  )
  const left = (name: string) => Math.round(getByText(name).element().getBoundingClientRect().left)
  const start = left('first')
  // Pages are 200 px wide. The pinned one has index 1 and would lie at 200, but is held at 0 over
  // the first page; the unpinned one lies at 2 * 200.
  expect([left('pinned') - start, left('moving') - start]).toEqual([0, 400])
  wheel.current!.jump(2)
  await expect.poll(() => left('moving') - start).toBe(0)
  // Once page 2 is in, page 1 has gone one width to the left and its content goes with it.
  expect(left('pinned') - start).toBe(-200)
})
