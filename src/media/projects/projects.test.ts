/*
 * Checks how projects are created, listed, renamed, deleted and turned into rows, all against the
 * files of a fake platform. Tests write small files at the paths that matter, call the functions
 * and compare the paths that come back. The selected project, the open projects and the tracked
 * jobs are kept apart from the folders, so renaming and deleting are checked on both sides. The
 * last group goes through `scanProjects` with a single folder.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { AppEnvironment, platform, setEnvironment } from '@/app/environment'
import { appRegistry } from '@/app/features'
import type { Engine } from '@/engine/engine'
import { backgroundJobs, newJobRecord } from '@/jobs/backgroundJobs'
import { readPendingJobs } from '@/jobs/pendingJobs'
import { artsFolder, loadFolderMedia } from '@/media/projects/folderMedia'
import { deleteProject, renameProject } from '@/media/projects/projectChanges'
import { scanProjects } from '@/media/projects/projectList'
import { fakePlatform } from '@/platform/fake/fakePlatform'
import {
  createProject,
  listProjectsByFeature,
  openProjects,
  readProjectConfig,
  readSelectedProject,
  setSelectedProject,
  uniqueProjectMediaPath,
} from '@/projects/projectFolder'

beforeEach(() => {
  // A new platform for each test keeps files from leaking between them. The engine is an empty
  // object, so a test here can't rely on anything that it does.
  setEnvironment(new AppEnvironment(fakePlatform(), {} as Engine))
  // Lets a configuration that says `editor` count as the feature `edit`, which the listing of
  // `projects/9/` depends on.
  appRegistry().add({ projects: { edit: { oldNames: ['editor'] } } })
})

/**
 * The path serves as the content too, since the rows are built from names and times and not from
 * what is inside.
 */
const write = (path: string) => platform().files.write(path, path)

// Both new projects may be created within the same millisecond, yet they need different folders,
// and the later one has to come first. Folders with a word for a name follow those with a number:
// `summer` after the new ones, `broken` after `9`.
test('projects of one moment get folders of their own, newest first', async () => {
  const made = [await createProject({ feature: 'avatar' }), await createProject({ feature: 'avatar' })]
  await platform().files.write('projects/summer/config.json', '{"feature":"avatar"}')
  await platform().files.write('projects/broken/config.json', '{"feature"')
  await platform().files.write('projects/9/config.json', '{"feature":"editor","templateApply":true}')
  expect(await listProjectsByFeature(new Set(['avatar']))).toEqual([made[1], made[0], 'projects/summer/'])
  // The damaged one still has pictures that somebody made.
  expect(await listProjectsByFeature(new Set(['edit']))).toEqual(['projects/9/', 'projects/broken/'])
  // `projects/9/` drops out because its configuration sets `templateApply`; the unreadable one
  // can't say so and stays.
  expect(await listProjectsByFeature(new Set(['edit']), { withoutTemplates: true })).toEqual(['projects/broken/'])
})

test('the folder of arts holds what was made from words, newest first', async () => {
  const [first, other, second] = [
    await createProject({ feature: 'textToImage' }),
    await createProject({ feature: 'avatar' }),
    await createProject({ feature: 'textToVideo' }),
  ]
  // Just the date is faked, so other timers keep running. The clock then stands still except for
  // the step of 1 ms after each write, which gives the three files distinct times and makes their
  // order certain.
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const path of [`${first}proc/1.png`, `${other}proc/2.png`, `${second}proc/3.mp4`]) {
    await write(path)
    vi.setSystemTime(Date.now() + 1)
  }
  vi.useRealTimers()
  // `proc/2.png` is missing because its project belongs to `avatar`, although it is newer than
  // `proc/1.png`.
  expect(await loadFolderMedia(artsFolder)).toEqual([`${second}proc/3.mp4`, `${first}proc/1.png`])
})

describe('renaming', () => {
  test('moves the folder and everything that leads to it', async () => {
    const folder = await createProject({ feature: 'avatar', imagetype: 'face1' })
    await write(`${folder}source.png`)
    await setSelectedProject(folder)
    await backgroundJobs().track(newJobRecord('job', 'avatar', `${folder}proc/1.png`))
    // No restart could go on with this one.
    await backgroundJobs().track(newJobRecord('export', 'videoEdit', `${folder}proc/2.mp4`, { onDevice: true }))
    // The name is trimmed, and its slash becomes an underscore in the folder, as it would
    // otherwise make a folder within a folder. The configuration keeps `my/clip` as it was typed.
    expect(await renameProject(folder, ' my/clip ')).toBe('projects/my_clip/')
    expect(await readProjectConfig('projects/my_clip')).toEqual({
      feature: 'avatar',
      imagetype: 'face1',
      name: 'my/clip',
    })
    expect(readSelectedProject()).toBe('projects/my_clip/')
    expect(backgroundJobs().job('job')?.outputPath).toBe('projects/my_clip/proc/1.png')
    // The array must match in length as well, so this also proves that the `export` job was not
    // stored.
    expect(await readPendingJobs()).toMatchObject([{ jobId: 'job', outputPath: 'projects/my_clip/proc/1.png' }])
    expect(platform().files.has(folder)).toBe(false)
  })

  // Just `projects/other` is written here. `gallery` is refused without such a folder being set
  // up, in either case of its first letter, and a refusal must leave the project where it was.
  test.each(['other', 'gallery', 'Gallery'])('refuses "%s", which is taken', async (name) => {
    await write('projects/other/config.json')
    const folder = await createProject({})
    expect(await renameProject(folder, name)).toBe('taken')
    expect(platform().files.has(folder)).toBe(true)
  })

  test('never leaves the folder of projects', async () => {
    // Each dot becomes an underscore, so the name can't lead to the parent folder.
    expect(await renameProject(await createProject({}), '..')).toBe('projects/__/')
  })
})

test('a deleted project is selected and open no more', async () => {
  const folder = await createProject({})
  await setSelectedProject(folder)
  openProjects().set('edit', folder)
  await deleteProject(folder)
  expect(platform().files.has(folder)).toBe(false)
  expect(readSelectedProject()).toBeUndefined()
  // With no project open for `edit` there is no folder to copy into, hence null and not a path.
  expect(uniqueProjectMediaPath('edit', 'a.png')).toBeNull()
})

test('copies into the open project get free names', async () => {
  openProjects().set('edit', 'projects/5/')
  const first = uniqueProjectMediaPath('edit', 'x/a.png')!
  // Cuts off `.png`. Further down, `slice(11)` cuts off `projects/5/`, which leaves the number
  // alone.
  const start = first.slice(0, -4)
  expect(first).toMatch(/^projects\/5\/\d+\.png$/)
  // The name comes from the clock, so the second call may get a later number than the first.
  // Taking 2000 numbers in a row covers a delay of just under two seconds and forces the suffix
  // `_1`.
  const taken = new Set(Array.from({ length: 2000 }, (_, ms) => `projects/5/${Number(start.slice(11)) + ms}.png`))
  expect(uniqueProjectMediaPath('edit', 'x/a.png', taken)).toMatch(/_1\.png$/)
})

describe('the list', () => {
  // Writes one project, scans it and shortens its paths to what follows `projects/1/`. The media
  // are sorted by name because files written in the same millisecond have no dependable order by
  // time. A project without a row gives undefined.
  const rowOf = async (config: object, files: string[], kind: 'avatar' | 'videoEdit' = 'avatar') => {
    const folder = 'projects/1/'
    await platform().files.write(`${folder}config.json`, JSON.stringify(config))
    for (const file of files) await write(folder + file)
    const rows = await scanProjects({ featureKind: kind, listProjects: async () => [folder] })
    const short = (path?: string) => path?.slice(folder.length)
    return rows.map((row) => ({
      media: row.media.map(short).sort(),
      preview: short(row.preview),
      second: short(row.secondSource),
      video: short(row.processedVideo),
    }))[0]
  }

  // With no results the source itself becomes the medium. In the collage `proc/2.png` is skipped
  // for lacking the start `collage_`, and `source_0.png` is found as the first picture in the
  // folder, since it doesn't start with `source.`.
  test.each([
    ['only a source', {}, ['source.png'], { media: ['source.png'], preview: 'source.png' }],
    [
      'results and two sources',
      {},
      ['source.png', 'source2.png', 'proc/1.png', 'proc/2.mp4'],
      { media: ['proc/1.png', 'proc/2.mp4'], preview: 'source.png', second: 'source2.png' },
    ],
    ['results alone', {}, ['proc/1.png'], { media: ['proc/1.png'] }],
    [
      'a collage',
      { feature: 'collage' },
      ['source_0.png', 'proc/collage_1.png', 'proc/2.png'],
      { media: ['proc/collage_1.png'], preview: 'source_0.png' },
    ],
  ])('shows a project with %s', async (_, config, files, row) => {
    expect(await rowOf(config, files)).toEqual({ preview: undefined, second: undefined, video: undefined, ...row })
  })

  // Pictures in `proc` win over videos there, so the export appears as the video and not among the
  // media. In the last case `proc` itself holds neither, and the search goes down into `clips`; a
  // clip found that way is no finished video.
  test.each([
    ['its first frame', ['source.mp4', 'proc/0.png', 'proc/9.mp4'], 'proc/0.png', 'proc/9.mp4'],
    [
      'the same without a source',
      ['proc/0.png', 'proc/clips/clip_0/0/video.mp4', 'proc/export_final.mp4'],
      'proc/0.png',
      'proc/export_final.mp4',
    ],
    [
      'its first clip until then',
      ['proc/project_state.json', 'proc/clips/clip_0/0/video.mp4'],
      'proc/clips/clip_0/0/video.mp4',
      undefined,
    ],
  ])('shows a video edit by %s', async (_, files, preview, video) => {
    expect(await rowOf({}, files, 'videoEdit')).toMatchObject({ media: [preview], preview, video })
  })

  test('leaves out an empty project and keeps one with a damaged configuration', async () => {
    // The configuration alone is no medium, so the scan drops the row.
    expect(await rowOf({}, [])).toBeUndefined()
    await write('projects/1/source.png')
    // Replaces the valid configuration with one that can't be parsed. The source still makes a
    // row, with the defaults for everything a configuration would say.
    await platform().files.write('projects/1/config.json', '{')
    const [row] = await scanProjects({ featureKind: 'avatar', listProjects: async () => ['projects/1/'] })
    expect(row).toMatchObject({ imageType: 'none', templateApply: false })
  })
})
