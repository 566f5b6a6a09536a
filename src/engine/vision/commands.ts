/*
 * Answers numbered commands and queries, each with a function that gets the session and the words
 * of its arguments. Pictures come in by path or as named buffers, and 6 and 20 make one of them
 * the base. Borders, cuts, shrinking and the cut-out of 61 start from that base. Results leave as
 * a written file, as pixels in session.images or as PNG bytes in session.buffers. The functions
 * share nothing but the session, so order counts: 31 gives the cut-out only after 61 has made it.
 */
import { decodedPixels } from '@/engine/pixels'
import { argumentPath, type VisionModel, visionModelFiles, visionModels } from '@/engine/vision/codes'
import { cropped, cutOut, faceCrop, withBorders, withMostPixels } from '@/engine/vision/pictures'
import { Scene } from '@/engine/vision/scene'
import { mostPixels, type VisionSession } from '@/engine/vision/session'
import type { Pixels } from '@/platform/codec'
import { PlatformError } from '@/platform/errors'

/**
 * Here every command replies with text: empty when there is nothing to tell, otherwise numbers
 * parted by blanks.
 */
type Reply = string | undefined
type Command = (session: VisionSession, words: string[]) => Promise<Reply> | Reply
type Query = (session: VisionSession, words: string[]) => Promise<string> | string

/** Where the app finds a picture that is handed over for a job. */
const handedPicture = 'tmp/1.png'

/** Files are read in place, pictures are known by their files, and analyses are made when they are first needed. */
const nothingToDo: Command = () => ''

/** Every command by its number. */
export const commands: Record<string, Command> = {
  // Start-up: switches, storage root, end.
  0: nothingToDo,
  1: nothingToDo,
  2: nothingToDo,
  3: (session) => loadModels(session, ['onnxBlazeFace', 'onnxFaceMesh']),
  4: (session) => loadModels(session, ['torchInpainter']),
  5: (session) => loadModels(session, ['onnxInpainter', 'onnxFaceParse', 'onnxEfficientSam', 'onnxSelfieSegmenter']),

  // Pictures and steps.
  6: async (session, [path]) => {
    const scene = await session.open(argumentPath(path!), session.stepPath('0'))
    session.setBase(scene)
    session.buffers.set('initImage', await scene.png())
    return ''
  },
  7: (session, [folder]) => {
    // However many slashes end the folder, one is left: a, a/ and a// all become a/. Without a
    // folder the prefix stays empty and gets no slash.
    session.folder = folder ? argumentPath(folder).replace(/\/*$/, '/') : ''
    return ''
  },
  16: nothingToDo, // the last stored step
  18: (session) => {
    session.forget()
    return ''
  },
  19: nothingToDo,
  20: async (session, [path]) => {
    session.setBase(await session.open(argumentPath(path!)))
    return ''
  },
  21: nothingToDo, // the video that the next pictures come from
  91: async (session, [path, width, height]) => {
    // The buffer is looked up by the word as it came, with its blanks still written as %20; only
    // the file is written under the decoded path.
    const data = new Uint8ClampedArray(session.needBuffer(path!))
    // Four bytes a pixel: 200 × 100 needs 80000. A missing or unreadable side becomes NaN, which
    // equals nothing, so it is refused here too.
    if (data.length !== Number(width) * Number(height) * 4)
      throw new PlatformError('invalid-argument', `${data.length} bytes are no picture of ${width} × ${height}`)
    await session.write(argumentPath(path!), { width: Number(width), height: Number(height), data })
    return ''
  },
  105: nothingToDo, // the frame of that video

  // Analysis.
  8: nothingToDo,
  9: async (session, [id]) => {
    // The result is dropped. Waiting for it lets the command end only when the analysis is done,
    // and passes on its failure.
    await (await session.step(id!)).person()
    return ''
  },
  10: async (session, [id]) => `${(await (await session.step(id!)).faces()).length}`,
  11: async (session, [id]) => {
    await (await session.step(id!)).parts()
    return ''
  },
  14: nothingToDo,
  15: nothingToDo,
  103: async (session, [path, prefix]) => {
    const scene = await session.open(argumentPath(path!))
    const reply = []
    for (const face of await scene.faces()) {
      const bounds = faceCrop(face.box, scene.pixels)
      // The length of the reply is also the number of the file: it grows only after the write, so
      // the first face goes to 0.png behind the prefix.
      await session.write(`${argumentPath(prefix!)}${reply.length}.png`, cropped(scene.pixels, bounds))
      reply.push(`${bounds.x} ${bounds.y} ${bounds.width} ${bounds.height}`)
    }
    // The count comes first, then four numbers a face, so two faces make nine numbers and a
    // picture without faces gives just 0.
    return [reply.length, ...reply].join(' ')
  },

  // Marked areas, as painted.
  25: takeMarkup,
  26: takeMarkup,

  // Outputs.
  29: (session, [name]) => handOver(session, name!, session.needMarkup()),
  30: (session, [name]) => handOver(session, name!, session.current()),
  31: async (session, [name]) => {
    // The output is bare pixels, so a Scene is put around it for its png(). Before any edit has
    // set an output, the base is given.
    const output = session.output ? new Scene('', session.output, session.models) : session.needBase()
    session.buffers.set(name!, await output.png())
    return ''
  },
  32: async (session, shares) => {
    const [top, right, bottom, left] = shares.map(Number) as [number, number, number, number]
    await session.write(handedPicture, withBorders(session.needBase().pixels, top, right, bottom, left))
    return ''
  },
  34: async (session, shares) => {
    // The words come in another order than for 32. With 0.1 0.2 0 0, left is 0.1 and bottom 0.2,
    // so withBorders gets -0.2 for the bottom and -0.1 for the left.
    const [left, bottom, right, top] = shares.map(Number) as [number, number, number, number]
    await session.write(handedPicture, withBorders(session.needBase().pixels, -top, -right, -bottom, -left))
    return ''
  },
  35: async (session, [most]) => {
    const base = session.needBase()
    const picture = withMostPixels(base.pixels, Number(most))
    // The very same object coming back means that nothing was shrunk, and then the base's PNG is
    // written. A copy with equal pixels would not pass this test.
    await session.write(handedPicture, picture === base.pixels ? new Blob([await base.png()]) : picture)
    return ''
  },

  // Edits of the base.
  61: async (session) => {
    const base = session.needBase()
    session.output = cutOut(base.pixels, await base.person())
    return ''
  },
}

export const queries: Record<string, Query> = {
  0: () => '1',
  2: () => '0',
  3: () => `${mostPixels}`,
  4: async (session) => `${(await session.needSubject().faces()).length}`,
  5: async (session) => `${(await session.needSubject().faces()).filter((face) => face.landmarks).length}`,
  6: async (session, [index]) => {
    // Counted from 0. A missing, unreadable or too high index finds undefined and ends in the
    // error below.
    const face = (await session.needSubject().faces())[Number(index)]
    if (!face) throw new PlatformError('not-found', `There is no face ${index}`)
    return [face.box.x, face.box.y, face.box.width, face.box.height].map((value) => value.toFixed(1)).join(' ')
  },
  10: (session, [model]) => (session.loaded.has(visionModels[Number(model)]!) ? '1' : '0'),
}

/** Takes over those of the models whose files were pushed. */
async function loadModels(session: VisionSession, family: VisionModel[]): Promise<Reply> {
  for (const model of family) {
    const file = visionModelFiles[model]
    const bytes = session.buffers.get(`assets/models/${file}`)
    // A model without a pushed file is passed over without an error, so the reply does not tell
    // what was loaded; query 10 does.
    if (!bytes) continue
    // A manifest names a method of the engine itself; anything else is a trained model.
    if (bytes[0] !== '{'.charCodeAt(0)) await session.models.load(file, bytes)
    // Reached only after a load has succeeded. If one fails, the models before it stay in the set
    // and those after it are not tried.
    session.loaded.add(model)
  }
  return ''
}

async function takeMarkup(session: VisionSession, [name]: string[]): Promise<Reply> {
  const file = new Blob([session.needBuffer(name!) as Uint8Array<ArrayBuffer>])
  // 25 and 26 both end here, so the later one replaces the markup of the earlier.
  session.markup = (await decodedPixels(file, mostPixels)).pixels
  return ''
}

/** The picture waits under this name to be pulled. */
function handOver(session: VisionSession, name: string, picture: Pixels): Reply {
  session.images.set(name, picture)
  return `${picture.width} ${picture.height}`
}
