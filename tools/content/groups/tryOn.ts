import type { JobKind } from '@/app/jobKind'
import type { LookCategory } from '@/funnel_stylmo/looks/look'
import { texts, updatedAt, writeJson } from '../catalogue'
import { drawNails } from '../nails'
import { triedOn } from '../people'
import { drawSample, type SampleName } from '../samples'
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

const side = 320

/** What shows an entry best, by its area or by a section of it. */
const samples: Readonly<Record<string, SampleName>> = {
  ...{
    hair: 'head',
    style: 'haircut',
    clothes: 'clothes',
    makeup: 'face',
    eyes: 'eyes',
    lips: 'lips',
    retouch: 'face',
  },
}

const pictures = categories.flatMap((category) =>
  Object.entries(wardrobe[category]).flatMap(([section, styles]) =>
    Object.entries(styles).map(
      ([id, { who, pose }]): Task => ({
        path: `${root}${category}/${id}.webp`,
        make: (path) =>
          who
            ? drawSample(samples[section] ?? samples[category]!, { who, pose }, { side, path }, (photo) =>
                triedOn(photo, `${category}/${id}`),
              )
            : drawNails(id, path, side),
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
