import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { plainFace } from '@server/generator/characters/face'
import { featuresOf } from '@server/generator/characters/fitted'
import { portraitCamera } from '@server/generator/characters/portrait'
import { childhoodOf, childOf } from '@server/generator/childhood/childPortrait'
import { personIn } from '@server/generator/faces/knownPerson'
import { mainFace, studied } from '@server/generator/faces/study'
import { openPicture, savePng } from '@server/generator/pixels/picture'
import sharp from 'sharp'
import { as, type Name } from './cast'
import { type Plate, save } from './plate'
import { pictured } from './scene'

/**
 * One of the app's people in front of a plain wall, as somebody would photograph them. Faces that are measured in a
 * first picture look more alive than those that only follow their numbers.
 */
export async function photographOf(name: Name, path: string): Promise<void> {
  const person = as(name, { turn: { pitch: 1 }, glasses: null })
  const setting = { width: 660, height: 880, colours: ['#d5d9de', '#9aa1aa'], camera: portraitCamera(0.9) } as const
  await save(await pictured(person, setting), path)
  const face = mainFace(await studied(await openPicture(path)))
  if (!face) throw new Error(`No face can be seen in the picture of ${name}`)
  const { age, strong } = person.shape
  const shape = { ...plainFace, age, strong, own: featuresOf(face.landmarks) }
  await save(
    await pictured({ ...person, shape, mimic: { ...person.mimic, smile: age < 14 ? 0.65 : 0.4 } }, setting),
    path,
  )
}

/** What the generator makes of photos of these people: the child that one was, or that two could have. */
export async function childOfCast(
  who: readonly [Name, Name?],
  size: { width: number; height: number },
  { girl = true, seed = 1 } = {},
): Promise<Plate> {
  const folder = await mkdtemp(join(tmpdir(), 'child-'))
  try {
    const [one, other] = await Promise.all(
      who.flatMap((name) => {
        if (!name) return []
        const photo = join(folder, `${name}.png`)
        return [photographOf(name, photo).then(() => personIn(photo))]
      }),
    )
    const child = other ? await childOf([one!, other], girl, seed) : await childhoodOf(one!, seed)
    const file = join(folder, 'child.png')
    await savePng(child, file)
    const { width, height } = size
    const { data } = await sharp(file)
      .extract({
        left: 0,
        top: 0,
        width: child.width,
        height: Math.min(child.height, Math.round((child.width * height) / width)),
      })
      .resize(width, height, { fit: 'cover', position: 'top' })
      .removeAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true })
    return { width, height, data }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
