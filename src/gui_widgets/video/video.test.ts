/*
 * Checks the pool of video players, the on-screen video that borrows from it, a group of sounding
 * cards and the frame strip arithmetic, all without real media. The fake platform gives the pool a
 * `FakePlayer` through the replaceable `open`, and the tests read the outcome from `opened`, which
 * lists the players in order of creation. The clock is faked too, so a delay passes when a test
 * awaits `settle`. The card and strip tests use neither the pool nor the clock.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import { CardVideoRegistry } from '@/gui_widgets/video/cardVideoRegistry'
import { stripMetrics, visibleFrames } from '@/gui_widgets/video/FrameStrip'
import type { VideoPlayerPool } from '@/gui_widgets/video/playerPool'
import { videoPlayerPool } from '@/gui_widgets/video/playerPool'
import { PooledVideo } from '@/gui_widgets/video/pooledVideo'
import { Notifier, ValueNotifier } from '@/platform/notifier'
import type { Platform } from '@/platform/platform'
import type { Player } from '@/platform/player'

/**
 * Its calls change the observable state at once, and the position moves only when something sets
 * it. A test can therefore put playback at an exact point with `set` instead of letting time pass.
 */
class FakePlayer implements Player {
  readonly state = new ValueNotifier({ playing: false, ended: false, position: 0, duration: 10, width: 4, height: 3 })
  volume = 1
  looping = false
  closed = false
  set = (change: Partial<typeof this.state.value>) => {
    // Merging into a new object lets a test name one field while the others, such as the duration
    // of 10, stay as they were.
    this.state.value = { ...this.state.value, ...change }
  }
  play = async () => this.set({ playing: true })
  pause = () => this.set({ playing: false })
  seek = async (position: number) => this.set({ position })
  setVolume = (volume: number) => {
    this.volume = volume
  }
  setLooping = (on: boolean) => {
    this.looping = on
  }
  close = () => {
    this.closed = true
  }
  mount = () => () => {}
}

const options = { autoplay: false, looping: true, muted: true }
const opened: FakePlayer[] = []
const changes = new Notifier<{ path: string; kind: 'written' | 'removed' }[]>()
/**
 * The platform calls this variable through a closure, so a test may replace it at any moment and
 * the next opening uses the new function.
 */
let open: (path: string) => Promise<Player>
let pool: VideoPlayerPool

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['debug', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  opened.length = 0
  open = async () => {
    const player = new FakePlayer()
    opened.push(player)
    return player
  }
  const platform = {
    files: { has: () => true, bundled: () => true, changes },
    players: { open: (path: string) => open(path) },
    device: { lifecycle: new ValueNotifier('resumed') },
  } as unknown as Platform
  // Has to come before `videoPlayerPool()`, which takes no argument and so depends on the
  // environment to reach the fake platform.
  setEnvironment(new AppEnvironment(platform, {} as never))
  pool = videoPlayerPool()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Even 0 ms runs the timers that are due and the pending promise callbacks. An acquisition that
 * waits on a timer must be started, then settled, then awaited; awaited at once it would hang,
 * because nothing moves the clock.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const keys = () => pool.entries.map(({ key }) => key)

describe('the player pool', () => {
  it('opens one player for everybody who asks for the same file', async () => {
    // Neither request is awaited before the other is made, so the second has to join an opening
    // that is still under way.
    const asked = Promise.all([pool.acquireVideoPlayer('a.mp4', options), pool.acquireVideoPlayer('a.mp4', options)])
    await settle()
    const [first, second] = await asked
    expect(first).toBe(second)
    expect([opened.length, pool.entries[0]?.refCount]).toEqual([1, 2])
  })

  it('keeps a released player for two seconds, then tells its views and closes it', async () => {
    const gone = vi.fn()
    pool.evictedKeys.listen(gone)
    await pool.acquireVideoPlayer('a.mp4', options)
    await pool.releasePooledController('a.mp4')
    // 1900 ms stops just short of the two seconds. The next acquisition must call off the pending
    // close, which the 3000 ms after it would otherwise reveal.
    await settle(1900)
    expect(await pool.acquireVideoPlayer('a.mp4', options)).toBe(opened[0])
    await settle(3000)
    expect(gone).not.toHaveBeenCalled()
    // Two acquisitions are now matched by two releases, so a fresh wait begins and 2100 ms
    // outlasts it.
    await pool.releasePooledController('a.mp4')
    await settle(2100)
    expect([gone.mock.calls, opened[0]?.closed, keys()]).toEqual([[['a.mp4']], true, []])
  })

  it('never holds more than eight players: one that nobody sees makes room, one on the screen does not', async () => {
    const names = Array.from({ length: 8 }, (_, index) => `${index}.mp4`)
    for (const name of names) {
      await pool.acquireVideoPlayer(name, options)
      // The object stands for one view, and 1 marks it as seen. With eight such reports the ninth
      // request is answered with null.
      pool.reportViewVisibility(name, {}, 1)
      await settle(1)
    }
    expect(await pool.acquireVideoPlayer('ninth.mp4', options)).toBeNull()

    const hidden = {}
    // The view reported in the loop was an unnamed object that cannot be reported again, so its
    // record is cleared by hand. This player was never released: it makes room because nobody sees
    // it, whatever its reference count.
    pool.entries[3]!.visibility.clear()
    pool.reportViewVisibility('3.mp4', hidden, 0)
    const ninth = pool.acquireVideoPlayer('ninth.mp4', options)
    await settle(100)
    expect(await ninth).toBe(opened.at(-1))
    expect(keys()).not.toContain('3.mp4')
    expect(opened.filter((player) => !player.closed)).toHaveLength(8)
  })

  it('closes a player that arrives after its request gave up', async () => {
    // Keeping the promise's `resolve` lets the test decide when the player arrives.
    let arrive = (_: Player) => {}
    open = () => new Promise((resolve) => (arrive = resolve))
    const asked = pool.acquireVideoPlayer('slow.mp4', options)
    // By now the request has given up, but its opening still runs. The player it yields belongs to
    // nobody, so the pool must close it and forget the abandoned opening.
    await settle(61_000)
    expect(await asked).toBeNull()
    const late = new FakePlayer()
    arrive(late)
    await settle()
    expect([late.closed, pool.pendingAbandoned.size]).toEqual([true, 0])
  })

  it('opens a file anew after it was written', async () => {
    await pool.acquireVideoPlayer('a.mp4', options)
    // The first player is still held at this point, yet the notice is enough to make the next
    // request open a second one.
    changes.notify([{ path: 'a.mp4', kind: 'written' }])
    const again = pool.acquireVideoPlayer('a.mp4', options)
    await settle(100)
    expect(await again).toBe(opened[1])
  })
})

describe('a video on the screen', () => {
  it('plays only while somebody can see it, and goes on where it was', async () => {
    const video = new PooledVideo('a.mp4', {}, pool)
    await settle()
    expect(opened).toHaveLength(0)
    video.show({ onScreen: true })
    await settle()
    expect([video.phase.value, opened[0]?.state.value.playing]).toEqual(['ready', true])
    // Hiding pauses within the same call and keeps the player, so coming back finds one opened
    // player and not two.
    video.show({ onScreen: false })
    expect(opened[0]?.state.value.playing).toBe(false)
    video.show({ onScreen: true })
    expect([opened.length, opened[0]?.state.value.playing]).toEqual([1, true])
  })

  it('gives its player back while another page covers it', async () => {
    const video = new PooledVideo('a.mp4', {}, pool)
    video.show({ onScreen: true })
    await settle()
    // A covered page releases its player instead of just pausing it; 2100 ms then outlasts the
    // pool's two seconds, and the return needs a second player.
    video.show({ pageCurrent: false })
    await settle(2100)
    expect([video.player.value, opened[0]?.closed]).toEqual([null, true])
    video.show({ pageCurrent: true })
    await settle(100)
    expect(video.player.value).toBe(opened[1])
  })

  it('keeps its picture behind a popup where no poster takes its place', async () => {
    const video = new PooledVideo('a.mp4', {}, pool)
    // Without a poster, giving the player back would leave nothing to show. It is therefore held,
    // paused, until `foreground` turns false.
    video.show({ onScreen: true, hasPoster: false })
    await settle()
    video.show({ pageCurrent: false })
    await settle(2100)
    expect([video.player.value === opened[0], opened[0]?.state.value.playing]).toEqual([true, false])
    video.show({ foreground: false })
    expect(video.player.value).toBe(null)
  })

  it('takes no player that arrives after another page has covered it', async () => {
    let arrive = (_: Player) => {}
    open = () => new Promise((resolve) => (arrive = resolve))
    const video = new PooledVideo('a.mp4', {}, pool)
    video.show({ onScreen: true })
    await settle()
    // The page is covered while the opening is pending, so the late player is never shown and the
    // pool closes it.
    video.show({ pageCurrent: false })
    const late = new FakePlayer()
    arrive(late)
    await settle(2100)
    expect([video.player.value, late.closed, keys()]).toEqual([null, true, []])
  })

  it('keeps a shared player running for the view that is still seen', async () => {
    const [one, other] = [new PooledVideo('a.mp4', {}, pool), new PooledVideo('a.mp4', {}, pool)]
    for (const video of [one, other]) video.show({ onScreen: true })
    await settle()
    one.show({ onScreen: false })
    expect(opened[0]?.state.value.playing).toBe(true)
    other.show({ onScreen: false })
    expect(opened[0]?.state.value.playing).toBe(false)
  })

  it('loads once a place becomes free, and anew when its player is taken away', async () => {
    // A failed opening is not final: with no further `show`, the video has tried again and
    // succeeded within 1100 ms. The failure adds nothing to `opened`, so the first success is
    // `opened[0]`.
    open = async () => {
      throw new Error('no decoder')
    }
    const video = new PooledVideo('a.mp4', {}, pool)
    video.show({ onScreen: true })
    await settle()
    expect(video.phase.value).toBe('failed')
    open = async () => {
      const player = new FakePlayer()
      opened.push(player)
      return player
    }
    await settle(1100)
    expect(video.phase.value).toBe('ready')
    // The video still holds this player, so it has to learn of the loss and acquire another by
    // itself.
    void pool.evictPooledController('a.mp4')
    await settle(200)
    expect(video.player.value).toBe(opened[1])
  })

  it('reports its end once when it stays there, and at every pass when it starts over', async () => {
    const ends = { stays: 0, loops: 0 }
    const stays = new PooledVideo('a.mp4', { pauseAtEnd: true, onEnd: () => ends.stays++ }, pool)
    const loops = new PooledVideo('b.mp4', { onEnd: () => ends.loops++ }, pool)
    for (const video of [stays, loops]) video.show({ onScreen: true })
    await settle()
    // With a duration of 10, the positions 9.9 and 9.95 belong to one pass, 0.1 starts another and
    // 9.92 ends it. That makes two ends for the looping video, while `pauseAtEnd` reports one and
    // switches the player's own looping off.
    for (const player of opened) for (const position of [9.9, 9.95, 0.1, 9.92]) player.set({ position })
    expect(ends).toEqual({ stays: 1, loops: 2 })
    expect(opened.map((player) => player.looping)).toEqual([false, true])
  })
})

describe('cards of one group', () => {
  it('lets one card sound at a time and rewinds the other', async () => {
    const group = new CardVideoRegistry()
    const [one, other] = [new FakePlayer(), new FakePlayer()]
    group.register('one', {}, one)
    group.register('other', {}, other)
    expect(one.volume).toBe(0)
    group.toggle('one')
    one.set({ position: 4 })
    group.toggle('other')
    expect([one.state.value.playing, one.state.value.position, one.volume]).toEqual([false, 0, 0])
    expect([other.state.value.playing, other.volume, group.activeKey.value]).toEqual([true, 1, 'other'])
    // This starts the player without asking the group, which must stop it again because 'other' is
    // the active card.
    await one.play()
    expect(one.state.value.playing).toBe(false)
  })

  it('starts a card that was pressed too early once it is ready, unless another was pressed since', () => {
    const group = new CardVideoRegistry()
    const [early, late] = [new FakePlayer(), new FakePlayer()]
    // No player is registered under this key yet, so the press is only remembered and no card
    // becomes active.
    group.toggle('early')
    expect(group.activeKey.value).toBeNull()
    group.register('early', {}, early)
    expect([group.activeKey.value, early.state.value.playing, early.volume]).toEqual(['early', true, 1])
    // The press on 'late' is still waiting when 'early' is pressed again. The newer press wins, so
    // registering 'late' starts nothing.
    group.toggle('late')
    group.toggle('early')
    group.register('late', {}, late)
    expect([group.activeKey.value, late.state.value.playing]).toEqual(['early', false])
  })

  it('ignores the farewell of a card that was replaced', () => {
    const group = new CardVideoRegistry()
    // These objects tell apart two owners of the same key. The null from `old` comes after `next`
    // took over and must not remove the new player.
    const [old, next] = [{}, {}]
    const player = new FakePlayer()
    group.register('card', old, new FakePlayer())
    group.register('card', next, player)
    group.register('card', old, null)
    group.toggle('card')
    expect(player.state.value.playing).toBe(true)
  })
})

describe('a strip of frames', () => {
  it('is cut in coarse steps while somebody zooms', () => {
    // Nearby zoom rates share one step: 230 and 260 both give 0.125 seconds per frame, and 90
    // doubles it.
    const zoomed = (rate: number) => stripMetrics(60, rate, 50, true).secondsPerFrame
    expect([zoomed(230), zoomed(260), zoomed(90)]).toEqual([0.125, 0.125, 0.25])
    // An empty video still has one frame. At the other end, 1e6 seconds would need 2,000,000
    // frames of width 50, and the count stops at 10,000.
    expect(stripMetrics(0, 100, 50, false).count).toBe(1)
    expect(stripMetrics(1e6, 100, 50, false).count).toBe(10_000)
  })

  it('loads what is in sight and one frame on each side', () => {
    const metrics = stripMetrics(60, 100, 50, false)
    // Frames are 50 wide: 500 / 50 is 10, less one is 9; 890 / 50 falls in frame 17, plus one is
    // 18. At the left edge the first index stays at 0.
    expect(visibleFrames(500, 890, metrics)).toEqual([9, 18])
    expect(visibleFrames(0, 390, metrics)).toEqual([0, 8])
  })
})
