import { expect, test } from 'vitest'
import { type ChosenFace, trackOf } from '@/engine/film/faces/covers'
import type { FilmFaces, Track } from '@/engine/film/faces/filmFaces'
import { newItem } from '@/engine/film/film'
import { isChosen, peopleIn, toggled, withEverybody } from '@/gui_editor_video/faces/people'
import { partOf, rangeInFile } from '@/gui_editor_video/range/fileRange'

const [red, blue, dim] = [Array(9).fill(0.8), Array(9).fill(1.6), Array(9).fill(1)]
const track = (from: number, frames: number, x: number, colours: number[]): Track => ({
  from,
  seen: Array.from({ length: frames }, () => ({ x, y: 50, size: 20, angle: 0, score: 0.9 })),
  colours,
  covers: { from, frames: [] },
})
const filmOf = (...tracks: Track[]): FilmFaces => ({
  ...{ width: 200, height: 100, seconds: Array.from({ length: 60 }, (_, at) => at / 10) },
  tracks,
})
/** Two people cross; later one of them comes again, and somebody for a moment who can be anybody. */
const faces = filmOf(
  track(0, 20, 40, red),
  track(0, 20, 160, blue),
  track(20, 20, 160, red),
  track(20, 20, 40, blue),
  track(45, 15, 100, red),
  track(43, 1, 195, dim),
)
const chosenIn = (targets: readonly ChosenFace[], of = faces) => targets.map((one) => trackOf(of, one)).sort()

test('one taps a person, not each of their appearances; who could be the same is hidden as well', () => {
  const [first, second] = peopleIn(faces)
  expect(peopleIn(faces).map(({ tracks }) => [...tracks].sort())).toEqual([
    [0, 2, 4],
    [1, 3],
  ])
  const targets = toggled(faces, [], first!)
  expect(chosenIn(targets)).toEqual([0, 2, 4, 5])
  expect(peopleIn(faces).map((one) => isChosen(faces, targets, one))).toEqual([true, false])
  const both = toggled(faces, targets, second!)
  expect(chosenIn(both)).toEqual([0, 1, 2, 3, 4, 5])
  // Whoever has no picture stays hidden as long as somebody is whom it could show.
  expect(chosenIn(toggled(faces, both, second!))).toEqual([0, 2, 4, 5])
  expect(toggled(faces, targets, first!)).toEqual([])
  expect(withEverybody(faces, [])).toHaveLength(6)
})

test('after a cut everybody is hidden who is not clearly somebody else', () => {
  const cut = filmOf(track(0, 20, 40, red), track(0, 20, 160, blue), track(40, 20, 40, dim), track(40, 20, 160, blue))
  const hidden = (one: number, of = cut) => {
    const person = peopleIn(of).find(({ tracks }) => tracks.includes(one))!
    return chosenIn(toggled(of, [], person), of)
  }
  expect(hidden(0)).toEqual([0, 2])
  expect(hidden(1)).toEqual([1, 3])
  // Nobody else is known there.
  expect(hidden(0, filmOf(cut.tracks[0]!, cut.tracks[3]!))).toEqual([0, 1])
})

test('a chosen part stays at its seconds of the file when the clip is trimmed', () => {
  const clip = newItem({
    clipId: 'a',
    label: '',
    startSec: 5,
    durationSec: 8,
    fps: 30,
    speedFactor: 2,
    trimStartSec: 1,
  })
  const range = rangeInFile(clip, { from: 0.25, to: 1 })
  expect(range).toEqual({ from: 5, to: undefined })
  expect(partOf(clip, range)).toEqual({ from: 0.25, to: 1 })
  expect(partOf({ ...clip, trimStartSec: 3, durationSec: 4 }, range)).toEqual({ from: 0.25, to: 1 })
})
