/*
 * Draws each transition, animation and effect of the catalogues on the GPU and compares the pixels
 * with pictures at rest. Two made-up pictures serve as input, and their reference pixels are read
 * once at the start. Each test collects the names of entries that fail, with the measured values
 * where there are any, so that one run shows them together.
 */
import { expect, it } from 'vitest'
import { drawAnimation } from '@/engine/film/moving/animations'
import { drawSample } from '@/engine/film/moving/samples'
import { drawTransition, transitionText } from '@/engine/film/moving/transitions'
import { Gpu, type Layer } from '@/engine/gpu/gpu'
import { Passes } from '@/engine/gpu/passes'

const size = { width: 108, height: 192 }
const gpu = new Gpu(new OffscreenCanvas(1, 1))
const passes = new Passes(gpu)

/** Two pictures that differ everywhere, with soft and hard edges. */
function picture(from: string, to: string, dot: string): Layer {
  const canvas = new OffscreenCanvas(size.width, size.height)
  const context = canvas.getContext('2d')!
  const colours = context.createLinearGradient(0, 0, size.width, size.height)
  colours.addColorStop(0, from)
  colours.addColorStop(1, to)
  context.fillStyle = colours
  context.fillRect(0, 0, size.width, size.height)
  context.fillStyle = dot
  // Stripes three pixels high at every twelfth row give hard edges that show small shifts.
  for (let y = 0; y < size.height; y += 12) context.fillRect(60, y, 30, 3)
  // An angle of 7 is more than 2π, so the circle closes.
  context.arc(size.width * 0.4, size.height * 0.35, 24, 0, 7)
  context.fill()
  return gpu.upload(canvas.transferToImageBitmap())
}
const pictures = [picture('#e8b070', '#803020', '#fff'), picture('#104060', '#50a090', '#081018')] as const

/**
 * Releases the layer after reading, so a layer can be passed in only once. A null layer gives no
 * pixels, which difference turns into 999 beside a real picture.
 */
function pixelsOf(layer: Layer | null): Uint8ClampedArray {
  if (!layer) return new Uint8ClampedArray()
  const pixels = gpu.read(layer)
  gpu.release(layer)
  return pixels
}
/** The mean difference of all values, from 0 to 255; more than that for a shader that is broken. */
const difference = (one: Uint8ClampedArray, other: Uint8ClampedArray): number =>
  one.length === other.length ? one.reduce((sum, value, at) => sum + Math.abs(value - other[at]!), 0) / one.length : 999

const fade = 'vec4 transition(vec2 uv) { return vec4(0.0); }'
/**
 * The references come out of drawTransition too, at its two ends, so they have the size and form
 * of what they are compared with.
 */
const [leaving, coming] = [0, 1].map((share) => pixelsOf(drawTransition(gpu, fade, pictures, share))) as [
  Uint8ClampedArray,
  Uint8ClampedArray,
]
/**
 * Zeros, thus fully transparent, and as long as a picture, or difference would answer 999.
 */
const nothing = new Uint8ClampedArray(leaving.length)

interface Entry {
  section: string
  name: string
  path: string
  text: string
}
async function entriesOf(catalogue: string): Promise<Entry[]> {
  const folder = `/packages/gui_editor_video/assets/${catalogue}/`
  // updatedAt is no section: it has no data whose keys could be listed.
  const { updatedAt: _, ...sections } = await (await fetch(`${folder}config.json`)).json()
  const entries = Object.entries(sections as Record<string, { data: object }>).flatMap(([section, { data }]) =>
    Object.keys(data).map((name) => ({ section, name, path: folder + name })),
  )
  return Promise.all(entries.map(async (entry) => ({ ...entry, text: await (await fetch(entry.path)).text() })))
}

it('draws every transition, and none of them jumps where it begins and ends', async () => {
  const entries = await entriesOf('video_transitions')
  // Must be changed along with the catalogue. It also keeps an empty list from passing, since
  // without entries nothing could be wrong.
  expect(entries).toHaveLength(34)
  const images = { leavingImage: pictures[0], comingImage: pictures[1] }
  const wrong = entries.flatMap(({ name, text }) => {
    // One pixel is enough to learn whether the shader works, and a broken one is then reported as
    // such.
    if (!gpu.draw(transitionText(text), images, 1, 1)) return [`${name} is broken`]
    const at = (share: number) => pixelsOf(drawTransition(gpu, text, pictures, share))
    // Just inside the ends, where a little change is allowed: a mean of less than 6 out of 255. At
    // 0.65 it must differ from the leaving picture by more than 10, so one that stands still
    // fails.
    const found = [difference(at(0.01), leaving), difference(at(0.99), coming)]
    const moves = difference(at(0.65), leaving) > 10
    return Math.max(...found) < 6 && moves ? [] : [`${name} ${found} ${moves}`]
  })
  expect(wrong).toEqual([])
})

it('draws every animation, whose ends are the resting picture or nothing', async () => {
  // The keys are the catalogue's section names; a section that is missing here makes the test
  // throw.
  const ends = { start: [nothing, leaving], end: [leaving, nothing], combo: [leaving, leaving] }
  const entries = await entriesOf('animations')
  const wrong = entries.flatMap(({ section, name, text }) => {
    const at = (time: number) => pixelsOf(drawAnimation(gpu, text, pictures[0], time, size))
    const [from, to] = ends[section as keyof typeof ends]
    const found = [difference(at(0), from!), difference(at(1), to!)]
    // One moment of three is enough, as an animation may rest for part of its time.
    const moves = [0.1, 0.3, 0.6].some((time) => difference(at(time), leaving) > 1)
    return Math.max(...found) < 0.5 && moves ? [] : [`${name} ${found} ${moves}`]
  })
  expect(wrong).toEqual([])
})

it('draws every effect, each of which moves', async () => {
  const entries = await entriesOf('effects')
  const wrong = entries.flatMap(({ name, path, text }) => {
    const sample = { kind: 'effect', path, seconds: 1 } as const
    const at = (seconds: number) => pixelsOf(drawSample(passes, text, sample, pictures, seconds))
    const moments = [0.05, 0.6, 1.3, 1.8].map(at)
    const moves = moments.some((one) => difference(one, moments[0]!) > 0.3)
    // The length check is needed beside moves: a moment that fails to draw differs from the first
    // by 999 and would pass as movement.
    return moves && moments.every((one) => one.length === leaving.length) ? [] : [name]
  })
  expect(wrong).toEqual([])
})
