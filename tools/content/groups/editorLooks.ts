/*
 * Makes a sample picture for each look of the photo editor's tools, and a config.json for each
 * tool's folder. A sample runs through the flow that the editor's own flow config describes, so
 * that file must be there before any look is drawn.
 */
import { readFileSync } from 'node:fs'
import { fillStepPrompts } from '@/jobs/prompts'
import { sectionsOf, texts, updatedAt, writeJson } from '../catalogue'
import { beards, dresses, glasses, hairs, type Look, type Looks, lights, skies } from '../editorLooks'
import { generated } from '../people'
import { drawSample, type SampleName } from '../samples'
import type { Task } from '../task'

const root = 'packages/gui_editor/assets/'

interface Catalogue {
  /** The flow behind the tool. */
  flow: string
  /**
   * Shelves of looks. All shelves of a tool share one folder, so a file name may occur only once
   * among them.
   */
  looks: Looks
  sample: SampleName
}

/**
 * The key is the folder, which may differ from the flow: lights uses ailighting.
 */
const catalogues: { readonly [folder: string]: Catalogue } = {
  glasses: { flow: 'glasses', looks: glasses, sample: 'face' },
  hair: { flow: 'hair', looks: hairs, sample: 'head' },
  beard: { flow: 'beard', looks: beards, sample: 'beard' },
  dress: { flow: 'dress', looks: dresses, sample: 'clothes' },
  lights: { flow: 'ailighting', looks: lights, sample: 'head' },
  skypaint: { flow: 'skypaint', looks: skies, sample: 'sky' },
}

/** Made as the app makes it: everybody who taps a look gets what it shows. */
function drawLook({ prompt, ...shown }: Look, { flow, sample }: Omit<Catalogue, 'looks'>, path: string): Promise<void> {
  // Read anew for each look, from the working directory. A flow missing there throws here.
  const { flowTemplate } = JSON.parse(readFileSync(`public/${root}flows/config.json`, 'utf8'))[flow]
  // The face centre is the same for each sample.
  const steps = fillStepPrompts(flowTemplate.steps, { prompt, face_center_points: '0.5000,0.4500' })
  return drawSample(sample, shown, { side: 160, path }, (image) =>
    generated({ parameters: { flow_id: flowTemplate.flowId, steps }, inputs: { image } }),
  )
}

/**
 * Keys repeat the picture names used by the tasks.
 */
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
  ...Object.values(catalogue.looks).flatMap(({ looks, sample = catalogue.sample }) =>
    Object.entries(looks).map(([file, look]) => ({
      path: `${root}${folder}/${file}.webp`,
      // A shelf's own sample wins over the tool's.
      make: (path: string) => drawLook(look, { flow: catalogue.flow, sample }, path),
    })),
  ),
])
