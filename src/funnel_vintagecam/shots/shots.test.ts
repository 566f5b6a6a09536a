/*
 * Checks the rules of the vintage camera that need no device: how edits are stored, undone and
 * hashed, how a record becomes looks, and how crop, trim, timer, exposure and lens respond. Most
 * cases call pure functions with fixed values. The catalogue test instead reads the shipped config
 * and asset files below public/, so it depends on the directory in which the tests are run.
 */
import { existsSync, readFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import { isCameraId, oldCameras } from '@/engine/looks/camera/cameras'
import { draggedExposure, nextTimerValue } from '@/funnel_vintagecam/camera/captureSettings'
import { nextLens } from '@/funnel_vintagecam/camera/deviceCamera'
import { fullCrop, movedCrop, resizedCrop } from '@/funnel_vintagecam/edit/cropBox'
import { movedEnd, movedStart } from '@/funnel_vintagecam/edit/TrimPanel'
import { cameraBodyImageFor, colourTableOf, type LookCatalogue } from '@/funnel_vintagecam/shots/catalogue'
import {
  type EditRecordStack,
  editRecordFromJson,
  editStack,
  editStackFromJson,
  nearestFiveRecords,
  plainEditRecord,
  pushEditRecord,
  stableParamsHash,
  stepEditIndex,
  vintageCamEditToJson,
} from '@/funnel_vintagecam/shots/editRecords'
import { developmentOf, firstLeak, type ShotFacts } from '@/funnel_vintagecam/shots/shotLooks'

describe('edit records', () => {
  test('are stored with whole reals as reals, and named the same on every device', () => {
    const json = vintageCamEditToJson({ ...plainEditRecord, photoLookId: 'meridian-35' })
    // Compared as text, not as parsed JSON: key order and the ".0" of whole reals feed the hash,
    // so a change to either would give the same edits another file name.
    expect(json).toBe(
      '{"brightness":100,"contrast":100,"saturation":100,"photoLookId":"meridian-35","videoLookId":"none",' +
        '"lutIntensity":100.0,"cropRatio":"original","cropRect":{"left":0.0,"top":0.0,"right":1.0,"bottom":1.0},' +
        '"lightLeakIntensity":0,"lightLeakTone":"warm","trimStart":0.0,"trimEnd":1.0}',
    )
    // The way back: JSON.parse turns 100.0 into 100, and the stored "none" of the video look
    // becomes null again.
    expect(editRecordFromJson(JSON.parse(json))).toEqual({ ...plainEditRecord, photoLookId: 'meridian-35' })
    // FNV-1a of the text above, computed independently.
    expect(stableParamsHash({ ...plainEditRecord, photoLookId: 'meridian-35' })).toBe('739710476')
  })

  test('of older files get what they were made with', () => {
    // Absent look ids get the two named defaults and not null, since a chosen "no look" is stored
    // as "none". An unknown ratio falls back to the first of the list.
    const { photoLookId, videoLookId, cropRatio } = editRecordFromJson({ cropRatio: 'panorama' })
    expect([photoLookId, videoLookId, cropRatio]).toEqual(['meridian-35', 'handycam-retro', 'original'])
    // A wrong type is not replaced by the default; only an absent or null number is.
    expect(() => editRecordFromJson({ brightness: '100' })).toThrow(TypeError)
  })

  // An empty list yields one plain record. Entries that are no objects drop out before the index
  // is clamped, so 7 becomes 2 among the three that remain. Without an index the last record is in
  // force, and -1 is raised to 0.
  test.each([
    [{ records: [] }, 1, 0],
    [{ records: [{}, {}, 'no record', {}], index: 7 }, 3, 2],
    [{ records: [{}, {}, {}] }, 3, 2],
    [{ records: [{}, {}], index: -1 }, 2, 0],
  ])('%j is a stack of %i at %i', (json, count, index) => {
    const stack = editStackFromJson(json)
    expect([stack.records.length, stack.index]).toEqual([count, index])
  })

  test('can be taken back fifty steps, and a new one takes the place of what was taken back', () => {
    const bright = (brightness: number) => ({ ...plainEditRecord, brightness })
    let stack: EditRecordStack = editStack([])
    // An equal copy returns the very same stack, hence toBe: an edit that changes nothing adds no
    // step.
    expect(pushEditRecord(stack, { ...plainEditRecord })).toBe(stack)
    // The plain record and 51 pushes make 52 records. The cap of 50 drops the two oldest, plain
    // and 1, so the first left has brightness 2 and the index is 49.
    for (let value = 1; value <= 51; value++) stack = pushEditRecord(stack, bright(value))
    expect([stack.records.length, stack.index, stack.records[0]!.brightness]).toEqual([50, 49, 2])
    // Two steps back put 49 in force; pushing 99 then cuts off 50 and 51.
    const back = stepEditIndex(stepEditIndex(stack, -1), -1)
    expect(pushEditRecord(back, bright(99)).records.slice(-2)).toEqual([bright(49), bright(99)])
    expect(stepEditIndex(stack, 1)).toBe(stack)
    // With the last record in force, the nearest five all lie behind it, the closest first.
    expect(nearestFiveRecords(stack).map(({ brightness }) => brightness)).toEqual([51, 50, 49, 48, 47])
  })
})

describe('a shot', () => {
  const look = (id: string) => ({ id, name: id, cube: `${id}.cube` })
  const catalogue: LookCatalogue = { photo: ['meridian-35', 'polaris-mini'].map(look), video: [look('vhs-wave')] }
  const facts: ShotFacts = {
    id: '1767000000123',
    kind: 'photo',
    capturedAt: new Date(1998, 6, 12, 21, 47),
    faces: [{ x: 0.5, y: 0.5, width: 0.2, height: 0.2 }],
  }

  test('stays as it came without edits', () => {
    expect(developmentOf(plainEditRecord, facts, catalogue)).toBeNull()
    // An id that neither the catalogue nor the built-in cameras know gives no looks and no frame,
    // so nothing is left to develop.
    expect(developmentOf({ ...plainEditRecord, photoLookId: 'gone' }, facts, catalogue)).toBeNull()
  })

  test('shows its own date and frame, and faces where its crop puts them', () => {
    // The right half of the picture: the face's x becomes (0.5 - 0.5) / 0.5 = 0 and its width 0.2
    // / 0.5 = 0.4, while y and height stay. Month 6 of the capture date is July, as JavaScript
    // counts months from 0.
    const cropRect = { left: 0.5, top: 0, right: 1, bottom: 1 }
    const made = developmentOf({ ...plainEditRecord, photoLookId: 'polaris-mini', cropRect }, facts, catalogue)
    expect(made).toMatchObject({ crop: cropRect, frame: 'instant' })
    expect(made?.looks.taken).toMatchObject({ camera: 'polaris-mini', strength: 1, on: '1998-07-12T21:47:00' })
    expect(made?.looks.taken?.faces).toEqual([{ x: 0, y: 0.5, width: 0.4, height: 0.2 }])
    // Strength 0 switches off film and frame alike, and without a crop the photo stays as it came.
    const plain = developmentOf({ ...plainEditRecord, photoLookId: 'polaris-mini', lutIntensity: 0 }, facts, catalogue)
    expect(plain).toBeNull()
  })

  test('gets a leak by chance: the same for the same shot, and not for every one', () => {
    // The seed is the lowest 24 bits of the id. These ids span less than 2^24, so all 200 seeds
    // differ.
    const ids = Array.from({ length: 200 }, (_, at) => String(1767000000000 + at * 1377))
    const leaks = ids.map((id) => firstLeak('flash-square', id))
    expect(ids.map((id) => firstLeak('flash-square', id))).toEqual(leaks)
    // The bounds leave room around the camera's leak chance. As the ids are fixed, the share is
    // the same in every run.
    const share = leaks.filter(Boolean).length / ids.length
    expect(share).toBeGreaterThan(0.6)
    expect(share).toBeLessThan(0.9)
    expect(firstLeak('meridian-35', ids[0]!)).toBeNull()
  })
})

test('every camera is offered, with its film and its picture', () => {
  const config = readFileSync('public/packages/funnel_vintagecam/assets/cameras/config.json', 'utf8')
  // The type is only asserted here, so nothing filters incomplete entries as readLookList would.
  // One without a cube still fails below, because its path does not exist.
  const { photo, video }: LookCatalogue = JSON.parse(config)
  const offered = [...photo, ...video]
  const isThere = (path: string | null) => path !== null && existsSync(`public/${path}`)
  const lacks = Object.keys(oldCameras).filter((id) => !offered.some((look) => look.id === id))
  // An id that is no known camera has a null picture path, which counts as missing.
  const halves = offered.filter((look) => !isThere(colourTableOf(look)) || !isThere(cameraBodyImageFor(look.id)))
  // One comparison for all three lists, so a failure shows every gap at once.
  expect({ lacks, halves, unknown: offered.filter(({ id }) => !isCameraId(id)) }).toEqual({
    lacks: [],
    halves: [],
    unknown: [],
  })
})

describe('a crop', () => {
  const shape = 4 / 3
  test('begins as large as its ratio lets it', () => {
    // In shares, a square on a 4:3 picture is 1 / (4/3) = 0.75 wide at full height, which leaves
    // 0.125 on either side.
    expect(fullCrop(1, shape)).toEqual({ left: 0.125, top: 0, right: 0.875, bottom: 1 })
  })
  test('stays inside, and keeps its ratio at every corner', () => {
    const box = fullCrop(1, shape)
    // A box 0.75 wide can start at 0.25 at most, and one of full height cannot move down at all.
    expect(movedCrop(box, 0.5, 0.5)).toEqual({ left: 0.25, top: 0, right: 1, bottom: 1 })
    for (const corner of ['topLeft', 'topRight', 'bottomLeft', 'bottomRight'] as const)
      for (const by of [-2, -0.3, 0.3, 2]) {
        const { left, top, right, bottom } = resizedCrop(box, corner, by, by, shape)
        // Width over height in shares, times the picture's shape, is the ratio in pixels. Drags of
        // 2 reach far beyond the picture and test the limits.
        expect(((right - left) / (bottom - top)) * shape).toBeCloseTo(1, 9)
        expect(right - left).toBeGreaterThan(0.05)
        // The small tolerance allows for floating-point rounding at the edges.
        expect(Math.min(left, top, 1 - right, 1 - bottom)).toBeGreaterThan(-1e-9)
      }
  })
})

test('the handles of a trim keep a second between them, and more in a long clip', () => {
  // One second of ten is a share of 0.1, which gives 0.9 and 0.6. At 100 seconds the gap is 0.03,
  // so three seconds, and a clip shorter than a second keeps its start at 0.
  expect(movedStart(0.95, 1, 10)).toBeCloseTo(0.9)
  expect(movedEnd(0.5, 0.1, 10)).toBeCloseTo(0.6)
  expect(movedStart(1, 1, 100)).toBeCloseTo(0.97)
  expect(movedStart(1, 1, 0.5)).toBe(0)
})

test('timer, exposure and lens take their turns', () => {
  expect([null, 3, 5, 10].map(nextTimerValue)).toEqual([3, 5, 10, null])
  // A drag of 88 already reaches 2, and 200 adds nothing to it.
  expect([88, 200, -176].map((up) => draggedExposure(0, up))).toEqual([2, 2, -2])
  const [back, wide, front, web] = [
    { id: 'a', facing: 'back' },
    { id: 'b', facing: 'back' },
    { id: 'c', facing: 'front' },
    { id: 'd', facing: 'external' },
  ] as const
  // The turn goes to the other side, past the second back lens; from the front it returns to the
  // first back one. Lenses that all face the same way take turns by id, and a single lens has no
  // next.
  expect(nextLens([back, wide, front], back)).toBe(front)
  expect(nextLens([back, wide, front], front)).toBe(back)
  expect(nextLens([web], web)).toBeNull()
  expect(nextLens([web, { ...web, id: 'e' }], web)).toEqual({ id: 'e', facing: 'external' })
  expect(nextLens([back], back)).toBeNull()
})
