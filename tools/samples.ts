// Writes the pictures, the clip and the animation that the gallery of layout widgets shows: `node tools/run.mjs tools/samples.ts`.
import { mkdirSync, writeFileSync } from 'node:fs'
import { registerMediabunnyServer } from '@mediabunny/server'
import { BufferTarget, Mp4OutputFormat, Output, VideoSample, VideoSampleSource } from 'mediabunny'
import sharp from 'sharp'

const folder = 'public/packages/remote_ui/assets/samples'
const [width, height] = [480, 640]

interface Scene {
  /** Sky from top to horizon. */
  sky: [string, string, string]
  sun: string
  /** Hills from far to near. */
  hills: [string, string, string, string]
}

const scenes: Record<string, Scene> = {
  dusk: { sky: ['#2b1b5a', '#c2507e', '#ffb56b'], sun: '#fff0c9', hills: ['#8f3f78', '#63306d', '#3f2460', '#21164a'] },
  forest: {
    sky: ['#0d5c63', '#44a1a0', '#d8f3c0'],
    sun: '#fdfbe0',
    hills: ['#5fa987', '#37806a', '#1f5a4d', '#0e3632'],
  },
  dunes: {
    sky: ['#2d6fb7', '#8cc9f0', '#ffe9c7'],
    sun: '#ffffff',
    hills: ['#f1b26a', '#dd8a4a', '#b7613a', '#7c3a34'],
  },
  frost: {
    sky: ['#16224f', '#4c6fc4', '#d3e4ff'],
    sun: '#ffffff',
    hills: ['#9db7ee', '#6f8bd6', '#475eb0', '#273774'],
  },
}

/** A line of hills; `shift` moves it sideways and comes back to its start at 1. */
function hill(level: number, rise: number, seed: number, shift: number): string {
  const points = Array.from({ length: 25 }, (_, index) => {
    const x = (index / 24) * width
    const turn = (index / 24 + shift) * 2 * Math.PI
    const wave =
      Math.sin(turn + seed) * 0.6 + Math.sin(2 * turn + seed * 2.7) * 0.3 + Math.sin(3 * turn + seed * 5.1) * 0.1
    return `${x.toFixed(1)} ${(level - wave * rise).toFixed(1)}`
  })
  return `M0 ${height}L${points.join('L')}L${width} ${height}z`
}

/** The scene at `t` of a loop: near hills pass faster than far ones. */
function sceneSvg({ sky, sun, hills }: Scene, t = 0): string {
  const sunY = height * (0.4 + 0.02 * Math.sin(t * 2 * Math.PI))
  const stops = sky.map((color, index) => `<stop offset="${index * 0.32}" stop-color="${color}"/>`).join('')
  const layers = hills.map((color, index) => {
    const path = hill(
      height * (0.52 + index * 0.12),
      height * (0.05 + index * 0.015),
      index * 1.9 + 0.6,
      [0, 0, 1, 1][index]! * t,
    )
    return `<path d="${path}" fill="${color}"/>`
  })
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <defs><linearGradient id="s" x2="0" y2="1">${stops}</linearGradient>
    <radialGradient id="g"><stop stop-color="${sun}" stop-opacity=".8"/><stop offset="1" stop-color="${sun}" stop-opacity="0"/></radialGradient></defs>
    <rect width="100%" height="100%" fill="url(#s)"/>
    <circle cx="${width * 0.64}" cy="${sunY}" r="190" fill="url(#g)"/><circle cx="${width * 0.64}" cy="${sunY}" r="46" fill="${sun}"/>
    ${layers.join('')}</svg>`
}

mkdirSync(`${folder}/videos`, { recursive: true })
for (const [name, scene] of Object.entries(scenes))
  await sharp(Buffer.from(sceneSvg(scene)))
    .jpeg({ quality: 80 })
    .toFile(`${folder}/${name}.jpg`)
// The same place on a grey day: the earlier half of a pair.
await sharp(Buffer.from(sceneSvg(scenes.dusk!)))
  .modulate({ saturation: 0.12, brightness: 0.85 })
  .linear(0.7, 40)
  .jpeg({ quality: 80 })
  .toFile(`${folder}/grey.jpg`)

registerMediabunnyServer()
const frames = 72
const rate = 24
const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target: new BufferTarget() })
const source = new VideoSampleSource({ codec: 'avc', bitrate: 350_000 })
output.addVideoTrack(source, { frameRate: rate })
await output.start()
for (let index = 0; index < frames; index++) {
  const pixels = await sharp(Buffer.from(sceneSvg(scenes.dusk!, index / frames)))
    .ensureAlpha()
    .raw()
    .toBuffer()
  const sample = new VideoSample(pixels, {
    format: 'RGBA',
    codedWidth: width,
    codedHeight: height,
    timestamp: index / rate,
    duration: 1 / rate,
  })
  await source.add(sample)
  sample.close()
}
await output.finalize()
writeFileSync(`${folder}/videos/hills.mp4`, new Uint8Array(output.target.buffer!))
await sharp(Buffer.from(sceneSvg(scenes.dusk!)))
  .jpeg({ quality: 70 })
  .toFile(`${folder}/hills.poster.jpg`)

// Two arcs that chase each other.
const smooth = { i: { x: [0.4], y: [1] }, o: { x: [0.6], y: [0] } }
const still = (k: unknown) => ({ a: 0, k })
const arc = (ind: number, size: number, color: number[], turn: number) => ({
  ...{ ddd: 0, ind, ty: 4, nm: `arc ${ind}`, sr: 1, ao: 0, ip: 0, op: 90, st: 0, bm: 0 },
  ks: {
    ...{ o: still(100), p: still([100, 100, 0]), a: still([0, 0, 0]), s: still([100, 100, 100]) },
    r: {
      a: 1,
      k: [
        { t: 0, s: [turn], ...smooth },
        { t: 90, s: [turn + 360] },
      ],
    },
  },
  shapes: [
    {
      ty: 'gr',
      it: [
        { ty: 'el', p: still([0, 0]), s: still([size, size]) },
        {
          ...{ ty: 'tm', s: still(0), o: still(0), m: 1 },
          e: {
            a: 1,
            k: [
              { t: 0, s: [10], ...smooth },
              { t: 45, s: [75], ...smooth },
              { t: 90, s: [10] },
            ],
          },
        },
        { ty: 'st', c: still(color), o: still(100), w: still(12), lc: 2, lj: 2 },
        { ty: 'tr', p: still([0, 0]), a: still([0, 0]), s: still([100, 100]), r: still(0), o: still(100) },
      ],
    },
  ],
})
const layers = [arc(1, 150, [0.18, 0.55, 1, 1], 0), arc(2, 104, [0.08, 0.78, 0.7, 1], 140)]
const animation = { v: '5.7.0', fr: 60, ip: 0, op: 90, w: 200, h: 200, nm: 'ring', ddd: 0, assets: [], layers }
writeFileSync(`${folder}/ring.json`, JSON.stringify(animation))
