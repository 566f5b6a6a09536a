import { expect, test } from 'vitest'
import type { FilmFaces, Track } from '@/engine/film/faces/faceTracks'
import { newItem } from '@/engine/film/film'
import { peopleIn, toggled, trackOf, withEverybody, withSamePerson } from '@/gui_editor_video/faces/people'
import { partOf, rangeInFile } from '@/gui_editor_video/range/fileRange'

const [red, blue] = [Array(9).fill(0.8), Array(9).fill(1.6)]
const track = (
  from: number,
  frames: number,
  x: number,
  colours: number[],
  after: number[] = [],
  isDoubtful = false,
): Track => ({
  from,
  seen: Array.from({ length: frames }, () => ({ x, y: 50, size: 20, angle: 0, score: 0.9 })),
  colours,
  after,
  isDoubtful,
})
/** Two people cross; in the next scene one of them comes again, and something that is no face. */
const faces: FilmFaces = {
  width: 200,
  height: 100,
  seconds: Array.from({ length: 60 }, (_, at) => at / 10),
  cuts: [40],
  tracks: [
    track(0, 20, 40, red),
    track(0, 20, 160, blue),
    track(20, 20, 160, red, [0, 1]),
    track(20, 20, 40, blue, [0, 1]),
    track(40, 20, 100, red),
    track(40, 3, 180, blue, [], true),
  ],
}
const [first] = peopleIn(faces)
const chosenIn = (targets: readonly Parameters<typeof trackOf>[1][]) => targets.map((one) => trackOf(faces, one)).sort()

test('whoever comes later and looks like the chosen one is hidden as well, and can be shown again alone', () => {
  expect(peopleIn(faces).map(({ track }) => track)).toEqual([0, 1, 2, 3, 4])
  const targets = toggled(faces, [], first!)
  expect(targets[0]).toMatchObject({ cx: 0.2, cy: 0.5, t: 0 })
  expect(chosenIn(targets)).toEqual([0, 2, 4])
  const third = peopleIn(faces).find(({ track }) => track === 2)!
  expect(chosenIn(toggled(faces, targets, third))).toEqual([0, 4])
})

test('a face without a picture of its own is hidden, and shown again, with the others of that person', () => {
  const brief = { ...track(50, 2, 140, red, [4]), isDoubtful: true }
  const more = { ...faces, tracks: [...faces.tracks, brief] }
  const tap = (targets: ReturnType<typeof withEverybody>, at: number) =>
    toggled(more, targets, peopleIn(more).find(({ track }) => track === at)!)
  const left = (targets: ReturnType<typeof withEverybody>) => targets.map((target) => trackOf(more, target)).sort()
  const chosen = tap([], 0)
  expect(left(chosen)).toEqual([0, 2, 4, 6])
  expect(left(tap(chosen, 0))).toEqual([2, 4, 6])
  // It stands beside the last one.
  expect(left(tap(tap(chosen, 0), 2))).toEqual([4])
})

test('after a cut everybody is hidden who is not clearly somebody else', () => {
  const [dim, stranger] = [Array(9).fill(1), Array(9).fill(0.2)]
  const cut: FilmFaces = {
    ...faces,
    tracks: [
      ...[track(0, 20, 40, red), track(0, 20, 160, blue)],
      ...[track(40, 20, 40, dim), track(40, 20, 160, blue)],
      track(40, 3, 100, stranger, [], true),
    ],
  }
  const hidden = (one: number) => withSamePerson(cut, one)
  expect(hidden(0)).toEqual([0, 2])
  expect(hidden(1)).toEqual([1, 3])
  // Nobody else is known there.
  expect(withSamePerson({ ...cut, tracks: [cut.tracks[0]!, cut.tracks[3]!] }, 0)).toEqual([0, 1])
  expect(withEverybody(cut, [])).toHaveLength(5)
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
