/*
 * Drives the reducer of the project list with hand-made rows, without a screen or stored files. A
 * test scans entries in, applies taps or further scans, and reads the state directly or through
 * `selectionOf` and the other helpers. Closing goes in two steps, first marked and then cleared by
 * a later action, so several tests look at the state in between.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import type { ProjectListEntry } from '@/media/projects/projectList'
import {
  imageTypesOf,
  type ProjectRules,
  type ProjectsAction,
  projectsReducer,
  selectionOf,
  shownEntries,
  startState,
  tilePictureOf,
} from '@/media/projects/projectsState'
import { fakePlatform } from '@/platform/fake/fakePlatform'

beforeEach(() => setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine)))

/**
 * The cover is `source.png` unless a test says otherwise. A single medium with another path
 * therefore counts as a version to look at.
 */
const project = (folder: string, media: string[], more: Partial<ProjectListEntry> = {}): ProjectListEntry => ({
  folder,
  media,
  modifiedMs: 0,
  isProject: true,
  preview: 'source.png',
  templateApply: false,
  imageType: 'face1',
  ...more,
})
/**
 * The four entries cover the cases that a tap tells apart: several versions, one that differs from
 * the cover, one that is the cover, and a file without a project, whose path stands in `folder`.
 */
const many = project('many/', ['2.png', '1.mp4'])
const single = project('single/', ['1.png'])
const plain = project('plain/', ['source.png'])
const loose = project('a.mp4', [], { isProject: false, preview: undefined })
const all = [many, single, plain, loose]
const rules: ProjectRules = { featureKind: 'avatar', hasUse: true }

/**
 * The scan comes first and meets `entries: null`, so it counts as the first one. The actions then
 * follow in the order given.
 */
const stateAfter = (...actions: ProjectsAction[]) =>
  [{ type: 'scanned' as const, entries: all }, ...actions].reduce(projectsReducer, startState())
const tap = (entry: ProjectListEntry, given = rules): ProjectsAction => ({ type: 'tap', entry, rules: given })

describe('a tap', () => {
  test('on a project opens its versions, and the next one closes them', () => {
    const open = stateAfter(tap(many))
    expect(open).toMatchObject({ selected: 'many/', version: null, area: { folder: 'many/', open: true } })
    // No version is chosen yet, so the first video stands for the project, although `2.png` comes
    // before it.
    expect(selectionOf(open, rules).media).toBe('1.mp4')
    const closing = projectsReducer(open, tap(many))
    // The area keeps its folder while it closes, so its content can still be shown. `areaClosed`
    // then clears it, and would change nothing if the area had been opened again.
    expect(closing).toMatchObject({ selected: null, area: { folder: 'many/', open: false } })
    expect(projectsReducer(closing, { type: 'areaClosed' }).area).toBeNull()
  })

  test('on a project that shows everything already only selects it', () => {
    expect(stateAfter(tap(plain))).toMatchObject({ selected: 'plain/', area: null })
    // `plain/` has nothing to open, so the area still belongs to `many/` and is just marked as
    // closing.
    expect(stateAfter(tap(many), tap(plain)).area).toEqual({ folder: 'many/', open: false })
  })

  test('looks at the only version, unless the person came for the project', () => {
    expect(stateAfter(tap(single)).version).toBeNull()
    // These rules lack `hasUse`, so the one version is chosen along with its project.
    expect(stateAfter(tap(single, { featureKind: 'avatar' })).version).toEqual({ path: '1.png', leaving: false })
  })

  test('on a version looks at it, and on the same one leaves it', () => {
    const looking = stateAfter(tap(many), { type: 'tapVersion', path: '2.png' })
    expect(selectionOf(looking, rules)).toMatchObject({ version: '2.png', media: '2.png', exportable: '2.png' })
    const leaving = projectsReducer(looking, { type: 'tapVersion', path: '2.png' })
    // A version that is leaving no longer counts as chosen, though its path stays in the state
    // until `versionLeft`.
    expect(selectionOf(leaving, rules).version).toBeNull()
    expect(projectsReducer(leaving, { type: 'versionLeft' }).version).toBeNull()
  })
})

test('a video edit hands on its finished video, not its frames', () => {
  const film = project('film/', ['0.png'], { processedVideo: '9.mp4' })
  const video: ProjectRules = { featureKind: 'videoEdit' }
  const state = [{ type: 'scanned' as const, entries: [film] }, tap(film, video)].reduce(projectsReducer, startState())
  // The selection shows `0.png`, but for a video edit without a chosen version the export comes
  // from `processedVideo`.
  expect(selectionOf(state, video)).toMatchObject({ kind: 'videoEdit', exportable: '9.mp4' })
})

test('a collage shows how it was left, and hands on only what was saved of it', () => {
  const drawn = 'collage/proc/0.png'
  const among: ProjectRules = { featureKind: 'edit', resolveKindPerEntry: true }
  // In the first round the sole medium is the drawn cover, which counts as a draft, and with no
  // finished video nothing can be exported. In the second `collage_1.png` differs from the cover,
  // so the tap chooses it as a version and it can be exported. The tile shows the drawn cover both
  // times.
  for (const [media, exportable] of [
    [drawn, null],
    ['collage_1.png', 'collage_1.png'],
  ] as const) {
    const collage = project('collage/', [media], { preview: drawn })
    const scan = { type: 'scanned' as const, entries: [collage] }
    expect(tilePictureOf(collage, among)).toBe(drawn)
    expect(selectionOf([scan, tap(collage, among)].reduce(projectsReducer, startState()), among)).toMatchObject({
      media,
      exportable,
    })
  }
})

test('what another tab removes is no longer selected; the rest stays', () => {
  const looking = stateAfter(tap(many), { type: 'tapVersion', path: '2.png' })
  // The project is still there but `2.png` is not, so just the version is dropped.
  const less = { ...many, media: ['1.mp4'] }
  expect(projectsReducer(looking, { type: 'scanned', entries: [less] })).toMatchObject({
    selected: 'many/',
    version: null,
  })
  expect(projectsReducer(looking, { type: 'scanned', entries: [single] })).toMatchObject({ selected: null, area: null })
})

test('entries are filtered by image type, by the only one from the start', () => {
  expect(stateAfter().filter).toBe('face1')
  // Three image types leave the filter open. `odd` is not one of the types offered, so it is
  // missing from the choices, though its entry still shows while nothing is filtered.
  const mixed = [many, project('two/', ['1.png'], { imageType: 'face2' }), project('odd/', [], { imageType: 'odd' })]
  const state = projectsReducer(startState(), { type: 'scanned', entries: mixed })
  expect(state.filter).toBeNull()
  expect(imageTypesOf(mixed)).toEqual(['face1', 'face2'])
  expect(shownEntries(projectsReducer(state, { type: 'filter', filter: 'face2' }))).toEqual([mixed[1]])
})

test('a given medium is looked at when the list opens', () => {
  // Just the first scan heeds `initialPath`. It finds the entry whose media include `2.png`, here
  // `many/`, and opens it as taps would.
  const state = projectsReducer(startState(), { type: 'scanned', entries: all, initialPath: '2.png' })
  expect(state).toMatchObject({ selected: 'many/', version: { path: '2.png' }, area: { open: true } })
})
