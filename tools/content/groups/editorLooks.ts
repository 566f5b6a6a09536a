import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { generate } from '@server/generator/generate'
import sharp from 'sharp'
import { fillStepPrompts } from '@/jobs/prompts'
import { as } from '../cast'
import { sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { beards, dresses, glasses, hairs, type Look, type Looks, lights, skies } from '../editorLooks'
import { type Plate, save } from '../plate'
import { pictured } from '../scene'
import type { Task } from '../task'

const root = 'packages/gui_editor/assets/'
const photoSide = 800
const thumbSide = 160

interface Catalogue {
  /** The flow behind the tool. */
  flow: string
  looks: Looks
  /** The part of the result that shows what is new, in shares of the photo. */
  part: { left: number; top: number; size: number }
}

const face = { left: 0.2, top: 0.14, size: 0.6 }
const head = { left: 0.08, top: 0.02, size: 0.84 }
const whole = { left: 0, top: 0, size: 1 }

const catalogues: { readonly [folder: string]: Catalogue } = {
  glasses: { flow: 'glasses', looks: glasses, part: face },
  hair: { flow: 'hair', looks: hairs, part: head },
  beard: { flow: 'beard', looks: beards, part: face },
  dress: { flow: 'dress', looks: dresses, part: whole },
  lights: { flow: 'ailighting', looks: lights, part: head },
  skypaint: { flow: 'skypaint', looks: skies, part: whole },
}

const plainShirt = { outfit: 'tee', clothes: ['#cfd3da', '#ffffff'] } as const
const photos = new Map<string, Promise<Plate>>()

/** Everybody without what a look could cover, in a plain shirt for new cloth; for a sky they stand in a landscape. */
function photoFor({ who }: Look, flow: string): Promise<Plate> {
  const [outdoors, isDressed] = [flow === 'skypaint', flow === 'dress']
  const key = `${who} ${outdoors} ${isDressed}`
  const size = { width: photoSide, height: photoSide }
  const photo =
    photos.get(key) ??
    pictured(as(who, { beard: null, stubble: 0, glasses: null, ...(isDressed && plainShirt) }), {
      ...size,
      colours: ['#dfe6ea', '#9fb0ba'],
      form: 'plain',
      ...(outdoors && { view: { place: 'hills', time: 'day', seed: 14 } as const, soft: 0 }),
    })
  photos.set(key, photo)
  return photo
}

/** Made as the app makes it: everybody who taps a look gets what it shows. */
async function drawLook(look: Look, { flow, part }: Catalogue, path: string): Promise<void> {
  const outputFolder = mkdtempSync(join(tmpdir(), 'look-'))
  const photo = join(outputFolder, 'photo.jpg')
  await save(await photoFor(look, flow), photo, 96)
  // Nobody here has a beard to lose: shaved is how they look.
  const file = look.prompt === 'clean-shaven' ? photo : await made(look, flow, photo, outputFolder)
  const side = Math.round(photoSide * part.size)
  await sharp(file)
    .extract({
      left: Math.round(photoSide * part.left),
      top: Math.round(photoSide * part.top),
      width: side,
      height: side,
    })
    .resize(thumbSide, thumbSide)
    .webp({ quality: 78, effort: 6 })
    .toFile(path)
  rmSync(outputFolder, { recursive: true })
}

async function made({ prompt }: Look, flow: string, photo: string, outputFolder: string): Promise<string> {
  const { flowTemplate } = JSON.parse(readFileSync(`public/${root}flows/config.json`, 'utf8'))[flow]
  const { file } = await generate({
    ...{ route: '/flow/run', outputFolder, extension: 'png', assetsFolder: 'public' },
    inputs: { image: photo },
    parameters: {
      flow_id: flowTemplate.flowId,
      steps: fillStepPrompts(flowTemplate.steps, { prompt, face_center_points: '0.5000,0.4500' }),
    },
    signal: new AbortController().signal,
    onProgress: () => {},
  })
  return file
}

const configOf = ({ looks }: Catalogue): object => ({
  updatedAt,
  ...sectionsOf(
    Object.fromEntries(
      Object.entries(looks).map(([shelf, { title, looks: all }]) => [
        shelf,
        {
          title,
          cards: Object.fromEntries(
            Object.entries(all).map(([file, { name, prompt }]) => [
              `${file}.webp`,
              { name: texts(name), prompt: { en: prompt } },
            ]),
          ),
        },
      ]),
    ),
  ),
})

/** The looks of the photo editor's AI tools. */
export const editorLooks: Task[] = Object.entries(catalogues).flatMap(([folder, catalogue]) => [
  { path: `${root}${folder}/config.json`, make: async (path) => writeJson(path, configOf(catalogue)) },
  ...Object.values(catalogue.looks).flatMap(({ looks }) =>
    Object.entries(looks).map(([file, look]) => ({
      path: `${root}${folder}/${file}.webp`,
      make: (path: string) => drawLook(look, catalogue, path),
    })),
  ),
])
