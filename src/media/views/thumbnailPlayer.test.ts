/*
 * Runs the frame player against an engine that decodes nothing: it writes down each open and each
 * frame request, and a frame is just an object with the second it was asked for. The tests compare
 * what the player hands out with what the engine was asked, to tell stored frames from newly read
 * ones.
 */
import { beforeEach, expect, test } from 'vitest'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { thumbnailPlayer } from '@/media/views/thumbnailPlayer'
import { fakePlatform } from '@/platform/fake/fakePlatform'

/** What the engine was asked for; "broken" videos have no frames. */
let asked: string[]
/**
 * Goes up with each open and down with each close, so 0 at the end means that no worker left a
 * video open.
 */
let open: number

beforeEach(() => {
  asked = []
  open = 0
  const openThumb = async (source: string) => {
    asked.push(`open ${source}`)
    open++
    return {
      request: async (seconds: number) => {
        asked.push(`${source} ${seconds}`)
        return source === 'broken' ? null : ({ seconds } as unknown as ImageBitmap)
      },
      close: () => void open--,
    }
  }
  setEnvironment(new AppEnvironment(fakePlatform(), { openThumb } as unknown as Engine))
})

/**
 * The frames arrive after request has returned, stored ones in a microtask and the others from the
 * workers, so the list is read only after a short wait.
 */
const framesOf = async (source: string, seconds: number[], owner = 'strip') => {
  const frames: number[] = []
  thumbnailPlayer().request(owner, source, seconds, (time) => frames.push(time))
  await new Promise((resolve) => setTimeout(resolve, 5))
  return frames
}

test('moments that lie close together share a frame, which stays at hand until the video changes', async () => {
  expect(await framesOf('a', [1, 3])).toEqual([1, 3])
  expect(await framesOf('a', [0.95])).toEqual([0.95])
  // At 135 ms a step, 0.95 s is 7.04 steps and 1 s is 7.41: both round to 7 and share a key, so
  // the third moment costs no request.
  expect(asked.filter((one) => !one.startsWith('open'))).toHaveLength(2)
  // 3.3 s falls on step 24 and the stored 3 s on step 22, which the search reaches at -2. The 5 s
  // below are step 37, out of its reach of three steps.
  expect(thumbnailPlayer().nearest('a', 3.3)).toEqual({ seconds: 3 })
  expect(thumbnailPlayer().nearest('a', 5)).toBeNull()
  // It was read on its way here, and is there now.
  await platform().files.write('a', 'the video')
  expect(thumbnailPlayer().nearest('a', 3)).toEqual({ seconds: 3 })
  // The first write took the path out of the early set, so this one counts as a real change and
  // drops the frames.
  await platform().files.write('a', 'another video')
  expect(thumbnailPlayer().nearest('a', 3)).toBeNull()
  expect(open).toBe(0)
})

test('a new request takes the place of the earlier one of its owner only', async () => {
  const frames: string[] = []
  const note = (name: string) => (time: number) => void frames.push(`${name}${time}`)
  const player = thumbnailPlayer()
  player.request('strip', 'a', [1, 2, 3, 4, 5, 6], note('old'))
  player.request('tile', 'b', [1], note('tile'))
  player.request('strip', 'a', [9], note('new'))
  await new Promise((resolve) => setTimeout(resolve, 5))
  // Workers already hold moments 1 to 3 when the second strip call comes. They share one call
  // object with 4 to 6 in the queue, so cancelling those silences them too.
  expect(frames.sort()).toEqual(['new9', 'tile1'])
})

test('a video without frames is given up after a few tries, until it is asked for again', async () => {
  const times = Array.from({ length: 30 }, (_, second) => second)
  expect(await framesOf('broken', times)).toEqual([])
  const tries = asked.length
  expect(tries).toBeLessThan(15)
  // A request first clears the failure count of its video, so this moment reaches the engine
  // again.
  await framesOf('broken', [1])
  expect(asked.length).toBeGreaterThan(tries)
  expect(open).toBe(0)
})
