// Draws the pictures of the app's own popups: `node tools/run.mjs tools/popupPictures.ts`.
import { mkdirSync, writeFileSync } from 'node:fs'
import { registerMediabunnyServer } from '@mediabunny/server'
import { BufferTarget, Mp4OutputFormat, Output, VideoSample, VideoSampleSource } from 'mediabunny'
import sharp from 'sharp'

const width = 600
const height = 800

type Hair = 'long' | 'short' | 'curly' | 'bun' | 'bob' | 'waves'

interface Person {
  /** Behind the person: corner with the light, corner in the shade. */
  backdrop: [light: string, shade: string]
  skin: [light: string, shade: string]
  hair: [color: string, shade: string]
  style: Hair
  clothes: [light: string, shade: string]
  beard?: boolean
  glasses?: boolean
  earrings?: string
}

const people: Record<string, Person> = {
  editor1: {
    backdrop: ['#ffd3a8', '#f0745c'],
    skin: ['#d99a6c', '#a9663f'],
    hair: ['#33201c', '#1c100f'],
    style: 'waves',
    clothes: ['#fff4e4', '#e4b894'],
    earrings: '#ffe08a',
  },
  editor2: {
    backdrop: ['#b9e6e0', '#2a8c96'],
    skin: ['#f3c6a5', '#cf8d69'],
    hair: ['#9a5a2c', '#6a391a'],
    style: 'short',
    clothes: ['#1d5a6b', '#0e3444'],
    beard: true,
  },
  editor3: {
    backdrop: ['#dccbff', '#7456d6'],
    skin: ['#8c5636', '#5a3320'],
    hair: ['#211512', '#0f0908'],
    style: 'curly',
    clothes: ['#ffcf5c', '#e0953a'],
    earrings: '#ffffff',
  },
  avatar2: {
    backdrop: ['#5be0e6', '#3a34b8'],
    skin: ['#f0bf9c', '#b9789a'],
    hair: ['#ff6fb1', '#a02c8f'],
    style: 'bob',
    clothes: ['#2b2470', '#130f3d'],
    glasses: true,
  },
  avatar3: {
    backdrop: ['#ffb36b', '#a8306e'],
    skin: ['#a86b45', '#733f2b'],
    hair: ['#ece6f2', '#a89dc0'],
    style: 'short',
    clothes: ['#5b1f58', '#2f0d35'],
    beard: true,
  },
  beauty2: {
    backdrop: ['#ffe3e0', '#ee8fa0'],
    skin: ['#fbd6bd', '#e0a085'],
    hair: ['#d9a253', '#a36c2b'],
    style: 'long',
    clothes: ['#ffffff', '#eec3c6'],
    earrings: '#f4c34e',
  },
  beauty3: {
    backdrop: ['#e9f0c6', '#7fa45c'],
    skin: ['#e8b48e', '#bb7a58'],
    hair: ['#c9ccd4', '#8b8f9c'],
    style: 'bun',
    clothes: ['#2f5d4a', '#17382c'],
    earrings: '#ffffff',
  },
}

/** Hair behind the head, and the part that frames the face. */
const hairShapes: Record<Hair, [back: string, front: string]> = {
  long: [
    'M300 168c-118 0-168 84-168 192 0 130-30 214-52 300h440c-22-86-52-170-52-300 0-108-50-192-168-192z',
    'M300 186c-96 0-140 66-138 160 40-10 96-54 120-104 30 56 104 92 156 106 2-96-42-162-138-162z',
  ],
  waves: [
    'M300 160c-126 0-182 90-172 196 6 66-46 92-40 170 6 70 72 96 96 138h232c24-42 90-68 96-138 6-78-46-104-40-170 10-106-46-196-172-196z',
    'M300 182c-92 0-142 62-140 166 26-6 60-52 74-96 54 40 140 60 206 98 4-104-46-168-140-168z',
  ],
  bob: [
    'M300 164c-130 0-178 92-174 200 2 60 0 96-8 132h364c-8-36-10-72-8-132 4-108-44-200-174-200z',
    'M300 184c-96 0-142 60-140 150 60 6 220 6 280 0 2-90-44-150-140-150z',
  ],
  short: [
    'M300 170c-108 0-152 70-148 176h296c4-106-40-176-148-176z',
    'M292 176c-96 0-142 58-134 160 14-26 24-50 32-76 70 16 154 12 206-14 14 26 32 58 46 90 10-104-46-160-150-160z',
  ],
  curly: [
    'M300 128c-40-22-92 2-104 38-44-4-84 34-76 78-34 26-32 82 2 104-8 44 26 78 66 74h224c40 4 74-30 66-74 34-22 36-78 2-104 8-44-32-82-76-78-12-36-64-60-104-38z',
    'M300 184c-88 0-140 56-138 146 20-8 28-32 50-36 14-34 56-40 88-30 32-10 74-4 88 30 22 4 30 28 50 36 2-90-50-146-138-146z',
  ],
  bun: [
    'M300 76a58 58 0 1 1 0 116 58 58 0 0 1 0-116zM300 168c-112 0-152 80-148 180h296c4-100-36-180-148-180z',
    'M300 184c-94 0-142 62-138 160 30-20 62-60 76-104 40 44 140 44 200 104 4-98-44-160-138-160z',
  ],
}

function portrait(name: string, one: Person): string {
  const [back, front] = hairShapes[one.style]
  const fade = (id: string, [light, shade]: [string, string]) =>
    `<linearGradient id="${id}" x1=".1" y1="0" x2=".9" y2="1"><stop stop-color="${light}"/><stop offset="1" stop-color="${shade}"/></linearGradient>`
  const line = (path: string, color: string, size: number) =>
    `<path d="${path}" fill="none" stroke="${color}" stroke-width="${size}" stroke-linecap="round" stroke-linejoin="round"/>`
  const [, skinShade] = one.skin
  const [hair, hairShade] = one.hair
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 600 800">
    <title>${name}</title>
    <defs>${fade('b', one.backdrop)}${fade('s', one.skin)}${fade('h', one.hair)}${fade('c', one.clothes)}
      <radialGradient id="l" cx=".22" cy=".12" r=".8"><stop stop-color="#fff" stop-opacity=".5"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></radialGradient>
      <clipPath id="f"><path d="M300 206c-90 0-134 44-136 134 0 112 62 190 136 190s136-78 136-190c-2-90-46-134-136-134z"/></clipPath></defs>
    <rect width="600" height="800" fill="url(#b)"/>
    <circle cx="392" cy="330" r="250" fill="${one.backdrop[1]}" opacity=".45"/>
    <path d="${back}" fill="${hairShade}"/>
    <path d="M246 470v96c0 44 108 44 108 0v-96z" fill="${skinShade}"/>
    <path d="M40 800c0-150 92-206 196-230 14 40 114 40 128 0 104 24 196 80 196 230z" fill="url(#c)"/>
    <path d="M236 570c14 40 114 40 128 0l18 5c-22 66-142 66-164 0z" fill="url(#s)"/>
    <ellipse cx="162" cy="366" rx="20" ry="32" fill="${one.skin[0]}"/><ellipse cx="438" cy="366" rx="20" ry="32" fill="${skinShade}"/>
    ${one.earrings ? `<circle cx="160" cy="408" r="9" fill="${one.earrings}"/><circle cx="440" cy="408" r="9" fill="${one.earrings}"/>` : ''}
    <g clip-path="url(#f)"><rect x="150" y="160" width="300" height="380" fill="url(#s)"/>
      <path d="M470 180c-40 60-30 250-130 350h140z" fill="${skinShade}" opacity=".45"/>
      <circle cx="216" cy="416" r="34" fill="#ff6d6d" opacity=".18"/><circle cx="384" cy="416" r="34" fill="#ff6d6d" opacity=".18"/>
      ${one.beard ? `<path d="M150 396c40 10 44 44 66 52 40-22 128-22 168 0 22-8 26-42 66-52v150H150z" fill="${hair}"/><path d="M250 462c24 26 76 26 100 0-22-10-78-10-100 0z" fill="${skinShade}"/>` : ''}
    </g>
    ${line('M208 330c18-14 44-14 58-4M334 326c14-10 40-10 58 4', hairShade, 9)}
    ${line('M216 370c12 14 34 14 46 0M338 370c12 14 34 14 46 0', '#2a1a1c', 8)}
    ${line('M302 372c-4 26-14 38-12 46 4 6 16 6 22 2', skinShade, 7)}
    ${line('M262 458c22 22 54 22 76 0', one.beard ? '#fff' : '#a8384a', 9)}
    ${one.glasses ? line('M190 366a48 40 0 1 0 96 0a48 40 0 1 0-96 0M314 366a48 40 0 1 0 96 0a48 40 0 1 0-96 0M286 360c8-8 20-8 28 0', '#fff', 7) : ''}
    <path d="${front}" fill="url(#h)"/>
    <rect width="600" height="800" fill="url(#l)"/></svg>`
}

/** A board of pictures that slides slowly; it comes back to its start at 1. */
function collage(tiles: readonly string[], t: number): string {
  const column = (x: number, shift: number, order: readonly number[]) =>
    order
      .map((index, place) => {
        const y = ((((place + shift) % 4) + 4) % 4) * 250 - 250
        return `<svg x="${x}" y="${y}" width="180" height="236" viewBox="0 0 600 800" preserveAspectRatio="xMidYMid slice"><image href="${tiles[index]}" width="600" height="800"/></svg>`
      })
      .join('')
  return `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="500"><rect width="400" height="500" fill="#fff7ec"/>
    ${column(14, t * 4, [0, 3, 5, 2])}${column(206, -t * 4 + 0.5, [4, 1, 6, 3])}</svg>`
}

const hero = 'public/assets/onboarding/hero'
const other = 'public/assets/otherapps'
mkdirSync(hero, { recursive: true })
mkdirSync(`${other}/videos`, { recursive: true })
const tiles: string[] = []
for (const [name, person] of Object.entries(people)) {
  const picture = sharp(Buffer.from(portrait(name, person)))
  await picture.clone().png({ palette: true, quality: 90, effort: 8 }).toFile(`${hero}/${name}.png`)
  const small = await picture.resize(240).jpeg({ quality: 85 }).toBuffer()
  tiles.push(`data:image/jpeg;base64,${small.toString('base64')}`)
}

const paint = (path: string, svg: string) =>
  sharp(Buffer.from(svg)).png({ palette: true, quality: 90, effort: 8 }).toFile(`${other}/${path}`)
await paint(
  'collageOnboardingBackground.png',
  `<svg xmlns="http://www.w3.org/2000/svg" width="720" height="1080"><defs><linearGradient id="g" x2=".6" y2="1"><stop stop-color="#ff9a62"/><stop offset=".5" stop-color="#d5457a"/><stop offset="1" stop-color="#4b2383"/></linearGradient></defs>
  <rect width="720" height="1080" fill="url(#g)"/><g fill="#fff" opacity=".08"><rect x="-60" y="90" width="300" height="380" rx="40" transform="rotate(-12 90 280)"/><rect x="470" y="-40" width="320" height="300" rx="40" transform="rotate(10 630 110)"/><rect x="430" y="560" width="340" height="420" rx="40" transform="rotate(-8 600 770)"/></g></svg>`,
)
await paint(
  'collageLogo.png',
  `<svg xmlns="http://www.w3.org/2000/svg" width="192" height="192"><rect width="192" height="192" fill="#fff7ec"/><rect x="34" y="34" width="56" height="76" rx="14" fill="#ff7d55"/><rect x="102" y="34" width="56" height="48" rx="14" fill="#4b2383"/><rect x="34" y="122" width="56" height="36" rx="14" fill="#f3b23d"/><rect x="102" y="94" width="56" height="64" rx="14" fill="#d5457a"/></svg>`,
)

registerMediabunnyServer()
const rate = 24
const frames = rate * 8
const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target: new BufferTarget() })
const source = new VideoSampleSource({ codec: 'avc', bitrate: 600_000 })
output.addVideoTrack(source, { frameRate: rate })
await output.start()
for (let index = 0; index < frames; index++) {
  const pixels = await sharp(Buffer.from(collage(tiles, index / frames)))
    .ensureAlpha()
    .raw()
    .toBuffer()
  const sample = new VideoSample(pixels, {
    format: 'RGBA',
    codedWidth: 400,
    codedHeight: 500,
    timestamp: index / rate,
    duration: 1 / rate,
  })
  await source.add(sample)
  sample.close()
}
await output.finalize()
writeFileSync(`${other}/videos/collageOnboardingPortrait.mp4`, new Uint8Array(output.target.buffer!))
