import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { generate } from '@server/generator/generate'
import sharp from 'sharp'
import type { JobKind } from '@/app/jobKind'
import type { LookCategory } from '@/funnel_stylmo/looks/look'
import { as, type Name } from '../cast'
import { texts, updatedAt, writeJson } from '../catalogue'
import { drawNails } from '../nails'
import { type Plate, save } from '../plate'
import { pictured } from '../scene'
import type { Task } from '../task'
import { faceShapes, promptOf, type Style, seasons, wardrobe } from '../tryOn'

const root = 'packages/funnel_stylmo/assets/'

/** The tool that sells each area, and what an entry costs: nothing where the photo editor gives the same for nothing. */
const sold: Readonly<Record<LookCategory, { feature: JobKind; credit: number }>> = {
  hair: { feature: 'hairVariant', credit: 10 },
  nails: { feature: 'nail', credit: 10 },
  clothes: { feature: 'dress', credit: 10 },
  makeup: { feature: 'cosmeticLook', credit: 0 },
  retouch: { feature: 'beautify', credit: 0 },
}

function itemOf(category: LookCategory, section: string, style: Style): object {
  const name = texts(style.name)
  const { undertone = '', colorFamily, gender = 'all' } = style
  return {
    name,
    ...{ gender, undertone, shape: '', ...(colorFamily && { colorFamily }) },
    ...{ feature: sold[category].feature, credit: style.credit ?? sold[category].credit },
    steps: [
      {
        engine: 'gemini',
        inputs: [{ source: 'user:image', role: 'image' }],
        prompt: promptOf(category, section, name.en!, style),
      },
    ],
  }
}

function catalogueOf(category: LookCategory): object {
  const sections = Object.entries(wardrobe[category]).map(([section, styles]) => {
    const items = Object.entries(styles).map(([id, style]) => [`${id}.webp`, itemOf(category, section, style)])
    return [section, { data: Object.fromEntries(items) }]
  })
  return { updatedAt, ...Object.fromEntries(sections) }
}

const categories = Object.keys(wardrobe) as LookCategory[]

/** What people read of a season or the shape of a face. */
const isText = (key: string): boolean => ['name', 'group', 'description', 'trait', 'reasoning'].includes(key)

const tableOf = (records: Readonly<Record<string, object>>) => ({
  data: Object.fromEntries(
    Object.entries(records).map(([id, record]) => [
      id,
      Object.fromEntries(Object.entries(record).map(([key, value]) => [key, isText(key) ? texts(value) : value])),
    ]),
  ),
})

const [photoSide, thumbSide] = [1100, 320]

/** The part of the photo that shows what is new, in shares of it: by the area, or by a section of it. */
const views: Readonly<Record<string, { left: number; top: number; size: number }>> = {
  hair: { left: 0.08, top: 0.02, size: 0.84 },
  clothes: { left: 0, top: 0, size: 1 },
  makeup: { left: 0.2, top: 0.14, size: 0.6 },
  eyes: { left: 0.32, top: 0.17, size: 0.36 },
  lips: { left: 0.35, top: 0.42, size: 0.3 },
  retouch: { left: 0.2, top: 0.14, size: 0.6 },
}

const photos = new Map<string, Promise<Plate>>()

/** Everybody as they are: bare-faced, and for new cloth in a plain shirt. */
function photoOf(who: Name, isDressed: boolean): Promise<Plate> {
  const key = `${who} ${isDressed}`
  const shirt = { outfit: 'tee', clothes: ['#cfd3da', '#ffffff'] } as const
  const person = as(who, { beard: null, stubble: 0, glasses: null, makeup: null, ...(isDressed && shirt) })
  const setting = { width: photoSide, height: photoSide, colours: ['#efe6de', '#c9b6a8'], form: 'plain' } as const
  const photo = photos.get(key) ?? pictured(person, setting)
  photos.set(key, photo)
  return photo
}

/** Made as the app makes it: everybody who taps an entry gets what its picture shows. */
async function drawEntry(
  category: LookCategory,
  section: string,
  id: string,
  { who }: Style,
  path: string,
): Promise<void> {
  const outputFolder = mkdtempSync(join(tmpdir(), 'try-on-'))
  const photo = join(outputFolder, 'photo.jpg')
  await save(await photoOf(who, category === 'clothes'), photo, 96)
  const { file } = await generate({
    ...{ route: '/flow/run', outputFolder, extension: 'png', assetsFolder: 'public' },
    inputs: { image: photo },
    parameters: { items: [`${root}${category}/${id}.webp`] },
    signal: new AbortController().signal,
    onProgress: () => {},
  })
  const { left, top, size } = views[section] ?? views[category]!
  const [x, y, side] = [left, top, size].map((share) => Math.round(share * photoSide)) as [number, number, number]
  await sharp(file)
    .extract({ left: x, top: y, width: side, height: side })
    .resize(thumbSide, thumbSide)
    .webp({ quality: 78, effort: 6 })
    .toFile(path)
  rmSync(outputFolder, { recursive: true })
}

const pictures = categories.flatMap((category) =>
  Object.entries(wardrobe[category]).flatMap(([section, styles]) =>
    Object.entries(styles).map(
      ([id, style]): Task => ({
        path: `${root}${category}/${id}.webp`,
        make: (path) =>
          category === 'nails' ? drawNails(id, path, thumbSide) : drawEntry(category, section, id, style, path),
      }),
    ),
  ),
)

/** Everything that somebody can try on, with a picture of each, and the tables of what suits whom. */
export const tryOn: readonly Task[] = [
  ...categories.map((category) => ({
    path: `${root}${category}/config.json`,
    make: async (path: string) => writeJson(path, catalogueOf(category)),
  })),
  { path: `${root}seasons/config.json`, make: async (path) => writeJson(path, { seasons: tableOf(seasons) }) },
  { path: `${root}faceshapes/config.json`, make: async (path) => writeJson(path, { shapes: tableOf(faceShapes) }) },
  ...pictures,
]
