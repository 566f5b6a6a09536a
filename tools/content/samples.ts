import { GenerationError } from '@server/jobs/generator'
import { type Model, type Pose, photoOf, posed } from './people'
import { changedBy, type Plate, save } from './plate'

/** What a tile shows of somebody whom a tool has changed: the photo that it gets, and a square of what comes back. */
interface Sample {
  photo(who: Model, pose?: Pose): Promise<Plate>
  /** In shares of the photo. */
  part: { left: number; top: number; size: number }
}

const size = { width: 1000, height: 1000 }
const closeUp = (who: Model, pose: Pose = 'selfie') => photoOf(who, pose, { ...size, face: 0.42, y: 0.44 })

export const samples = {
  face: { photo: closeUp, part: { left: 0.2, top: 0.14, size: 0.6 } },
  head: { photo: closeUp, part: { left: 0.08, top: 0.02, size: 0.84 } },
  /** With the ends of long hair. */
  haircut: {
    photo: (who, pose = 'selfie') => photoOf(who, pose, { ...size, face: 0.3, y: 0.36 }),
    part: { left: 0.1, top: 0.04, size: 0.8 },
  },
  beard: { photo: closeUp, part: { left: 0.15, top: 0.2, size: 0.7 } },
  eyes: { photo: closeUp, part: { left: 0.31, top: 0.15, size: 0.38 } },
  lips: { photo: closeUp, part: { left: 0.34, top: 0.4, size: 0.32 } },
  clothes: {
    photo: (who) => photoOf(who, 'outdoors', { ...size, face: 0.2, y: 0.24 }),
    part: { left: 0, top: 0, size: 1 },
  },
  sky: {
    photo: (who) =>
      posed(who, 'outdoors', {
        ...{ ...size, face: 0.16, x: 0.32, y: 0.5, soft: 0 },
        ...{ colours: ['#dfe6ea', '#9fb0ba'], view: { place: 'hills', time: 'day', seed: 14 } },
      }),
    part: { left: 0, top: 0, size: 1 },
  },
} satisfies Record<string, Sample>
export type SampleName = keyof typeof samples

/** What the generator answers people who look like that without it: they show it as they are. */
const already = ['same_haircut', 'no_beard']

/** Writes the tile of a sample that was changed by `work`. */
export async function drawSample(
  name: SampleName,
  { who, pose }: { who: Model; pose?: Pose },
  { side, path }: { side: number; path: string },
  work: (photo: Plate) => Promise<Plate>,
): Promise<void> {
  const { photo, part }: Sample = samples[name]
  const [left, top, whole] = [part.left, part.top, part.size].map((share) => Math.round(share * size.width)) as [
    number,
    number,
    number,
  ]
  const before = await photo(who, pose)
  const after = await work(before).catch((error) => {
    if (error instanceof GenerationError && already.includes(error.errorCode)) return before
    throw error
  })
  const tile = await changedBy(after, (image) =>
    image.extract({ left, top, width: whole, height: whole }).resize(side, side),
  )
  await save(tile, path, 66)
}
