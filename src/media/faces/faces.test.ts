import { beforeEach, describe, expect, test } from 'vitest'
import { AppEnvironment, setEnvironment } from '@/app/environment'
import type { Engine } from '@/engine/engine'
import { cropAllFaces, parseFaceCropReply } from '@/media/faces/faceCrops'
import { runWithStagedFiles } from '@/media/faces/stagedRun'
import { enginePath, queryNativeRect, runStaged } from '@/media/faces/visionBridge'
import { ensureModelLoaded } from '@/media/faces/visionModels'
import { fakePlatform } from '@/platform/fake/fakePlatform'

/** An engine that notes its calls and loads the models that were pushed. */
let calls: string[]
let buffers: Set<string>
let loaded: Set<string>
let replies: Record<string, string>

beforeEach(async () => {
  calls = []
  buffers = new Set()
  loaded = new Set()
  replies = {}
  const families: Record<string, string[]> = { 3: ['1', '2'], 5: ['3', '4', '5', '6'] }
  const vision = {
    construct: async (path: string) => void calls.push(`construct ${path}`),
    set: async (command: string) => {
      calls.push(command)
      await Promise.resolve()
      for (const model of families[command] ?? []) loaded.add(model)
      return replies[command] ?? ''
    },
    getStr: async (query: string) =>
      (replies[query] ?? (query.startsWith('10 ') && loaded.has(query.slice(3)) ? '1' : '0')).split(' '),
    pushBytes: async (name: string) => void buffers.add(name),
    deleteBytes: async (name: string) => void buffers.delete(name),
    pullBytes: async (name: string) => (buffers.has(name) ? new Uint8Array(1) : null),
  }
  const platform = fakePlatform()
  // Only these three models came with this app.
  platform.files.bundled = () => false
  for (const name of ['blaze_face.onnx', 'face_mesh.onnx', 'selfie_segmenter.onnx'])
    await platform.files.write(`assets/models/${name}`, 'model')
  setEnvironment(new AppEnvironment(platform, { vision } as unknown as Engine))
})

test('the engine is started once, before the first command', async () => {
  await Promise.all([runStaged(async () => 'a'), runStaged(async () => 'b')])
  expect(calls).toEqual(['construct debug/native_log.txt', '0 true true true false', '1 /', '2'])
})

describe('models', () => {
  test('of faces are loaded together and only once', async () => {
    expect(await Promise.all([ensureModelLoaded('onnxFaceMesh'), ensureModelLoaded('onnxBlazeFace')])).toEqual([
      true,
      true,
    ])
    await ensureModelLoaded('onnxFaceMesh')
    expect(calls.filter((call) => call === '3')).toHaveLength(1)
    expect(buffers.size).toBe(0)
  })

  test('without a file stay unloaded', async () => {
    expect(await ensureModelLoaded('onnxEfficientSam')).toBe(false)
    expect(calls).not.toContain('5')
  })
})

test('runs take turns, and leave no buffer behind when they fail', async () => {
  const seen: string[][] = []
  const run = (name: string, fails = false) =>
    runWithStagedFiles(
      async () => {
        await Promise.resolve()
        seen.push([...buffers])
        if (fails) throw new Error('broken')
        return name
      },
      { push: [[name, new Uint8Array(1)]], pull: [name, 'other'] },
    )
  const [one, two] = await Promise.allSettled([run('one', true), run('two')])
  expect(one.status).toBe('rejected')
  expect(two).toMatchObject({ value: { reply: 'two', buffers: [new Uint8Array(1), null] } })
  expect(seen).toEqual([['one'], ['two']])
  expect(buffers.size).toBe(0)
})

describe('face crops', () => {
  test('come with their files and bounds, also below a folder with blanks', async () => {
    replies['103 my%20photo%25.jpg tmp/'] = '2 10 10 50 60 100 20 40 40'
    expect(await cropAllFaces('my photo%.jpg', 'tmp/')).toEqual([
      { path: 'tmp/0.png', bounds: { left: 10, top: 10, right: 60, bottom: 70 } },
      { path: 'tmp/1.png', bounds: { left: 100, top: 20, right: 140, bottom: 60 } },
    ])
  })

  test('fail for a photo that cannot be read, instead of calling it empty', async () => {
    replies['103 a.jpg tmp/'] = '-1'
    await expect(cropAllFaces('a.jpg', 'tmp/')).rejects.toThrow('The photo cannot be read')
  })

  test.each(['', ' \t\n', '0', '-3', 'none'])('are none for the reply "%s"', (reply) => {
    expect(parseFaceCropReply(reply)).toEqual([])
  })

  test.each([
    ['1 10 10 50', 'Native reported 1 face crops without their bounds (reply: "1 10 10 50")'],
    ['1 a b c d', 'Native face crop bounds are not numeric (reply: "1 a b c d")'],
  ])('refuse the reply "%s"', (reply, message) => {
    expect(() => parseFaceCropReply(reply)).toThrow(`ImageProcessingException: ${message} (operation: cropAllFaces)`)
  })
})

test('a question that the engine cannot answer is an error', async () => {
  replies['6 0'] = '10.0 20.0 30.0 40.0'
  replies['6 9'] = 'ERROR_QUERY There is no face 9'
  expect(await queryNativeRect(0)).toEqual({ left: 10, top: 20, right: 40, bottom: 60 })
  await expect(queryNativeRect(9)).rejects.toThrow('ERROR_QUERY There is no face 9')
  expect(enginePath('a b%20c')).toBe('a%20b%2520c')
})
