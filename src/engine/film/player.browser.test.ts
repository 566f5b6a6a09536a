import type { Input } from 'mediabunny'
import { beforeEach, expect, test, vi } from 'vitest'
import { wholeCrop } from '@/engine/film/film'
import { Player, type PlayerNews } from '@/engine/film/player'
import type { Moment, Scene } from '@/engine/film/scene'

const room = { width: 16, height: 9 }
const place = { x: 0.5, y: 0.5, size: 1, rotation: 0, mirrored: false, crop: wholeCrop }
/** A film whose second half has to be waited for. */
const at = (second: number): Moment => ({
  clips: second < 5 ? [] : [{ id: 'slow', medium: { kind: 'film', path: 'slow.mp4', second }, place, opacity: 1 }],
  ...{ transition: null, looks: [], above: [], next: [] },
})
const scene: Scene = { ...room, seconds: 10, voices: [], at }

let news: PlayerNews[]
let arrive: () => void
const open = vi.fn<() => Promise<Input>>()
const failed = vi.fn()
let player: Player

beforeEach(() => {
  vi.resetAllMocks()
  const own: PlayerNews[] = []
  news = own
  open.mockImplementation(
    () =>
      new Promise((_, fail) => {
        arrive = () => fail(new Error('It came to nothing'))
      }),
  )
  player = new Player(new OffscreenCanvas(1, 1), { open, failed }, (one) => own.push(one))
  player.show(scene, room)
})

test('a picture that was on its way when somebody went elsewhere does not take the playhead back', async () => {
  player.play({ from: 6, to: 10 }, 48_000)
  await vi.waitFor(() => expect(open).toHaveBeenCalled())
  player.wish = 1
  player.seek(1)
  arrive()
  await vi.waitFor(() => expect(news.filter(({ wish }) => wish === 1).length).toBeGreaterThan(3))
  player.pause()
  expect(news.filter(({ wish, position }) => wish === 1 && position > 2)).toEqual([])
})

test('whoever asks for another picture while one fails gets it', async () => {
  failed.mockImplementation(() => {
    throw new Error('The engine itself has failed')
  })
  player.seek(6)
  await vi.waitFor(() => expect(open).toHaveBeenCalled())
  player.seek(1)
  arrive()
  await vi.waitFor(() => expect(news.some(({ state }) => state === 'error')).toBe(true))
  await vi.waitFor(() => expect(news.at(-1)).toMatchObject({ state: 'paused', position: 1 }))
})
